/*
 * Handles the two answers to a recommended reminder: refusing it for a week, and saving it into a
 * deck. Saving first looks for a rule of the same content and marks that one with the origin of
 * recommendations; if there is none, the new rule gets an unused id, is checked and is added.
 */
#include "coach/reminders/library/recommendations.hpp"
#include <algorithm>
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "coach/reminders/library/library_edits.hpp"
#include "coach/reminders/rules/rule_check.hpp"
#include "coach/reminders/rules/rule_definition.hpp"

namespace tarnivel::coach {

namespace {
constexpr std::string_view origin = "postgame_recommendation", scenario = "push_exit";
}

Json with_recommendation_dismissed(const Json& dismissals, const ReviewIdentity& player, std::uint64_t now_ms) {
    // Seven days: 7 × 24 × 3600 × 1000 milliseconds.
    constexpr std::uint64_t week_ms = 604'800'000;
    Json kept = Json::array();
    for (const Json& each : dismissals.items()) {
        const bool is_same = each["accountKey"].as_text() == player.account_key &&
                             each["userScopeKey"].as_text() == player.user_scope_key &&
                             text_of(each["scenario"]) == scenario;
        // The player's earlier refusal goes even if it still runs, so the new one replaces it.
        // Others stay while they run: at 1000, an entry until 1001 is kept and one until 1000 is
        // dropped.
        if (!is_same && each["untilMs"].as_u64().value_or(0) > now_ms) kept.push(each);
    }
    kept.push(Json::object({{"accountKey", player.account_key},
                            {"userScopeKey", player.user_scope_key},
                            {"scenario", scenario},
                            {"untilMs", now_ms + week_ms}}));
    return kept;
}

Result<SavedRecommendation> save_recommended_rule(ReminderLibrary& library, DeckId deck, Json rule) {
    Json rules = TRY(find_library_deck(library, deck));
    const auto known = std::ranges::find_if(std::as_const(rules).items(),
                                            [&](const Json& each) { return same_rule_content(each, rule); });
    if (known != std::as_const(rules).items().end()) {
        // Copies the id out, because known points into the rules that are changed and moved away
        // below.
        SavedRecommendation saved{std::string(text_of((*known)["id"])), true};
        if (text_of((*known)["origin"]) == origin) return saved;
        // From now on reviews follow it.
        for (Json& each : rules.items())
            if (std::as_const(each)["id"].as_text() == saved.rule_id) each.set("origin", origin);
        TRY(save_deck_reminders(library, deck, std::move(rules)));
        return saved;
    }
    // Taken from the whole library, as the id must be new in other decks too. An id is drawn until
    // one is unused.
    const RuleIds ids = library_rule_ids(library);
    while (ids.contains(text_of(std::as_const(rule)["id"]))) rule.set("id", "postgame-" + random_uuid());
    // Checks the rule by itself, before the deck is touched.
    TRY(validate_reminder_rules(Json::array({rule})));
    return SavedRecommendation {
        TRY(add_rule_to_deck(library, deck, std::move(rule)))
        , false
    };
}

}
