// Writes the sample game, "The Harbour Light", into a folder: its pictures (art/), its sounds (sound/), its maps
// (places/) and its events (story/). All is made by this program. What else lies in the folder, such as saves, stays.
#include <cstdio>
#include <filesystem>

#include "GameFolder.h"
#include "Harbour.h"
#include "Plans.h"
#include "QzChar.h"
#include "QzLog.h"
#include "Story.h"

namespace {

BasicGameData Settings() {
    BasicGameData basic{.title = "The Harbour Light",
                        .pictureSampling = 0,
                        .moveDirections = 4,
                        .wholeTileSteps = true,
                        .uiLanguage = UiLanguage::English,
                        .lineSpacing = 6};
    basic.playerSpeeds[3] = 12;
    return basic;
}

void AddPlaces(GameData& game) {
    MapMaker maker;
    std::vector<Scenery> places = {MakeVillage(maker), MakeHouse(maker), MakeCape(maker)};
    game.tilesets = {maker.WriteTileset()};
    PeopleVillage(places[VillageMap].map);
    PeopleHouse(places[HouseMap].map);
    PeopleCape(places[CapeMap].map);
    AddStagecraft(game, places);

    // The story chooses the sounds, so the maps leave them as they are.
    constexpr int asBefore = -2, none = -1;
    const int openSea = game.AddSystemRow(systemType::panoramas, {"Pictures/OpenSea.png"});
    for (const Scenery& place : places) {
        const int panorama = game.maps.size() == CapeMap ? openSea : none;
        game.AddSystemRow(systemType::maps,
                          {"Maps/" + place.map.header.name + ".mps", asBefore, asBefore, 0, panorama});
        game.maps.push_back(place.map);
    }
}

void WriteGame() {
    GameData game;
    game.basic = Settings();
    game.user.types = {{.name = "Settings", .items = {{"Language", English}}, .rows = {{.cells = {English}}}}};
    const std::vector<Condition> atTheTitle = {{chapter, Is::Equal, AtTheTitle}};
    game.commonEvents = {{"Title", CommonEventTrigger::Autorun, atTheTitle, Title()},
                         {"Petals", CommonEventTrigger::Parallel, atTheTitle, Petals()}};
    AddPlaces(game);
    AddMusic(game);
    AddNoises(game);
    WriteFigures();
    WriteTrinkets();
    WriteHarbour();
    WriteLampRoom();
    WriteLogos();
    if (!WriteGameData(std::move(game))) throw std::runtime_error("can't write the game's data");
}

}  // namespace

int main(int count, char** words) try {
    if (count != 2) throw std::runtime_error("name the folder to write the game into");
    qz::SetCharCode(qz::charCode::utf8);
    qz::SetLogOutputEnabled(false);
    std::filesystem::create_directories(words[1]);
    std::filesystem::current_path(words[1]);
    WriteGame();
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s: %s\n", words[0], error.what());
    return 1;
}
