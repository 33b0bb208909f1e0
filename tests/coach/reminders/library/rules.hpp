#pragma once
#include <string>
#include <string_view>
#include "coach/reminders/library/library.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {

// The document with members set to others; null takes one away.
inline Json changed(Json document, std::string_view changes) {
    const Json different = parsed(changes);
    for (const auto& [key, value] : different.members()) {
        if (value.is_null())
            document.erase(key);
        else
            document.set(key, value);
    }
    return document;
}

// A rule that is fit to be stored
inline Json stored_rule(std::string_view id = "r1", std::string_view changes = "{}") {
    Json rule = parsed(R"({"text": "Ward now.", "enabled": true, "cooldownSec": 30, "op": "and",
        "conditions": [{"kind": "at_time", "value": 300, "team": "my", "position": "self", "compare": "gte"}]})");
    rule.set("id", id);
    return changed(std::move(rule), changes);
}

inline Deck deck(std::string id, Json::Items rules = {}) { return {.id = id, .name = id, .rules = std::move(rules)}; }

inline ReminderLibrary library_of(std::vector<Deck> decks) {
    ReminderLibrary library{.schema_version = std::string(library_v4), .legacy_fingerprint = std::string(64, '0')};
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
