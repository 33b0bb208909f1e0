/*
 * Runs one turn of the talk on a copy of the state, and keeps that copy only once the rules that
 * were decided on are saved. The request's op leads to the exchange with the service or to the
 * dialogue. What was said in a match then goes through settle_in_match, which applies it or drops
 * it instead of waiting for a confirmation.
 */
#include "coach/reminders/authoring/authoring_turn.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/reminders/authoring/dialogue_step.hpp"
#include "coach/reminders/authoring/edited_preview.hpp"
#include "coach/reminders/authoring/match_reminders.hpp"
#include "coach/reminders/authoring/parse_exchange.hpp"

namespace tarnivel::coach {

namespace {

// Taking back the last reminder is tested before the op, so it works with whichever op brings the
// words. While a sentence is being read, they go on to DialogueStep, which takes back that
// sentence.
TurnResult first_answer(AuthoringState& state, const AuthoringTurn& turn) {
    const std::string_view op = text_of(turn.request["op"]);
    // The last one is that which is still being read, if there is one.
    if (turn.in_game && !is_being_read(state.parse, turn) &&
        is_last_reminder_cancelled_by(text_of(turn.request["text"])))
        return delete_last_reminder(state, turn);
    if (op == "reminders_parse_begin") return {begin_parse(state, turn)};
    if (op == "reminders_parse_preview") return {take_parse_result(state, turn)};
    if (op == "reminders_parse_close") return {close_parse(state, turn)};
    return continue_reminder_dialogue(state, turn);
}

// What was said in a match is settled at once: it holds, or the player hears why it doesn't.
TurnResult settle_in_match(AuthoringState& state, const AuthoringTurn& turn, Json reply) {
    // settled_answer comes here only with a dialogue of this session, so it is used without a
    // check.
    const std::string_view kind = text_of(std::as_const(reply)["kind"]);
    if (text_of(turn.request["op"]) != "reminders_parse_preview") {
        if (!one_of(kind, {"preview", "clarify"})) return {std::move(reply)};
        // The service reads it too before anything holds.
        state.dialogue->rules_to_save.reset();
        // With a question set, a confirmation can't save: the button no longer fits, and a spoken
        // one gets the payload again.
        state.dialogue->question = MissingSlot{};
        return {state.dialogue->payload = parse_needed_reply()};
    }
    PendingDialogue dialogue = *std::exchange(state.dialogue, std::nullopt);
    if (kind == "preview" && std::as_const(reply)["nluComposed"].as_bool() == true) {
        // Reading takes time, in which the match may have ended or the list may have changed.
        const bool still_holds =
            turn.match_runs && turn.now_ms < dialogue.expires_at_ms && same_rules(dialogue.rules, turn.rules);
        return still_holds ? apply_in_match(state, turn, std::move(dialogue))
                           : TurnResult{told("expired", "not_turned_on")};
    }
    if (!one_of(kind, {"parse_needed", "clarify", "preview"})) return {std::move(reply)};
    return {direct_edit_fallback(dialogue.sentence, &dialogue.draft)};
}

TurnResult settled_answer(AuthoringState& state, const AuthoringTurn& turn) {
    TurnResult result = first_answer(state, turn);
    if (result.rules_to_save) return result;
    if (text_of(std::as_const(result.reply)["kind"]) == "delete_last") return delete_last_reminder(state, turn);
    const bool is_for_match = belongs_to(state.dialogue, turn) && state.dialogue->is_for_match;
    return is_for_match ? settle_in_match(state, turn, std::move(result.reply)) : result;
}

// The player must have seen what isn't part of the reminder.
Result<> check_partial(const AuthoringState& before, const AuthoringTurn& turn) {
    // Looks at the state before the turn, because saving has already taken the dialogue out of the
    // copy.
    if (!before.dialogue || turn.request["confirmPartial"].as_bool() == true) return {};
    const Json& preview = std::as_const(before.dialogue->payload)["preview"];
    const bool is_partial =
        preview["requiresTimingConfirmation"].as_bool() == true || !preview["rule"]["unsupportedBranches"].empty();
    return is_partial ? Result<>(fail("partial_reminder_confirmation_required")) : Result<>();
}

}

Result<Json> run_reminder_authoring(AuthoringState& state, const AuthoringTurn& turn, const SaveRules& save) {
    AuthoringState next = state;
    TurnResult result = settled_answer(next, turn);
    if (result.rules_to_save) {
        TRY(check_partial(state, turn));
        if (turn.request.contains("editedRule"))
            result.rules_to_save = TRY(accept_edited_rule(state.dialogue, turn, result.rules_to_save));
        // The last step that can fail. The state is replaced after it, so a preview stays open
        // when storing fails, and can be confirmed again.
        TRY(save(result.rules_to_save));
    }
    state = std::move(next);
    return std::move(result.reply);
}

}
