#include "services/settings/stand_in.hpp"
#include <algorithm>
#include "base/core/json_changes.hpp"
#include "services/settings/settings_file.hpp"

namespace tarnivel::settings {

namespace {
constexpr std::string_view began_key = "standInBeganWith";

// Where earlier releases have put the reminders, the latest first. None of these counts beside the newest.
constexpr std::string_view older_reminders[] = {"coachReminderLibraryV3", "coachReminderLibraryV2",
                                                "coachReminderLibraryV1", "coachCustomRemindersV1"};

Json compared(std::string_view key, const Json& value) { return key == session_key ? without_secrets(value) : value; }

// The newest then hold what the older ones did, too. Of those in the oldest forms, to which nothing can be added, all
// stays as it is.
void add_to_older_reminders(SettingsDocument& settings, const Json& began, const Json& now) {
    for (const std::string_view older : {older_reminders[0], older_reminders[1]}) {
        if (!settings.contains(older)) continue;
        Json before = began.contains(newest_reminders) ? began[newest_reminders] : began[older];
        for (const char* form : {"schemaVersion", "legacyFingerprint"}) before.erase(form);
        return settings.set(newest_reminders, with_changes(settings[older], before, now));
    }
}
}

bool has_reminders(const SettingsDocument& settings) {
    return settings.contains(newest_reminders) ||
           std::ranges::any_of(older_reminders, [&](std::string_view key) { return settings.contains(key); });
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
        if (key == newest_reminders && !settings.contains(key) && has_reminders(settings))
            add_to_older_reminders(settings, began, value);
        else
            settings.set(key, key == session_key ? value : with_changes(settings[key], began[key], value));
    }
    for (const auto& [key, value] : began.members())
        if (!now.contains(key) && settings[key] == value) settings.erase(key);
    return settings;
}

}
