#include "services/companion/habits.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::companion {

namespace {

constexpr log::Target target{"tarnivel_app_lib::companion::window"};
constexpr std::string_view setting = "companionHabits";

Habits read(const Json& stored) {
    const auto is_set = [&](const char* key) { return stored[key].as_bool().value_or(false); };
    return {.is_open = is_set("open"),
            .persona = std::string(text_of(stored["persona"])),
            .is_above_games = is_set("aboveGames"),
            .is_quiet = is_set("quiet")};
}

Json to_json(const Habits& habits) {
    return Json::object({{"open", habits.is_open},
                         {"persona", habits.persona},
                         {"aboveGames", habits.is_above_games},
                         {"quiet", habits.is_quiet}});
}

}

Habits read_habits(const settings::Settings& settings) {
    const auto all = settings.read_setting_value(setting);
    return read(all[settings::current_user_scope_key()]);
}

void change_habits(settings::Settings& settings, const std::function<void(Habits&)>& change) {
    const std::string user = settings::current_user_scope_key();
    const auto set = [&](settings::SettingsDocument& document) -> Result<> {
        Json all = document[setting];
        if (!all.is_object()) all = Json::object();
        const Habits before = read(all[user]);
        Habits habits = before;
        change(habits);
        if (habits == before) return {};
        all.set(user, to_json(habits));
        document.set(setting, std::move(all));
        return {};
    };
    // The companion does so already.
    const auto written = settings.change_settings(set, settings::Settings::Unwritten::kept);
    if (!written) log::warn(target, "companion habits not kept", {{"error", written.error().text()}});
}

}
