#include "services/settings/stand_in.hpp"
#include "base/core/json_changes.hpp"
#include "services/settings/settings_file.hpp"

namespace tarnivel::settings {

namespace {
constexpr std::string_view began_key = "standInBeganWith";

Json compared(std::string_view key, const Json& value) { return key == session_key ? without_secrets(value) : value; }
}

SettingsDocument stand_in_from(SettingsDocument began) {
    Json members = began.to_json();
    members.set(session_key, compared(session_key, began[session_key]));
    began.set(began_key, std::move(members));
    return began;
}

bool stands_in(const SettingsDocument& document) { return document.contains(began_key); }

void take_as_given(SettingsDocument& stand_in, std::string_view key) {
    if (!stands_in(stand_in)) return;
    Json began = stand_in[began_key];
    began.set(key, stand_in[key]);
    stand_in.set(began_key, std::move(began));
}

SettingsDocument with_changes_of(SettingsDocument settings, const SettingsDocument& stand_in) {
    const Json& began = stand_in[began_key];
    Json now = stand_in.to_json();
    now.erase(began_key);
    for (const auto& [key, value] : std::as_const(now).members()) {
        if (compared(key, value) == began[key]) continue;
        settings.set(key, key == session_key ? value : with_changes(settings[key], began[key], value));
    }
    for (const auto& [key, value] : began.members())
        if (!now.contains(key) && settings[key] == value) settings.erase(key);
    return settings;
}

}
