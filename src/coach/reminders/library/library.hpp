#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// The user's whole collection of reminder rules, and the document that it is stored as.
namespace tarnivel::coach {

inline constexpr std::string_view library_v1 = "coach_reminder_library_v1", library_v2 = "coach_reminder_library_v2",
                                  library_v3 = "coach_reminder_library_v3", library_v4 = "coach_reminder_library_v4";

inline constexpr std::string_view default_deck_id = "legacy-default";  // of rules that are older than decks

// A named set of rules that is switched on and off as a whole
struct Deck {
    std::string id, name;
    Json rules;                                 // an array
    std::optional<Json> source;                 // what it was installed from
    std::vector<std::string> builtins;          // families of the program's own reminders that it switches on
    std::optional<std::string> champion_key;    // it is this champion's deck
    std::optional<std::string> cover_champion;  // only shown with it
    std::optional<std::string> rank_preset;
    std::vector<std::string> mastered_rule_ids;

    bool operator==(const Deck&) const = default;
};

// A rule that was saved from the review of a match
struct ReviewSource {
    std::string rule_id, game_id, account_key, user_scope_key;
    bool operator==(const ReviewSource&) const = default;
};

struct ReminderLibrary {
    std::string schema_version;
    std::optional<std::string> legacy_fingerprint;  // of the older settings that it was made from
    std::uint64_t revision = 0;                     // counts the stored changes
    std::uint64_t execution_epoch = 0;              // counts the changes that matter to a running match
    std::vector<std::string> applied_deck_ids;
    std::map<std::string, std::string, std::less<>> conflict_choices;  // by trigger key: a rule's id or "both"
    std::vector<std::string> builtin_overrides;  // rules that speak although one of the program's own covers them
    std::vector<Deck> decks;
    Json loose_rules;  // an array: those of no deck
    std::vector<std::string> favorite_rule_ids, favorite_template_ids;
    std::vector<ReviewSource> review_sources;
    std::vector<std::string> disabled_champion_books;  // champions, or "general"
    std::vector<std::string> disabled_builtin_teaching_cards;

    bool operator==(const ReminderLibrary&) const = default;
};

// Fails when a member is missing or of another kind; what it holds is not judged.
Result<ReminderLibrary> library_from_json(const Json& document);
Json reminder_library_json(const ReminderLibrary& library);

// The digest by which stored rules, packs and choices are recognised
std::string json_content_hash(const Json& value);

}
