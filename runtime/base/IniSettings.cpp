#include "IniSettings.h"

#include <algorithm>
#include <optional>

#include "BuiltinText.h"
#include "Strings.h"

namespace {

std::string_view Trim(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    return text.substr(0, text.find_last_not_of(" \t") + 1);
}

// The lines "key=value  # comment" of a file.
class IniFile {
public:
    explicit IniFile(std::string_view text) : lines_(SplitLines(text)) {}

    void Read(std::string_view key, std::string& setting) const { setting = Find(key).value_or(setting); }

    void Read(std::string_view key, auto& setting, int largest = 1) const {
        const std::string_view value = Find(key).value_or("");
        const bool isNumber = !value.empty() && value.find_first_not_of("-0123456789") == value.npos;
        if (isNumber) setting = std::clamp(LeadingNumber(value), 0, largest);
    }

private:
    std::optional<std::string_view> Find(std::string_view key) const {
        for (const std::string_view line : lines_) {
            const size_t sign = line.find('=');
            if (sign == line.npos || AsciiLowerCase(Trim(line.substr(0, sign))) != AsciiLowerCase(key)) continue;
            const std::string_view rest = line.substr(sign + 1);
            return Trim(rest.substr(0, rest.find('#')));
        }
        return std::nullopt;
    }

    std::vector<std::string_view> lines_;
};

}  // namespace

Game_IniSettings ParseIniSettings(std::string_view text) {
    constexpr int lastDisplay = 63;
    const IniFile file(text);
    Game_IniSettings settings;
    file.Read("Start", settings.starting);
    file.Read("SoftModeFlag", settings.softMode);
    file.Read("WindowModeFlag", settings.windowed);
    if (settings.windowed) file.Read("WindowModeFlag", settings.windowSize, Game_IniSettings::windowSizes);
    file.Read("SEandBGM", settings.sound, 3);
    file.Read("FrameSkip", settings.frameSkip, 2);
    file.Read("Proxy", settings.proxy);
    file.Read("ProxyPort", settings.proxyPort);
    file.Read("ScreenShotFlag", settings.screenshotKey);
    file.Read("F12_Reset", settings.resetKey);
    file.Read("Display_Number", settings.display, lastDisplay);
    file.Read("Old_DirectX_Use", settings.oldDirectX);
    file.Read("ClipBoard_Use", settings.useClipboard);
    file.Read("MainText_to_ClipBoard", settings.copyMessages);
    file.Read("SelectedText_to_ClipBoard_F2", settings.copySelectedText);
    return settings;
}

std::string FormatIniSettings(const Game_IniSettings& settings) {
    return FormatBuiltinText(text::iniFileTemplate, settings.starting, settings.softMode,
                             settings.windowed ? settings.windowSize : 0, settings.sound, settings.frameSkip,
                             settings.proxy, settings.proxyPort, settings.screenshotKey, settings.resetKey,
                             settings.display, settings.oldDirectX, settings.useClipboard, settings.copyMessages,
                             settings.copySelectedText);
}
