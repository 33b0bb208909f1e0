#include "services/settings/setting_readers.hpp"
#include <algorithm>

namespace tarnivel::settings {

bool system_reminder_enabled(const Settings& settings, std::string_view id) {
    constexpr std::string_view can_be_disabled[] = {"resources", "returns", "flash", "opening", "opponents", "supply"};
    const SettingValue disabled = settings.read_setting_value("disabledSystemReminders");
    return std::ranges::find(can_be_disabled, id) == std::end(can_be_disabled) ||
           std::ranges::none_of(disabled->items(), [&](const Json& each) { return each.as_text() == id; });
}

}
