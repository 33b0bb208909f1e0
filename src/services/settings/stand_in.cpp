#include "services/settings/stand_in.hpp"
#include <algorithm>
#include "base/core/json_changes.hpp"
#include "base/core/json_fields.hpp"
#include "services/settings/settings_file.hpp"

namespace tarnivel::settings {

namespace {

// Where releases have put the reminders, the latest first; only the first of them that is there counts. These forms
// hold the same, but for what they say of themselves.
constexpr std::string_view libraries[] = {newest_reminders, "coachReminderLibraryV3", "coachReminderLibraryV2"};
constexpr std::string_view forms[] = {"schemaVersion", "legacyFingerprint"};
constexpr std::string_view oldest_reminders[] = {"coachReminderLibraryV1", "coachCustomRemindersV1"};

template <class Document>
const std::string_view* library_in(const Document& settings) {
    return std::ranges::find_if(libraries, [&](std::string_view key) { return settings.contains(key); });
}

Json compared(std::string_view key, const Json& value) { return key == session_key ? without_secrets(value) : value; }

// To the player's own, whichever release has stored either; the later form then holds both. Of those in the oldest
// forms, to which nothing can be added, all stays as it is.
void add_reminders(SettingsDocument& settings, const Json& began, const std::string_view* form, const Json& now) {
    const std::string_view* const own = library_in(settings);
    if (own == std::end(libraries)) return;
    Json before = began.contains(*form) ? began[*form] : began[*own];
    if (own > form)
        for (const std::string_view key : forms) before.erase(key);
    settings.set(*std::min(own, form), with_changes(settings[*own], before, now));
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
    return library_in(settings) != std::end(libraries) ||
           std::ranges::any_of(oldest_reminders, [&](std::string_view key) { return settings.contains(key); });
}

SettingsDocument stand_in_from(SettingsDocument began) {
    Json members = began.to_json();
    members.set(session_key, compared(session_key, began[session_key]));
    began.set(stand_in_began, std::move(members));
    return began;
}

bool stands_in(const SettingsDocument& document) { return document.contains(stand_in_began); }

void take_as_given(SettingsDocument& stand_in, std::string_view key) {
    if (!stands_in(stand_in)) return;
    Json began = stand_in[stand_in_began];
    began.set(key, stand_in[key]);
    stand_in.set(stand_in_began, std::move(began));
}

SettingsDocument with_changes_of(SettingsDocument settings, const SettingsDocument& stand_in) {
    const Json& began = stand_in[stand_in_began];
    Json now = stand_in.to_json();
    now.erase(stand_in_began);
    const std::string_view* const library = library_in(std::as_const(now));
    for (const auto& [key, value] : std::as_const(now).members()) {
        if (compared(key, value) == began[key]) continue;
        if (library != std::end(libraries) && key == *library && has_reminders(settings))
            add_reminders(settings, began, library, value);
        else
            settings.set(key, key == session_key ? value : with_changes(settings[key], began[key], value));
    }
    for (const auto& [key, value] : began.members())
        if (!now.contains(key) && settings[key] == value) settings.erase(key);
    return settings;
}

SettingsDocument with_changes_of_earlier_release(SettingsDocument settings, SettingsDocument written) {
    const std::string_view* const library = library_in(written);
    const Json made_up = library == std::end(libraries) ? Json() : made_up_part(written[*library]);
    if (stands_in(settings) && !has_reminders(settings) && !made_up.is_null()) {
        settings.set(*library, made_up);
        take_as_given(settings, *library);
    }
    Json began = Json::object();
    if (has_reminders(settings)) {
        for (const std::string_view older : {libraries[1], libraries[2], oldest_reminders[0]})
            if (written.contains(older)) began.set(older, written[older]);
        if (!made_up.is_null()) began.set(*library, made_up);
    }
    written.set(stand_in_began, std::move(began));
    return with_changes_of(std::move(settings), written);
}

}
