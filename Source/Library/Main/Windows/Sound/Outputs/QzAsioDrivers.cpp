/*
 * Builds the list of ASIO drivers from the registry. Each key under the ASIO branch names a class
 * id; FindDriverPath() looks that class up among the registered ones to get the path of its DLL,
 * and ReadDriver() makes an entry only when that file exists and the id can be parsed. RegistryKey
 * closes its handle at the end of its scope, so an early return leaves none open.
 * CanListAsioDrivers() has to be asked first, because system functions are called here without a
 * further check.
 */
#include "QzAsioDrivers.h"

#include <optional>

#include "QzLog.h"
#include "QzWinAPI.h"

namespace qz {

namespace {

constexpr size_t maxDrivers = 32;
constexpr win::DWORD longestText = 512;  // with its terminator

// A key that is open for reading, or none when it couldn't be opened.
class RegistryKey {
public:
    RegistryKey(win::HKEY parent, const std::u16string& path) {
        if (WinRegOpenKeyEx(parent, path.c_str(), 0, win::KEY_READ, &key_) != win::ERROR_SUCCESS) key_ = nullptr;
    }

    ~RegistryKey() {
        if (key_ && WinApi().RegCloseKey) WinApi().RegCloseKey(key_);
    }

    // A copy would close the same handle a second time.
    RegistryKey(const RegistryKey&) = delete;
    RegistryKey& operator=(const RegistryKey&) = delete;

    operator win::HKEY() const { return key_; }

    // Gives nothing past the last subkey, which is how the loops over the keys find their end. A
    // key that couldn't be opened looks like one without subkeys.
    std::optional<std::u16string> NameOfKey(win::DWORD index) const {
        char16_t name[longestText];
        if (!key_ || WinRegEnumKey(key_, index, name, longestText) != win::ERROR_SUCCESS) return std::nullopt;
        return name;
    }

    // The registry doesn't promise that a text ends with a terminator.
    std::optional<std::u16string> Value(const char16_t* name) const {
        char16_t text[longestText] = {};
        // Holds back one character of the zeroed array: of 1024 bytes the registry may fill 1022,
        // so the text ends in a terminator whatever was stored. A longer value makes the query
        // fail and counts as missing.
        win::DWORD size = sizeof text - sizeof(char16_t);
        const auto result = WinRegQueryValueEx(key_, name, nullptr, nullptr, reinterpret_cast<win::BYTE*>(text), &size);
        return result == win::ERROR_SUCCESS ? std::optional<std::u16string>(text) : std::nullopt;
    }

private:
    win::HKEY key_ = nullptr;
};

std::u16string LowerCase(std::u16string text) {
    WinCharLowerBuff(text.data(), text.size());
    return text;
}

bool IsFile(const std::u16string& path) {
    win::WIN32_FIND_DATAW found;
    const win::HANDLE search = WinFindFirstFile(path.c_str(), &found);
    if (search == win::INVALID_HANDLE_VALUE) return false;
    WinApi().FindClose(search);
    return !(found.dwFileAttributes & win::FILE_ATTRIBUTE_DIRECTORY);
}

// Where the classes say that the driver's file is.
std::optional<std::u16string> FindDriverPath(int number, const std::u16string& classText) {
    const RegistryKey classes(win::HKEY_CLASSES_ROOT, u"clsid");
    for (win::DWORD index = 0; const auto name = classes.NameOfKey(index); ++index) {
        // The case of a class id may differ between the two places, so both sides are compared in
        // lower case; classText has to arrive that way. The search ends at the first match, even
        // if its server key can't be opened.
        if (LowerCase(*name) != classText) continue;
        AddLogFormatUtf16(u"ASIOドライバNo.%d のCLSIDの情報を発見しました", number);
        const RegistryKey driverClass(classes, *name);
        if (!driverClass) break;
        AddLogFormatUtf16(u"ASIOドライバNo.%d のCLSIDの情報階層の取得に成功しました", number);
        const RegistryKey server(driverClass, u"InprocServer32");
        if (!server) break;
        AddLogFormatUtf16(u"ASIOドライバNo.%d のドライバのパスキーの取得に成功しました", number);
        // A null name reads the default value of the key, which is where COM keeps the path of the
        // DLL.
        return server.Value(nullptr);
    }
    return std::nullopt;
}

std::optional<AsioDriverEntry> ReadDriver(int number, const RegistryKey& key, const std::u16string& keyName) {
    // A missing id becomes an empty text, which leaves the driver out.
    const std::u16string classText = LowerCase(key.Value(u"clsid").value_or(u""));
    if (classText.empty()) return std::nullopt;
    AddLogFormatUtf16(u"ASIOドライバNo.%d のCLSIDは %s です", number, classText.c_str());

    const auto path = FindDriverPath(number, classText);
    if (!path) return std::nullopt;
    AddLogFormatUtf16(u"ASIOドライバNo.%d のドライバのパスは %s です", number, path->c_str());
    if (!IsFile(*path)) {
        AddLogFormatUtf16(u"ASIOドライバNo.%d のドライバDllの存在が確認できませんでした", number);
        return std::nullopt;
    }
    AddLogFormatUtf16(u"ASIOドライバNo.%d のドライバDllの存在が確認できました", number);

    AsioDriverEntry driver{.name = key.Value(u"description").value_or(keyName)};
    if (win::FAILED(WinApi().CLSIDFromString(classText.c_str(), &driver.classId))) return std::nullopt;
    AddLogFormatUtf16(u"ASIOドライバNo.%d のドライバをリストに追加しました", number);
    return driver;
}

}  // namespace

bool CanListAsioDrivers() {
    const WinApiTable& api = WinApi();
    return api.CharLowerBuffW && api.RegOpenKeyW && api.RegEnumKeyW && api.RegOpenKeyExW && api.RegQueryValueExW &&
           api.FindFirstFileW && api.FindClose && api.CLSIDFromString;
}

std::vector<AsioDriverEntry> ListAsioDrivers() {
    std::vector<AsioDriverEntry> drivers;
    AddLogFormatUtf16(u"ASIOドライバの列挙を開始します");
    const RegistryKey list(win::HKEY_LOCAL_MACHINE, u"software\\asio");
    if (list) AddLogFormatUtf16(u"ASIOドライバのレジストリ階層を取得しました");
    // The number counts keys, not entries. If key 1 of the keys 0, 1 and 2 is left out, the driver
    // of key 2 stands at index 1 of the list, and that index is what the settings refer to.
    for (int number = 0; drivers.size() < maxDrivers; ++number) {
        const auto name = list.NameOfKey(number);
        if (!name) break;
        AddLogFormatUtf16(u"ASIOドライバNo.%d のドライバキー名は %s です", number, name->c_str());
        const RegistryKey key(list, *name);
        // A key that can't be opened ends the listing with what has been found so far, while a
        // driver that ReadDriver() turns down is merely skipped.
        if (!key) break;
        AddLogFormatUtf16(u"ASIOドライバNo.%d のドライバキー階層の取得に成功しました", number);
        if (auto driver = ReadDriver(number, key, *name)) drivers.push_back(std::move(*driver));
    }
    AddLogFormatUtf16(u"ASIOドライバの列挙が完了しました");
    return drivers;
}

}  // namespace qz
