/*
 * Saves, describes and takes back reminders without a separate confirmation, and explains why a
 * sentence gave none. state.last_rule ties the steps together: apply_in_match stores the rule
 * there, timing_suffix compares an update with it, and delete_last_reminder uses it to find what
 * to remove. The changed lists are handed back in the TurnResult.
 */
#include "coach/reminders/authoring/match_reminders.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/reminders/authoring/parsed_request.hpp"
#include "coach/reminders/phrases/condition_phrases.hpp"
#include "coach/reminders/phrases/phrase_words.hpp"

namespace tarnivel::coach {

namespace {

// The first obstacle found is the one told, so the order goes from particular reasons to the
// general one at the end. Conditions are counted from 1 for the player: if conditions[1] can't be
// parsed, he hears of number 2.
std::string reason_for(const LocalReminderRequest& draft) {
    if (std::ranges::any_of(draft.conditions, gold_direction_pending)) return authoring_text("reason.gold_direction");
    for (std::string_view phrase : draft.conditions)
        if (take_start(phrase, "暂不支持：")) return authoring_text("reason.unsupported", fmt::arg("item", phrase));
    if (trim(draft.text).empty()) return authoring_text("reason.text");
    if (draft.conditions.size() > 1 && !draft.logic) return authoring_text("reason.logic");
    for (std::size_t n = 1; n <= draft.conditions.size(); ++n)
        if (!parse_condition_phrase(draft.conditions[n - 1]))
            return authoring_text("reason.nth_condition", fmt::arg("n", n));
    return authoring_text("reason.condition");
}

}

bool is_last_reminder_cancelled_by(std::string_view sentence) {
    // The sentence is lowered after normalizing, so the English entries have to be in lower case.
    return one_of(to_lower(normalize_phrase(sentence)),
                  {"取消刚才的提醒", "取消刚才那条提醒", "把刚才的提醒取消", "删除刚才的提醒", "撤销刚才的提醒",
                   "cancel the last reminder", "undo the last reminder"});
}

TurnResult delete_last_reminder(AuthoringState& state, const AuthoringTurn& turn) {
    // An open parse or dialogue is dropped in any case, even if there turns out to be nothing to
    // delete.
    state.parse.reset();
    state.dialogue.reset();
    if (!state.last_rule) return {told("unchanged", "none_added_yet")};
    const auto rules = turn.rules->items();
    // The whole rule is compared, not just its id: one that was edited since, or comes from
    // another session, is left alone and reported as a conflict.
    if (state.last_rule->session_key != turn.session_key ||
        std::ranges::find(rules, state.last_rule->rule) == rules.end())
        return {told("conflict", "recent_changed")};
    Json::Items left(rules.begin(), rules.end());
    std::erase_if(left, [&](const Json& rule) { return rule["id"] == std::as_const(state.last_rule->rule)["id"]; });
    // Must follow the removal, which still reads the id from last_rule. A second cancel then finds
    // nothing to take back.
    state.last_rule.reset();
    return {told("saved", "last_cancelled"), std::make_shared<const Json>(std::move(left))};
}

Json direct_edit_fallback(std::string_view sentence, const LocalReminderRequest* draft) {
    const std::string reason = draft ? reason_for(*draft) : authoring_text("reason.condition");
    Json reading = draft ? request_reading(*draft) : Json();
    // The reading is meant to be finished later, so it isn't tied to the session.
    if (draft) reading.set("sessionOnly", false);
    Json reply = authoring_reply("unsupported", authoring_text("not_set", fmt::arg("reason", reason)));
    reply.set("failedDraft",
              Json::object({{"originalText", sentence}, {"reason", reason}, {"spec", std::move(reading)}}));
    return reply;
}

TurnResult apply_in_match(AuthoringState& state, const AuthoringTurn& turn, PendingDialogue dialogue) {
    const Json rule = std::as_const(dialogue.payload)["preview"]["rule"];
    const LocalReminderRequest& draft = dialogue.draft;
    const bool is_update = draft.action == "update", is_any = draft.logic == "or";
    // Has to be made before last_rule is overwritten below, or an update would be compared with
    // itself.
    const std::string timing = timing_suffix(rule, is_update && state.last_rule ? &state.last_rule->rule : nullptr);
    const std::string speech = std::string(text_of(rule["text"])) + timing;
    const std::string conditions = join(draft.conditions, is_any ? "或" : "且");

    Json reply =
        authoring_reply("saved", authoring_text(is_update ? "updated_rule" : "added_rule",
                                                fmt::arg("conditions", conditions), fmt::arg("speech", speech)));
    // The receipt shows the timing without its brackets: "（冷却45秒）" becomes "冷却45秒".
    std::string_view clauses = timing;
    take_start(clauses, "（");
    take_end(clauses, "）");
    reply.set("receipt", Json::object({{"title", authoring_text(is_update ? "updated" : "added")},
                                       {"op", is_any ? "or" : "and"},
                                       {"clauses", draft.conditions},
                                       {"speech", text_of(rule["text"])},
                                       {"timing", clauses}}));
    reply.set("appliedRule", rule);
    reply.set("direct", true);
    remember_reply(state, turn, reply);
    // `draft` refers into the dialogue and is moved from here, so the reply must be complete by
    // now.
    state.last_rule = LastAuthoredRule{std::string(turn.session_key), rule, std::move(dialogue.draft)};
    return {std::move(reply), std::move(dialogue.rules_to_save)};
}

std::string timing_suffix(const Json& rule, const Json* previous) {
    struct Timing {
        const char *key, *label;
        std::uint64_t usual;
    };
    std::vector<std::string> clauses;
    for (const auto& [key, label, usual] : {Timing{"cooldownSec", "冷却", 30}, Timing{"delaySec", "延迟", 0}}) {
        const auto seconds = rule[key].as_u64();
        // The usual value is told only if an update brought it back: a cooldown of 30 is left out,
        // but 45 changed to 30 gives "（冷却30秒）".
        const bool has_changed = previous && (*previous)[key] != rule[key];
        if (seconds && (*seconds != usual || has_changed)) clauses.push_back(fmt::format("{}{}秒", label, *seconds));
    }
    return clauses.empty() ? "" : fmt::format("（{}）", join(clauses, "，"));
}

}
