#include "Game_Database.h"

#include "GameTest.h"
#include "SaveDataStream.h"

namespace {

class DatabaseTest : public GameTest {
protected:
    DatabaseTest() {
        userDatabase.types = {
            {"Herbs", {{"Price", 5}, {"Name", "?"}}, {{{20, "Mint"}, "first"}}},
            {"By text", {{"Price", 0}, {"Name", ""}}, {{{1, "Sage"}}}, DataNameMode::FirstString},
            {"As before", {}, {{}, {}}, DataNameMode::PrecedingType},
            {"As itself", {}, {{}}, DataNameMode::OtherType, DatabaseKind::User, 3},
        };
    }
};

TEST_F(DatabaseTest, AnswersForCellsThatAreThereAndThoseThatAreNot) {
    const struct {
        int type, data, item, number;
        const char* text;
        size_t errors;
    } cases[] = {
        {0, 0, 0, 20, "<<ERROR>>", 0}, {0, 0, 1, 0, "Mint", 0},      {0, 7, 0, 5, "<<ERROR>>", 0},
        {0, 7, 1, 0, "?", 0},          {9, 0, 0, 0, "<<ERROR>>", 2}, {0, -1, 0, 0, "<<ERROR>>", 2},
        {0, 0, 2, 0, "<<ERROR>>", 2},
    };
    for (const auto& [type, data, item, number, text, errors] : cases) {
        SCOPED_TRACE(testing::Message() << type << ":" << data << ":" << item);
        EXPECT_EQ(GetDbNumber(userDatabase, type, data, item), number);
        EXPECT_EQ(GetDbString(userDatabase, type, data, item), text);
        EXPECT_EQ(TakeErrors().size(), errors);
    }
    EXPECT_FALSE(SetDbNumber(userDatabase, 0, 0, 1, 3));
    EXPECT_FALSE(SetDbString(userDatabase, 0, 1, 1, "beyond the rows"));
    EXPECT_FALSE(ResizeDbType(userDatabase, 0, DbType::mostRows + 1));
}

TEST_F(DatabaseTest, NamesRowsInEveryMode) {
    EXPECT_EQ(GetDbDataName(userDatabase, 0, 0), "first");
    EXPECT_EQ(GetDbDataName(userDatabase, 1, 0), "Sage");
    EXPECT_EQ(GetDbDataName(userDatabase, 2, 0), "Sage");
    EXPECT_EQ(GetDbDataName(userDatabase, 2, 1), "×NoData");
    EXPECT_EQ(GetDbDataName(userDatabase, 3, 0), "×LoopError");
}

TEST_F(DatabaseTest, FitsSavedRowsToTypesThatHaveChangedSince) {
    SaveDataStream out = SaveDataStream::Writer();
    Fields(out, userDatabase);
    const std::vector<uint8_t> bytes = out.TakeBytes();

    Game_Database changed{.types = {{"Herbs", {{"Price", 0}, {"Now a number", 6}, {"New", "new"}}}}};
    SaveDataStream in = SaveDataStream::Reader(bytes);
    Fields(in, changed);
    EXPECT_TRUE(in.Good() && in.Remaining() == 0);
    EXPECT_EQ(changed.types.at(0).rows.at(0).cells, (std::vector<DbValue>{20, 6, "new"}));
}

}  // namespace
