/*
 * Narrows a match's rules to one opening card at a time. select_teaching_card plans the lessons,
 * picks a card by the level and game time in the signal, drops the other opening rules and mutes a
 * line that comes too late. It only reads TeachingCardState: note_told_card fills it when a notice
 * fires, and clear_teaching_on_receipt frees the current slot when that line's receipt arrives.
 */
#include "coach/reminders/library/teaching_cards.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/reminders/rules/stored_texts.hpp"

namespace tarnivel::coach {

namespace {

// Whether the match is as the card needs it. What nobody knows to check isn't so.
bool meets_requirements(const Json& signal, const Json& required) {
    return std::ranges::all_of(required.members(), [&](const Json::Member& each) {
        if (each.key == "selfKeystone" || each.key == "opponentKeystone") return signal[each.key] == each.value;
        const auto spells = signal["opponentSummonerSpells"].items();
        return each.key == "opponentSummonerSpell" && std::ranges::find(spells, each.value) != spells.end();
    });
}

// In the order in which cards are preferred
enum class Turn { now, late, soon };

// Empty when the card can't be shown at this moment. A card for levels 2 to 3 with beforeLevel 4
// and minimumLevel 1 is soon at level 1, now at 2 and 3, and gone at 4. With a beforeTime in place
// of beforeLevel it is late from level 4 until that time.
std::optional<Turn> turn_of(const Json& card, const Json& signal) {
    const auto time = signal["gameTime"].as_f64();
    const auto level = signal["level"].as_u64();
    const auto before_time = card["beforeTime"].as_f64();
    const auto before_level = card["beforeLevel"].as_u64();
    if (!time || !level || signal["dead"].as_bool() == true || (before_time && *time >= *before_time) ||
        (before_level && *level >= *before_level) || *level < card["minimumLevel"].as_u64().value_or(0) ||
        !meets_requirements(signal, card["requires"]))
        return {};
    if (*level < card["stageLevel"].as_u64().value_or(0)) return Turn::soon;
    const auto last_level = card["lastStageLevel"].as_u64();
    return last_level && *level > *last_level && before_time ? Turn::late : Turn::now;
}

std::optional<std::string> card_whose_turn_it_is(const Json& rules, const Json& signal, const TeachingCardState& state,
                                                 std::uint64_t now_ms) {
    // The card being told keeps its place until its time is up, even if the level has moved on
    // meanwhile.
    if (state.current && now_ms < state.current->until_ms) return state.current->rule_id;
    const Json* best = nullptr;
    std::optional<Turn> first;
    for (const Json& rule : rules.items()) {
        const auto id = rule["id"].as_text();
        if (!is_opening_card(rule) || !id || state.told.contains(*id)) continue;
        const auto turn = turn_of(rule["_reviewedOpening"], signal);
        // Of two cards with the same turn the earlier in the list wins.
        if (!turn || (first && *turn >= *first)) continue;
        first = turn;
        best = &rule;
    }
    return best ? std::optional<std::string>((*best)["id"].as_text()) : std::nullopt;
}

}

std::optional<std::string> select_teaching_card(Json& rules, const LessonMatch& match, const TeachingCardState& state,
                                                std::uint64_t now_ms) {
    const auto lesson = plan_book_rule_delivery(rules, match, state.lesson);
    const Json& signal = match.context.signal;
    const auto card = card_whose_turn_it_is(rules, signal, state, now_ms);
    Json::Items kept = rules.take_items();
    std::erase_if(kept, [&](const Json& rule) { return is_opening_card(rule) && rule["id"].as_text() != card; });
    const auto level = signal["level"].as_u64();
    for (Json& rule : kept) {
        const auto deadline = std::as_const(rule)["teachingVoiceDeadline"].as_u64();
        // With a deadline of 3 the line keeps its voice at level 2; from level 3 on it stays as
        // text alone.
        if (!is_opening_card(rule) || !deadline || !level || *level < *deadline) continue;
        rule.set("speak", false);
        rule.set("teachingMuteReason", stored_text("too_late_to_say"));
    }
    rules = Json(std::move(kept));
    return lesson;
}

void note_told_card(TeachingCardState& state, const Json& notice) {
    const auto rule_id = notice["ruleId"].as_text(), event_key = notice["eventKey"].as_text();
    const auto until = notice["expiresAtMs"].as_u64();
    if (!rule_id || !rule_id->starts_with("opening-book-") || !event_key || !until) return;
    state.told.emplace(*rule_id);
    // The first told card settles the lesson for later planning; further notices leave it as it
    // is.
    if (!state.lesson) state.lesson = notice["logicalRuleId"].as_text();
    state.current = TeachingCardState::Telling{std::string(*rule_id), std::string(*event_key), *until};
}

void clear_teaching_on_receipt(TeachingCardState& state, const Json& receipt) {
    // A receipt for an earlier line has another key and doesn't end the present one. The rule
    // stays in told, so it isn't chosen again.
    if (state.current && receipt["receiptId"].as_text() == state.current->event_key) state.current.reset();
}

}
