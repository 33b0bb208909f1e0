/*
 * Turns up to eight teaching cards into reminder rules that have passed validate_reminder_rules.
 * rule_of_card builds one rule at a time: the role from the id, the conditions from phrases, then
 * the optional reach, speech and subtitle. It is all or nothing, as one unusable card or a failed
 * check of the list leaves the caller without rules.
 */
#include "coach/reminders/packs/teaching_rules.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/phrases/condition_phrases.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/rule_check.hpp"
#include "coach/reminders/rules/spoken_text.hpp"

namespace tarnivel::coach {

namespace {

std::string_view role_of_card(std::string_view id) {
    if (!is_teaching_pack_rule_id(id)) return {};
    return id.starts_with("mid-") ? "MID" : "JUNGLE";
}

// How far the player may be from the lane that the card is about
bool add_reach(Json& conditions, const Json& seconds) {
    if (!whole_within(seconds, 5, 90)) return false;
    const auto asks_for_nearby_lane = [](const Json& condition) {
        return condition_kind(condition) == ConditionKind::lane_over_river && text_of(condition["side"]) == "my" &&
               text_of(condition["lane"]) == "any" && condition["selfNearby"].as_bool() == true;
    };
    // Only the first such condition gets the reach. Without one the card is refused, since the
    // number would have nothing to apply to.
    const auto found = std::ranges::find_if(conditions.items(), asks_for_nearby_lane);
    if (found == conditions.items().end()) return false;
    found->set("teachingReachSeconds", seconds);
    return true;
}

std::optional<Json> rule_of_card(const Json& card) {
    constexpr std::size_t longest_subtitle = 180;
    const std::string_view role = role_of_card(text_of(card["id"]));
    auto conditions = parse_condition_phrase_list(card["conditions"]);
    if (role.empty() || !card["text"].is_text() || !conditions) return {};
    // A card may leave the field out; with it, only a jungle card with 5 to 90 seconds gets
    // through.
    if (const Json* reach = card.find("laneReachSeconds");
        reach && (role != "JUNGLE" || !add_reach(*conditions, *reach)))
        return {};
    const Json* own_speech = card.find("spokenText");
    // Without speech of its own, a card has its text spoken. Speech that passes replaces the text;
    // speech that fails leaves the card's text, shown but not spoken.
    const auto spoken = own_speech ? speakable_rule_text(*own_speech, *conditions) : std::nullopt;
    const bool is_spoken = !own_speech || spoken;

    // The conditions are moved out here, so the speech above has to read them first.
    Json rule = Json::object({{"id", card["id"]},
                              {"enabled", true},
                              {"roles", Json::array({role})},
                              {"text", spoken ? Json(*spoken) : card["text"]},
                              {"op", "and"},
                              {"conditions", *std::move(conditions)},
                              {"speak", is_spoken},
                              {"maxPerGame", 1},
                              {"cooldownSec", 180},
                              {"teachingSources", card["source"]},
                              {"sourceText", card["text"]}});
    if (!is_spoken) {
        rule.set("showText", true);
        rule.set("teachingMuteReason", "原卡只提供字幕");
    }
    // A subtitle of 181 characters is left out without refusing the card.
    if (const auto subtitle = card["teachingSubtitle"].as_text();
        subtitle && count_characters(*subtitle) <= longest_subtitle)
        rule.set("teachingSubtitle", *subtitle);
    return rule;
}

}

std::optional<Json> teaching_cards_to_rules(const Json& cards) {
    constexpr std::size_t most_cards = 8;
    if (cards.items().empty() || cards.size() > most_cards) return {};
    Json rules = Json::array();
    for (const Json& card : cards.items()) {
        auto rule = rule_of_card(card);
        if (!rule) return {};
        rules.push(*std::move(rule));
    }
    return validate_reminder_rules(rules) ? std::optional(std::move(rules)) : std::nullopt;
}

}
