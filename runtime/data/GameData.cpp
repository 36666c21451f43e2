#include "GameData.h"

#include "BuiltinText.h"
#include "DataFile.h"
#include "ErrorReport.h"
#include "Numbers.h"

namespace {

constexpr std::string_view gameFile = "BasicData/Game.dat";
constexpr std::string_view commonEventFile = "BasicData/CommonEvent.dat";
constexpr std::string_view tilesetFile = "BasicData/TileSetData.dat";

std::string DatabaseFile(DatabaseKind kind, std::string_view extension) {
    constexpr const char* names[] = {"BasicData/DataBase", "BasicData/CDataBase", "BasicData/SysDataBase"};
    return std::string(names[static_cast<int>(kind)]).append(extension);
}

using FileMessage = BuiltinFormat<std::string>;

// Tells the player when the file wasn't good, with the message that fits.
bool Accept(const DataFileResult& result, FileMessage missing, FileMessage foreign, FileMessage damaged) {
    if (result.state == DataFileState::Good) return true;
    if (result.state == DataFileState::BadChecksum) return false;
    const FileMessage message = result.state == DataFileState::Missing   ? missing
                                : result.state == DataFileState::Damaged ? damaged
                                                                         : foreign;
    ShowSystemMessage(GetBuiltinText(u"読み込み失敗"), FormatBuiltinText(message, result.where));
    return false;
}

constexpr FileMessage missingFile = u"データファイル %s がありません";
constexpr FileMessage foreignFile =
    u"以下のゲームデータが古すぎるバージョンで読み込めないか、\r\nゲームデータと認識できませんでした。起動を中止します"
    u"。\r\n\r\n %s";
constexpr FileMessage damagedFile = u"以下のゲームデータの読み込みに失敗しました。起動を中止します。\r\n\r\n %s";

bool LoadDatabaseFile(const std::string& name, DataFileKind kind, const FileFields& fields) {
    constexpr FileMessage damaged = u"データベースファイル\n%sが\n破損しているか、バージョンが古い可能性があります。";
    return Accept(LoadDataFile(name, kind, fields), u"データベースファイル\n%sが\nありませんでした", damaged, damaged);
}

void AddSpareSoundRows(Game_Database& system) {
    for (const int type : {systemType::bgm, systemType::bgs, systemType::se}) {
        if (!HasIndex(system.types, type)) continue;
        DbType& list = system.types[type];
        list.rows.insert(list.rows.end(), spareSoundRows, list.NewRow());
    }
}

bool WriteDatabase(Game_Database& database) {
    return WriteDataFile(DatabaseFile(database.kind, ".project"), DataFileKind::DatabaseTypes,
                         [&](auto& stream) { DefinitionFields(stream, database); }) &&
           WriteDataFile(DatabaseFile(database.kind, ".dat"), DataFileKind::DatabaseRows,
                         [&](auto& stream) { Fields(stream, database); });
}

bool WriteMaps(GameData& game) {
    for (int id = 0; MapData & map : game.maps) {
        const std::string name = GetDbString(game.system, systemType::maps, id++, 0);
        if (!WriteDataFile(name, DataFileKind::Map, [&](auto& stream) { Fields(stream, map); })) return false;
    }
    return true;
}

}  // namespace

bool LoadBasicGameData() {
    BasicGameData loaded;
    const auto fields = [&](auto& stream) { Fields(stream, loaded); };
    if (!Accept(LoadDataFile(gameFile, DataFileKind::Game, fields), missingFile, foreignFile, damagedFile))
        return false;
    basicGameData = std::move(loaded);
    return true;
}

bool LoadDatabase(DatabaseKind kind) {
    Game_Database loaded{kind};
    const auto types = [&](auto& stream) { DefinitionFields(stream, loaded); };
    const auto rows = [&](auto& stream) { Fields(stream, loaded); };
    if (!LoadDatabaseFile(DatabaseFile(kind, ".project"), DataFileKind::DatabaseTypes, types) ||
        !LoadDatabaseFile(DatabaseFile(kind, ".dat"), DataFileKind::DatabaseRows, rows)) {
        return false;
    }
    if (kind == DatabaseKind::System) AddSpareSoundRows(loaded);
    GetDatabase(kind) = std::move(loaded);
    return true;
}

bool LoadCommonEvents() {
    std::vector<CommonEventData> loaded;
    const DataFileResult result = LoadDataFile(commonEventFile, DataFileKind::CommonEvents, [&](auto& stream) {
        stream.Records(loaded);
        stream.Require(loaded.size() <= mostCommonEvents);
    });
    if (!Accept(result, u"コモンイベントファイル\n%sが\nありませんでした", foreignFile,
                u"コモンイベントファイル \"%s\"が破損しています。")) {
        return false;
    }
    commonEvents = std::move(loaded);
    return true;
}

bool LoadTilesets() {
    std::vector<TilesetData> loaded;
    const auto fields = [&](auto& stream) { stream.Records(loaded); };
    if (!Accept(LoadDataFile(tilesetFile, DataFileKind::Tilesets, fields), missingFile, foreignFile, damagedFile)) {
        return false;
    }
    if (loaded.empty()) loaded.emplace_back();
    tilesets = std::move(loaded);
    return true;
}

GameData::GameData() {
    const DbItem file{"File", ""};
    const std::vector<DbItem> sound = {file, {"Volume", 100}, {"Tempo", 100}, {"Loop or key", 0}};
    std::vector<DbType>& types = system.types;
    types.resize(systemType::panoramas + 1);
    types[systemType::maps] = {"Maps",
                               {file,
                                {"BGM", -1},
                                {"BGS", -1},
                                {"Looping", 0},
                                {"Panorama", -1},
                                {"BGM text", ""},
                                {"BGS text", ""},
                                {"Panorama text", ""}}};
    types[systemType::bgm] = {"BGM", sound};
    types[systemType::bgs] = {"BGS", sound};
    types[systemType::se] = {"SE", sound};
    types[systemType::characterGraphics] = {"Character graphics", {file}};
    types[systemType::shadows] = {"Shadows", {file}};
    types[systemType::windowImages] = {"Window images", {file, {"Frames", 1}}};
    types[systemType::transitions] = {"Transitions", {file}};
    types[systemType::textColors] = {"Text colors", {{"Red", 255}, {"Green", 255}, {"Blue", 255}}};
    types[systemType::panoramas] = {"Panoramas and fogs", {file, {"X speed", 0}, {"Y speed", 0}, {"Parallax", 0}}};
}

int GameData::AddSystemRow(int type, std::vector<DbValue> cells, std::string name) {
    DbType& table = system.types.at(type);
    for (size_t item = cells.size(); item < table.items.size(); ++item) cells.push_back(table.items[item].initial);
    table.rows.push_back({std::move(cells), std::move(name)});
    return static_cast<int>(table.rows.size()) - 1;
}

bool WriteGameData(GameData game) {
    return WriteDataFile(gameFile, DataFileKind::Game, [&](auto& stream) { Fields(stream, game.basic); }) &&
           WriteDatabase(game.user) && WriteDatabase(game.changeable) && WriteDatabase(game.system) &&
           WriteDataFile(commonEventFile, DataFileKind::CommonEvents,
                         [&](auto& stream) { stream.Records(game.commonEvents); }) &&
           WriteDataFile(tilesetFile, DataFileKind::Tilesets, [&](auto& stream) { stream.Records(game.tilesets); }) &&
           WriteMaps(game);
}
