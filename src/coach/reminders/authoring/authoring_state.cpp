/*
 * Makes the JSON replies of the talk about a reminder, and the pending dialogue behind them.
 * build_reminder_preview is the centre: it turns a draft into a changed list of rules or into a
 * question, and keeps the reply as the dialogue's payload so that later turns can show it again.
 * The predicates tell whether a dialogue or a parse still fits a turn, by session, time and list
 * of rules. Nothing is stored here: a new list only waits in the dialogue until it is confirmed.
 */
#include "coach/reminders/authoring/authoring_state.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/reminders/rules/rule_definition.hpp"

namespace tarnivel::coach {

namespace {

// Whether the player has this reminder already
bool changes_nothing(const PendingDialogue& dialogue, const Json& rule) {
    const auto rules = dialogue.rules->items();
    // A create is compared by its rule_definition alone, an update by the whole rule. A delete
    // gives false, so it is still shown for confirmation.
    if (dialogue.draft.action == "create") {
        const Json definition = rule_definition(rule);
        return std::ranges::any_of(rules, [&](const Json& each) { return rule_definition(each) == definition; });
    }
    return dialogue.draft.action == "update" && std::ranges::find(rules, rule) != rules.end();
}

Json question_reply(const PendingDialogue& dialogue, const Clarification& question) {
    Json choices = Json::array();
    // The size is read before the push, so ids count from "0": three choices get "0", "1" and "2".
    // DialogueStep takes the id as a place in dialogue.choices, so both must keep the same order.
    for (const ClarifyChoice& choice : question.choices)
        choices.push(Json::object({{"id", std::to_string(choices.size())}, {"label", choice.label}}));
    Json reply = authoring_reply("clarify", question.message);
    reply.set("clarificationId", dialogue.id);
    reply.set("cloudEligible", dialogue.draft.action == "create");
    reply.set("choices", std::move(choices));
    reply.set("partial", Json::object({{"conditions", dialogue.draft.conditions}, {"text", dialogue.draft.text}}));
    return reply;
}

}

bool same_rules(const SharedRules& a, const SharedRules& b) { return a == b || (a && b && *a == *b); }

bool belongs_to(const std::optional<PendingDialogue>& dialogue, const AuthoringTurn& turn) {
    return dialogue && dialogue->session_key == turn.session_key;
}

bool is_live(const std::optional<PendingDialogue>& dialogue, const AuthoringTurn& turn) {
    // The deadline itself is too late: a preview made at 10'000 is live up to 69'999.
    return belongs_to(dialogue, turn) && turn.now_ms < dialogue->expires_at_ms &&
           same_rules(dialogue->rules, turn.rules);
}

bool is_being_read(const std::optional<PendingParse>& parse, const AuthoringTurn& turn) {
    return parse && parse->session_key == turn.session_key && turn.now_ms < parse->expires_at_ms;
}

bool is_template_trial(const std::optional<PendingDialogue>& dialogue) {
    return dialogue && dialogue->payload["templateTrial"].as_bool() == true;
}

bool shows_more_than_draft(const PendingDialogue& dialogue) {
    const Json& rule = dialogue.payload["preview"]["rule"];
    return rule["branches"].is_array() || rule.contains("conditionLogic");
}

Json authoring_reply(std::string_view kind, std::string message) {
    return Json::object({{"handled", true}, {"kind", kind}, {"message", std::move(message)}});
}

Json told(std::string_view kind, std::string_view text) { return authoring_reply(kind, authoring_text(text)); }

Json parse_needed_reply() {
    Json reply = told("parse_needed", "reading");
    reply.set("cloudEligible", true);
    return reply;
}

Json dialogue_reply(const AuthoringState& state, const AuthoringTurn& turn, std::string_view kind,
                    std::string_view text) {
    return beside_dialogue(state, turn, told(kind, text));
}

Json beside_dialogue(const AuthoringState& state, const AuthoringTurn& turn, Json reply) {
    if (is_live(state.dialogue, turn)) reply.set("pendingDialogue", state.dialogue->payload);
    return reply;
}

void remember_reply(AuthoringState& state, const AuthoringTurn& turn, const Json& reply) {
    state.last_reply = LastReply{std::string(turn.session_key), turn.now_ms + repeated_ms, reply};
}

PendingDialogue new_dialogue(const AuthoringTurn& turn, LocalReminderRequest draft, std::string_view sentence) {
    PendingDialogue dialogue;
    dialogue.session_key = turn.session_key;
    dialogue.sentence = sentence;
    dialogue.rules = turn.rules;
    dialogue.created_at_ms = turn.now_ms;
    dialogue.expires_at_ms = turn.now_ms + preview_ms;
    dialogue.draft = std::move(draft);
    dialogue.draft.session_only &= turn.match_runs;  // else it would be gone when the next one begins
    return dialogue;
}

Json build_reminder_preview(AuthoringState& state, PendingDialogue dialogue, std::uint64_t now_ms) {
    // The counter keeps ids apart within one millisecond, as in "draft-5000-7" and "draft-5000-8".
    // As each build gives a new id, a button of an older preview no longer fits.
    const std::uint64_t number = ++state.counter;
    dialogue.id = fmt::format("draft-{}-{}", now_ms, number);
    dialogue.choices.clear();
    // These belong to the question before this one, and its choices must not answer the new one.
    dialogue.numbers.reset();
    auto outcome = compose_rule_change(dialogue.draft, *dialogue.rules, fmt::format("voice-{}-{}", now_ms, number));
    Json reply;
    if (auto* change = std::get_if<RuleChange>(&outcome)) {
        if (changes_nothing(dialogue, change->rule)) {
            // There is nothing to confirm, so no dialogue stays open, not even the one that led
            // here.
            state.dialogue.reset();
            return told("unchanged", "unchanged");
        }
        dialogue.question.reset();
        dialogue.rules_to_save = std::make_shared<const Json>(std::move(change->rules));
        reply = told("preview", "check_preview");
        reply.set("preview", Json::object({{"action", dialogue.draft.action}, {"rule", std::move(change->rule)}}));
        reply.set("previewId", dialogue.id);
    } else {
        auto& question = std::get<Clarification>(outcome);
        // Must come before the moves below, which empty the question's choices.
        reply = question_reply(dialogue, question);
        // A dialogue that is shown again may still hold the list of an earlier preview.
        dialogue.rules_to_save.reset();
        dialogue.question = std::move(question.missing);
        dialogue.choices = std::move(question.choices);
    }
    // Set before the payload is copied, so that a repeated answer tells the same deadline.
    reply.set("expiresAtMs", dialogue.expires_at_ms);
    dialogue.payload = reply;
    state.dialogue = std::move(dialogue);
    return reply;
}

}
