#include "services/settings/stand_in.hpp"
#include <algorithm>
#include "base/core/json_changes.hpp"
#include "base/core/json_fields.hpp"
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

template <class Test>
void keep_only(Json& library, const char* list, Test test) {
    if (!std::as_const(library)[list].is_array()) return;
    Json::Items kept = library.member(list).take_items();
    std::erase_if(kept, [&](const Json& element) { return !test(element); });
    library.set(list, Json(std::move(kept)));
}

// Of a library that a new user has added to: the official plans, and an empty one of his own.
Json made_up_part(Json library) {
    const auto is_official = [](const Json& rule) { return text_of(rule["origin"]).starts_with("official:"); };
    const auto is_made_up = [](const Json& deck) {
        return text_of(deck["source"]["kind"]) == "official" || text_of(deck["id"]) == "legacy-default";
    };
    keep_only(library, "decks", is_made_up);
    keep_only(library, "appliedDeckIds", [decks = std::as_const(library)["decks"]](const Json& id) {
        return std::ranges::any_of(decks.items(), [&](const Json& deck) { return deck["id"] == id; });
    });
    keep_only(library, "looseRules", is_official);
    if (std::as_const(library)["decks"].is_array())
        for (Json& deck : library.member("decks").items()) keep_only(deck, "rules", is_official);
    return library;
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

SettingsDocument with_changes_of_earlier_release(SettingsDocument settings, SettingsDocument written) {
    const Json made_up = made_up_part(written[newest_reminders]);
    if (stands_in(settings) && !has_reminders(settings) && !made_up.is_null()) {
        settings.set(newest_reminders, made_up);
        take_as_given(settings, newest_reminders);
    }
    Json began = Json::object();
    if (has_reminders(settings)) {
        if (!made_up.is_null()) began.set(newest_reminders, made_up);
        for (const std::string_view older : older_reminders)
            if (older.starts_with("coachReminderLibrary") && written.contains(older)) began.set(older, written[older]);
    }
    written.set(began_key, std::move(began));
    return with_changes_of(std::move(settings), written);
}

}
