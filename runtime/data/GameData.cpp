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
bool Accept(const DataFileResult& result, FileMessage missing, FileMessage damaged) {
    if (result.state == DataFileState::Good) return true;
    if (result.state == DataFileState::BadChecksum) return false;  // LoadDataFile has told the player
    ShowSystemMessage(GetBuiltinText(text::readFailedTitle),
                      result.Explain(result.state == DataFileState::Missing ? missing : damaged));
    return false;
}

bool LoadDatabaseFile(const std::string& name, DataFileKind kind, const FileFields& fields) {
    return Accept(LoadDataFile(name, kind, fields), text::databaseFileIsMissing, text::databaseFileIsDamaged);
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
    if (!Accept(LoadDataFile(gameFile, DataFileKind::Game, fields), text::dataFileIsMissing, text::dataFileIsDamaged))
        return false;
    basicGameData = std::move(loaded);
    return true;
}

std::optional<Game_Database> ReadDatabase(DatabaseKind kind) {
    Game_Database loaded{kind};
    const auto types = [&](auto& stream) { DefinitionFields(stream, loaded); };
    const auto rows = [&](auto& stream) { Fields(stream, loaded); };
    if (!LoadDatabaseFile(DatabaseFile(kind, ".project"), DataFileKind::DatabaseTypes, types) ||
        !LoadDatabaseFile(DatabaseFile(kind, ".dat"), DataFileKind::DatabaseRows, rows)) {
        return std::nullopt;
    }
    if (kind == DatabaseKind::System) AddSpareSoundRows(loaded);
    return loaded;
}

bool LoadDatabase(DatabaseKind kind) {
    std::optional<Game_Database> loaded = ReadDatabase(kind);
    if (loaded) GetDatabase(kind) = std::move(*loaded);
    return loaded.has_value();
}

bool LoadCommonEvents() {
    std::vector<CommonEventData> loaded;
    const DataFileResult result = LoadDataFile(commonEventFile, DataFileKind::CommonEvents, [&](auto& stream) {
        stream.Records(loaded, text::placeCommonEvent);
        stream.RequireRange(text::fieldCommonEvents, loaded.size(), 0, mostCommonEvents);
    });
    if (!Accept(result, text::commonEventFileIsMissing, text::commonEventFileIsDamaged)) {
        return false;
    }
    commonEvents = std::move(loaded);
    return true;
}

bool LoadTilesets() {
    std::vector<TilesetData> loaded;
    const auto fields = [&](auto& stream) { stream.Records(loaded, text::placeTileset); };
    if (!Accept(LoadDataFile(tilesetFile, DataFileKind::Tilesets, fields), text::dataFileIsMissing,
                text::dataFileIsDamaged)) {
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
