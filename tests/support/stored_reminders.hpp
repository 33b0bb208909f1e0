#pragma once
#include "support/parsed.hpp"

namespace tarnivel {

// A rule that is fit to be stored: it speaks five minutes into a match.
inline Json stored_rule(std::string_view id = "r1", std::string_view changes = "{}") {
    Json rule = parsed(R"({"text": "Ward now.", "enabled": true, "cooldownSec": 30, "op": "and",
        "conditions": [{"kind": "at_time", "value": 300, "team": "my", "position": "self", "compare": "gte"}]})");
    rule.set("id", id);
    return changed(std::move(rule), changes);
}

// An English player's settings, with this rule in the one deck of his library
inline Json reminder_settings(Json rule, std::string_view changes = "{}") {
    Json settings = parsed(R"({"clientLocale": "en-US", "coachReminderLibraryV4": {
        "schemaVersion": "coach_reminder_library_v4", "revision": 1, "executionEpoch": 0, "appliedDeckIds": ["d1"],
        "legacyFingerprint": "0000000000000000000000000000000000000000000000000000000000000000", "looseRules": [],
        "decks": [{"id": "d1", "name": "Test", "rules": []}]}})");
    settings.member("coachReminderLibraryV4").member("decks").item(0).member("rules").push(std::move(rule));
    return changed(std::move(settings), changes);
}

}
