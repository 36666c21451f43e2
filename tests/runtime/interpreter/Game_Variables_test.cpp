#include "Game_Variables.h"

#include <set>

#include "BasicGameData.h"
#include "Game_Database.h"
#include "Game_Map.h"
#include "Game_Player.h"
#include "Game_System.h"
#include "ScriptTest.h"

using namespace script;

namespace {

class Variables : public ScriptTest {
protected:
    Variables() {
        commonEvents.resize(3);
        for (Game_Database* database : {&userDatabase, &changeableDatabase, &systemDatabase}) {
            database->types.resize(21);
            database->types[20].items = {{"number", 7}, {"string", "none"}};
            ResizeDbType(*database, 20, 4);
        }
        MapData map{.header = {.width = 8, .height = 8}, .events = {{.id = 5, .x = 2, .y = 3, .pages = {{}}}}};
        for (auto& layer : map.layers) layer.resize(64);
        gameMap.SetupMap(1, map);
        gameVariables.currentMap = 1;
        runningEventPosition = {.mapId = 1, .eventId = 5, .commonEventId = 2};
    }
    static DbValue Cell(Game_Database& database, int data, int item) { return *FindDbCell(database, 20, data, item); }
};

// The IDs are written out, as a game's files hold them.
TEST_F(Variables, EachRangeAddressesWhatItShould) {
    const std::pair<int32_t, std::function<int()>> numbers[] = {
        {1'000'129,
         [] {
             return gameVariables.eventSelves[{1, 12}][9];
         }},
        {1'100'003,
         [] {
             return gameVariables.eventSelves[{1, 5}][3];
         }},
        {1'600'099, [] { return gameVariables.commonSelves[2].numbers[99]; }},
        {15'000'104, [] { return gameVariables.commonSelves[1].numbers[4]; }},
        {2'000'999, [] { return gameVariables.numbers[0][999]; }},
        {2'900'099, [] { return gameVariables.numbers[9][99]; }},
        {9'000'008, [] { return gameSystem.fontSize; }},
        {9'100'057, [] { return FindCharacter(5)->pixelOffsetX; }},
        {9'190'008, [] { return FindCharacter(5)->pixelOffsetY; }},
        {9'099'987, [] { return gamePlayer.pixelOffsetX; }},
        {9'099'937, [] { return gamePlayer.followers[4].pixelOffsetX; }},
        {1'020'000'300, [] { return std::get<int>(Cell(userDatabase, 3, 0)); }},
        {1'120'999'900, [] { return std::get<int>(Cell(changeableDatabase, 9999, 0)); }},
        {1'320'000'100, [] { return std::get<int>(Cell(systemDatabase, 1, 0)); }},
    };
    int value = 0;
    for (const auto& [id, place] : numbers) {
        variablesChanged = false;
        WriteVariable(id, ++value);
        EXPECT_EQ(place(), value) << id;
        EXPECT_EQ(ReadVariable(id), value) << id;
        EXPECT_EQ(ReadStringVariable(id), noString) << id;
        EXPECT_TRUE(variablesChanged) << id;
    }

    const std::pair<int32_t, std::function<std::string()>> strings[] = {
        {1'600'005, [] { return gameVariables.commonSelves[2].strings[0]; }},
        {15'000'009, [] { return gameVariables.commonSelves[0].strings[4]; }},
        {3'000'099, [] { return gameVariables.strings[99]; }},
        {9'900'026, [] { return gameSystem.messages.prefix; }},
        {9'190'009, [] { return FindCharacter(5)->graphicName; }},
        {1'120'000'201, [] { return std::get<std::string>(Cell(changeableDatabase, 2, 1)); }},
    };
    for (const auto& [id, place] : strings) {
        WriteStringVariable(id, std::to_string(id));
        EXPECT_EQ(place(), std::to_string(id));
        EXPECT_EQ(ReadStringVariable(id), std::to_string(id));
    }

    for (const int literal : {INT32_MIN, -1, 0, 999'999}) EXPECT_EQ(ReadVariable(literal), literal);
    std::set<int> drawn;
    for (int draw = 0; draw < 200; ++draw) drawn.insert(ReadVariable(8'000'002));
    EXPECT_THAT(drawn, testing::ElementsAre(0, 1, 2));
    EXPECT_EQ(ReadVariable(Udb(20, 50, 0)), 7);
}

TEST_F(Variables, SelfVariablesBelongToTheirMap) {
    WriteVariable(Self(0), 11);
    gameVariables.currentMap = 2;
    WriteVariable(SelfOf(5, 0), 22);
    EXPECT_EQ(ReadVariable(Self(0)), 11) << "an event that has moved the player away keeps its own";

    EXPECT_EQ(ReadVariableOnMap(SelfOf(5, 0), 1), 11);
    EXPECT_EQ(ReadVariable(SelfOf(5, 0)), 22);

    const EventPage page{.conditions = {{Self(0), Is::Equal, 22}, {SelfOf(5, 0), Is::Greater, V(0)}}};
    EXPECT_TRUE(CheckPageConditions(page, 5));
    EXPECT_FALSE(CheckPageConditions(page, 6));
}

TEST_F(Variables, AnIdThatNamesNoNumberIsReported) {
    for (const int32_t id : {1'200'000, 1'500'000, 1'600'005, 1'600'100, 2'001'000, 2'100'100, 3'000'000, 4'000'000,
                             9'099'990, 9'100'060, 9'100'059, 9'200'000, 9'900'026, 15'000'300, 16'000'000,
                             1'020'000'002, 1'099'000'000, 1'200'000'000, INT32_MAX}) {
        EXPECT_EQ(ReadVariable(id), 0) << id;
        EXPECT_EQ(TakeErrors().size(), 1u) << id;
        WriteVariable(id, 1);
        EXPECT_EQ(TakeErrors().size(), 1u) << id;
    }
    for (const int32_t id : {S(0), variableId::systemString + 1}) {
        ReadVariable(id);
        EXPECT_TRUE(Reported("holds a string")) << id;
    }
    for (const int32_t id : {INT32_MIN, 999'999, RandomUpTo(5), Udb(20, 4, 0), Cdb(20, 0, 1)}) {
        WriteVariable(id, 1);
        EXPECT_EQ(TakeErrors().size(), 1u) << id;
    }
    WriteVariable(Udb(20, 4, 0), 1);
    EXPECT_TRUE(Reported("non-existent data number 4"));
    WriteVariable(Udb(20, 4, 9), 1);
    EXPECT_TRUE(Reported("a field that does not exist"));
    for (const int32_t id : {0, V(0), CSelf(0), S(100), Cdb(20, 0, 0)}) {
        WriteStringVariable(id, "%s");
        EXPECT_EQ(TakeErrors().size(), 1u) << id;
    }
    for (const int32_t id : {Self(0), CSelf(0), variableId::thisCharacter}) {
        WriteVariable(id, 1, EventPosition{});
        EXPECT_TRUE(Reported(std::to_string(id)));
    }
    EXPECT_EQ(DatabaseCellId(variableId::userDatabase, 99, 9999, 99), 1'099'999'999);
    EXPECT_EQ(DatabaseCellId(variableId::userDatabase, 100, 0, 0), 0);
}

TEST_F(Variables, ComeBackFromASaveAsFarAsTheGameHasThem) {
    for (const int32_t id : {V(3), V(900), V(4, 9), Self(9), CSelf(10)}) WriteVariable(id, id);
    for (const int32_t id : {S(2), CSelf(9)}) WriteStringVariable(id, "é");
    basicGameData.variableCounts[0] = 10;
    gameVariables = ThroughASave(gameVariables);
    for (const int32_t id : {V(3), V(4, 9), Self(9), CSelf(10)}) EXPECT_EQ(ReadVariable(id), id);
    for (const int32_t id : {S(2), CSelf(9)}) EXPECT_EQ(ReadStringVariable(id), "é");
    EXPECT_EQ(ReadVariable(V(900)), 0);
    EXPECT_TRUE(Reported("901"));
}

}  // namespace
