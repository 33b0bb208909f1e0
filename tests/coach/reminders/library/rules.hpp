/*
 * Builds decks and a whole library for tests, and turns a Result into text that is empty on
 * success, so that one comparison covers both outcomes.
 */
#pragma once
#include <string>
#include <string_view>
#include "coach/reminders/library/library.hpp"
#include "support/stored_reminders.hpp"

namespace tarnivel::coach {

inline Deck deck(std::string id, Json::Items rules = {}) { return {.id = id, .name = id, .rules = std::move(rules)}; }

inline ReminderLibrary library_of(std::vector<Deck> decks) {
    ReminderLibrary library{.schema_version = std::string(library_v4), .legacy_fingerprint = std::string(64, '0')};
    // The ids are copied before decks is moved from below, so each deck handed in counts as
    // applied.
    for (const Deck& each : decks) library.applied_deck_ids.push_back(each.id);
    library.decks = std::move(decks);
    library.loose_rules = Json::array();
    return library;
}

template <class T>
std::string outcome(const Result<T>& result) {
    return result ? "" : result.error().text();
}

}
