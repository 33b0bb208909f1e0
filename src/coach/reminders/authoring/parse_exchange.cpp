/*
 * Hands a sentence out for reading under a ticket and turns the answer that comes back into a
 * reply. begin_parse notes the sentence, the rules of that moment and the context in state.parse;
 * take_parse_result accepts the answer only while all of that still holds, uses the ticket up and
 * lets ParseResult decide. From there a reading becomes a draft, then a preview or a question, and
 * the reply is kept in state.dialogue so that the next turn can go on from it. close_parse gives
 * up a ticket of a match without an answer.
 */
#include "coach/reminders/authoring/parse_exchange.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "coach/reminders/authoring/match_reminders.hpp"
#include "coach/reminders/authoring/parsed_branches.hpp"
#include "coach/reminders/authoring/parsed_request.hpp"
#include "coach/reminders/phrases/condition_phrases.hpp"
#include "coach/reminders/phrases/phrase_words.hpp"
#include "coach/reminders/rules/condition_fields.hpp"

namespace tarnivel::coach {

namespace {

// Both are counted in characters, not bytes.
constexpr std::size_t longest_sentence = 1200, longest_message = 200;

Json ticket_fields(Json reply, const PendingParse& parse) {
    reply.set("ticket", parse.ticket);
    reply.set("expiresAtMs", parse.expires_at_ms);
    reply.set("context", parse.context);
    if (!parse.question.is_null()) reply.set("pendingQuestion", parse.question);
    reply.set("mode", parse.in_game ? "in_game" : "settings");
    return reply;
}

// The counter moves on with each new ticket and with new drafts that take a number from it, so an
// answer that comes after either is outdated, as is one whose rules have changed since.
bool is_same_parse(const std::optional<PendingParse>& parse, const AuthoringState& state, const AuthoringTurn& turn) {
    return is_being_read(parse, turn) && parse->counter == state.counter && same_rules(parse->rules, turn.rules);
}

// What an open dialogue answers to a new sentence; nothing when that begins anew.
std::optional<Json> open_dialogue(AuthoringState& state, const AuthoringTurn& turn) {
    if (!belongs_to(state.dialogue, turn)) return {};
    if (shows_more_than_draft(*state.dialogue)) {
        state.dialogue.reset();
        return {};
    }
    // A draft that does something other than create, or the trial of a template, is shown again
    // until it expires. A draft that creates lets the new sentence through, which is then read
    // with that draft as its context.
    const bool goes_first = state.dialogue->draft.action != "create" || is_template_trial(state.dialogue);
    return goes_first && turn.now_ms < state.dialogue->expires_at_ms ? std::optional(state.dialogue->payload)
                                                                     : std::nullopt;
}

// In a match the context is the rule last added in the same session, in the editor the draft still
// open. Without either the context stays unset, and the answer may then neither replace a draft
// nor change a last rule.
void add_context(PendingParse& parse, const AuthoringState& state, const AuthoringTurn& turn) {
    if (turn.in_game) {
        if (!state.last_rule || state.last_rule->session_key != turn.session_key) return;
        parse.context = request_reading(state.last_rule->draft);
        if (const auto id = std::as_const(state.last_rule->rule)["id"].as_text()) parse.last_rule_id = *id;
        return;
    }
    if (!is_live(state.dialogue, turn) || is_template_trial(state.dialogue)) return;
    parse.context = request_reading(state.dialogue->draft);
    // The question goes along with the draft, so that a bare answer such as a number can be
    // understood.
    if (state.dialogue->question)
        parse.question = Json::object({{"field", slot_name(*state.dialogue->question)},
                                       {"question", std::as_const(state.dialogue->payload)["message"]}});
}

// The service's answer to one sentence
class ParseResult {
public:
    ParseResult(AuthoringState& state, const AuthoringTurn& turn, PendingParse parse)
        : state_(state), turn_(turn), parse_(std::move(parse)), result_(turn.request["spec"]) {}

    // The order matters: the form is checked before anything in the state is touched, and the last
    // rule is checked before a draft is made that would change it.
    Json answer() {
        if (turn_.request["parseFailed"].as_bool() == true) return answer_here();
        const std::string_view version = text_of(result_["schemaVersion"]);
        if (one_of(version, {"coach_reminder_parse_v3", "coach_reminder_parse_v4"}))
            return apply_parsed_reminder_drafts(state_, turn_, parse_, result_);
        // An answer without this version is the reading itself. kind_ then stays empty, which
        // is_versioned reports to the later steps.
        if (version != "coach_reminder_parse_v2") return take_draft(result_);
        kind_ = text_of(result_["kind"]);
        if (!is_well_formed()) return told("unsupported", "nothing_turned_on");
        // is_well_formed has already made sure that there is an unsaved draft to replace, so the
        // old dialogue can go before the new reading is shown.
        if (result_["draftDisposition"].is_text()) {
            state_.dialogue.reset();
            replaces_draft_ = true;
        }
        if (!result_["reason"].is_null()) return marked(beside_dialogue(state_, turn_, tell_reason()));
        if (one_of(kind_, {"not_reminder", "cancel", "empty"})) return end_talk();
        if (one_of(kind_, {"update_last", "delete_last"}))
            if (auto reply = check_last_rule()) return *std::move(reply);
        // There is no asking back in a match: whatever could be read is handed to direct editing
        // instead.
        if (parse_.in_game && one_of(kind_, {"clarify", "unsupported"})) return give_up(parse_rule_reading(reading()));
        return take_draft(reading());
    }

private:
    const Json& reading() const { return result_["spec"]; }
    bool is_versioned() const { return !kind_.empty(); }

    // A field is refused where it has no meaning: missing numbers only go with a clarify outside a
    // match, and a reason only with a clarify that has no reading. The disposition must be absent
    // or valid; even a null one is refused.
    bool is_well_formed() const {
        const Json &missing = result_["missing"], &disposition = result_["draftDisposition"],
                   &reason = result_["reason"];
        const bool replaces = disposition.as_text() == "replace_unsaved" && !parse_.in_game &&
                              !parse_.context.is_null() && one_of(kind_, {"composed", "clarify", "unsupported"});
        return result_.is_object() &&
               only_keys(result_, {"schemaVersion", "kind", "spec", "message", "reason", "draftDisposition",
                                   "provenance", "defaultFields", "missing"}) &&
               one_of(kind_, {"composed", "update_last", "delete_last", "clarify", "unsupported", "not_reminder",
                              "cancel", "empty"}) &&
               (missing.is_null() || (kind_ == "clarify" && !parse_.in_game)) &&
               (!result_.contains("draftDisposition") || replaces) &&
               (reason.is_null() ||
                (kind_ == "clarify" && reading().is_null() && one_of(reason, {"self_check_failed", "mixed_logic"})));
    }

    Json marked(Json reply) const {
        if (replaces_draft_)
            reply.set("message",
                      authoring_text("draft_replaced", fmt::arg("message", text_of(std::as_const(reply)["message"]))));
        return reply;
    }

    Json tell_reason() {
        if (parse_.in_game) state_.dialogue.reset();
        if (text_of(result_["reason"]) == "mixed_logic") return told("clarify", "mixed_logic");
        if (parse_.in_game) return told("clarify", "not_heard");
        const std::string_view message = text_of(result_["message"]);
        // The service's own words are shown only if they aren't blank and have at most 200
        // characters; otherwise a text of the program stands in.
        const bool is_usable = !trim(message).empty() && count_characters(message) <= longest_message;
        return is_usable ? authoring_reply("clarify", std::string(message)) : told("clarify", "not_checked");
    }

    Json end_talk() {
        // In the editor a sentence that was empty or no reminder leaves the open draft as it was;
        // only a cancel ends it there.
        if (kind_ == "cancel" || parse_.in_game) state_.dialogue.reset();
        if (kind_ == "not_reminder") return Json::object({{"handled", false}, {"kind", kind_}});
        if (kind_ == "empty") return told("empty", "text_not_heard");
        return told("cancelled", parse_.last_rule_id ? "change_cancelled" : "setup_cancelled");
    }

    // Nothing when the last rule is there to be changed
    std::optional<Json> check_last_rule() {
        if (!parse_.in_game) return told("unsupported", "no_recent");
        if (!parse_.last_rule_id || parse_.context.is_null()) {
            state_.dialogue.reset();
            return told("unchanged", "none_added_yet");
        }
        const auto rules = turn_.rules->items();
        const auto& last = state_.last_rule;
        // The whole rule is compared, not just its id: if it was edited or removed while the
        // sentence was being read, nothing is changed.
        if (!last || last->session_key != turn_.session_key ||
            std::as_const(last->rule)["id"].as_text() != parse_.last_rule_id ||
            std::ranges::find(rules, last->rule) == rules.end())
            return told("conflict", "recent_changed");
        if (kind_ == "update_last") return {};
        // A deletion carries no reading. The reply only names the kind and has no message.
        return reading().is_null() ? authoring_reply("delete_last", "") : told("unsupported", "nothing_deleted");
    }

    Json give_up(const std::optional<LocalReminderRequest>& draft) {
        state_.dialogue.reset();
        return direct_edit_fallback(parse_.sentence, draft ? &*draft : nullptr);
    }

    // What the service can't read may still have a form that the program knows itself, or answer its own question.
    Json answer_here() {
        if (auto draft = draft_made_here()) return show(for_match(*std::move(draft)), true);
        return parse_.in_game ? give_up({}) : dialogue_reply(state_, turn_, "clarify", "not_understood");
    }

    std::optional<LocalReminderRequest> draft_made_here() const {
        // In a match the program's own reading may only create. Any other action counts as not
        // understood, since nothing here has checked a rule it would act on.
        if (auto made = parse_local_request(parse_.sentence))
            return parse_.in_game && made->action != "create" ? std::nullopt : std::move(made);
        const bool goes_on = !parse_.in_game && is_live(state_.dialogue, turn_) && state_.dialogue->question &&
                             !is_template_trial(state_.dialogue) && !is_question_text(parse_.sentence);
        if (!goes_on) return {};
        // The answer is tried on a copy, so a sentence that doesn't fit leaves the open draft
        // untouched.
        LocalReminderRequest open = state_.dialogue->draft;
        const bool is_answer =
            apply_missing_answer(open, *state_.dialogue->question, normalize_phrase(parse_.sentence));
        return is_answer ? std::optional(std::move(open)) : std::nullopt;
    }

    LocalReminderRequest for_match(LocalReminderRequest draft) const {
        if (!parse_.in_game) return draft;
        draft.session_only = true;
        // Only what was left unsaid is filled in: a cooldown of 10 stays 10, a missing one becomes
        // 30.
        draft.cooldown = draft.cooldown.value_or(30);
        draft.delay = draft.delay.value_or(0);
        return draft;
    }

    Json take_draft(const Json& given) {
        auto draft = parse_rule_reading(given);
        if (!draft)
            return parse_.in_game ? give_up({}) : marked(dialogue_reply(state_, turn_, "clarify", "unreadable"));
        // Only a judgment of the program's own can fill these in.
        for (std::string_view place : {"{reason}", "{alt}"})
            if (draft->text.contains(place) && !parse_.sentence.contains(place))
                return told("unsupported", "reason_not_said");
        // Only a versioned reading gets the defaults of a match; one without a version is shown as
        // it came.
        if (is_versioned()) draft = for_match(*std::move(draft));
        if (!parse_.in_game) change_named_reminder(*draft, parse_.sentence);
        if (kind_ == "update_last") {
            draft->action = "update";
            // The id noted when the ticket was given out, which check_last_rule has just found
            // unchanged.
            draft->chosen_target = parse_.last_rule_id;
        }
        return result_["missing"].is_null() || !is_versioned()
                   ? show(*std::move(draft), one_of(kind_, {"composed", "update_last"}))
                   : ask_numbers(*std::move(draft));
    }

    PendingDialogue dialogue_for(LocalReminderRequest draft) const {
        PendingDialogue dialogue = new_dialogue(turn_, std::move(draft), parse_.sentence);
        // The draft lives at least as long as its ticket would have: with ends at 150000 and
        // 180000 it is kept until 180000.
        dialogue.expires_at_ms = std::max(dialogue.expires_at_ms, parse_.expires_at_ms);
        return dialogue;
    }

    // How the sentence and its parts belong together
    void add_source(Json& record, std::size_t conditions) const {
        record.set("sourceText", parse_.sentence);
        record.set("provenance", normalize_provenance(result_["provenance"], parse_.sentence, conditions));
        record.set("defaultFields", result_["defaultFields"].is_array() ? result_["defaultFields"] : Json::array());
    }

    Json show(LocalReminderRequest draft, bool is_understood) {
        state_.last_reply.reset();
        // Counted here because the draft is moved away on the next line.
        const std::size_t conditions = draft.conditions.size();
        PendingDialogue dialogue = dialogue_for(std::move(draft));
        dialogue.is_for_match = parse_.in_game && (is_versioned() || is_understood);
        Json reply = build_reminder_preview(state_, std::move(dialogue), turn_.now_ms);
        // The service had doubts, yet the draft came out complete. It isn't offered for saving;
        // the player is asked to complete the conditions first.
        if (is_versioned() && !is_understood && state_.dialogue && !state_.dialogue->question)
            reply = ask_to_complete(*state_.dialogue);
        reply.set("nluComposed", is_understood);
        const Json& shown = std::as_const(reply)["preview"]["rule"]["conditions"];
        // The provenance belongs to the conditions by their places, so it is added only if the
        // preview shows as many as were read.
        if (!parse_.in_game && shown.is_array() && shown.size() == conditions)
            add_source(reply.member("preview"), conditions);
        reply = marked(std::move(reply));
        // Kept with all later additions, because open_dialogue may give this very reply again.
        if (state_.dialogue) state_.dialogue->payload = reply;
        return reply;
    }

    static Json ask_to_complete(PendingDialogue& dialogue) {
        // Without the rules to save there is nothing to confirm, and the empty slot marks the
        // dialogue as waiting for an answer.
        dialogue.rules_to_save.reset();
        dialogue.question = MissingSlot{};
        Json reply = told("clarify", "complete_conditions");
        reply.set("clarificationId", dialogue.id);
        reply.set("expiresAtMs", dialogue.expires_at_ms);
        reply.set("cloudEligible", true);
        return reply;
    }

    Json ask_numbers(LocalReminderRequest draft) {
        state_.last_reply.reset();
        auto open = probe_missing_slots(draft, result_["missing"]);
        if (!open) return told("clarify", "incomplete");
        const std::size_t conditions = draft.conditions.size();
        PendingDialogue dialogue = dialogue_for(std::move(draft));
        // Raising the counter here also outdates any ticket given out before.
        dialogue.id = fmt::format("draft-{}-{}", turn_.now_ms, ++state_.counter);
        dialogue.question = MissingSlot{};
        Json reply = told("clarify", "number_missing");
        reply.set("clarificationId", dialogue.id);
        reply.set("expiresAtMs", dialogue.expires_at_ms);
        reply.set("cloudEligible", true);
        reply.set("choices", Json::array());
        reply.set("pendingRule", open->rule);
        reply.set("missing", open->slots);
        reply.set("nluComposed", true);
        add_source(reply, conditions);
        // Moved only now, since the rule and the slots have been read from it for the reply above.
        dialogue.numbers = std::move(open);
        dialogue.payload = marked(std::move(reply));
        state_.dialogue = std::move(dialogue);
        return state_.dialogue->payload;
    }

    AuthoringState& state_;
    const AuthoringTurn& turn_;
    // Held by value, because state.parse is emptied before the answer is worked out.
    const PendingParse parse_;
    const Json result_;
    // A view into result_, which therefore must not change.
    std::string_view kind_;  // none: the answer is the draft itself
    bool replaces_draft_ = false;
};

}

Json begin_parse(AuthoringState& state, const AuthoringTurn& turn) {
    constexpr std::uint64_t in_game_ms = 60'000, in_editor_ms = 180'000;
    const std::string_view sentence = trim(text_of(turn.request["text"]));
    if (sentence.empty() || count_characters(sentence) > longest_sentence) return told("expired", "shorten");
    // The same sentence sent again shortly after gets the ticket it already has, so that it isn't
    // read twice. This comes before open_dialogue, which may drop a dialogue.
    if (is_same_parse(state.parse, state, turn) && ms_since(state.parse->started_at_ms, turn.now_ms) < repeated_ms &&
        state.parse->sentence == sentence && state.parse->in_game == turn.in_game)
        return ticket_fields(told("parse_ticket", "reading"), *state.parse);
    if (auto shown = open_dialogue(state, turn)) return *std::move(shown);

    PendingParse parse;
    // The ticket takes the new number, so that an earlier one no longer matches. At time 5000 with
    // the counter at 6 it becomes "parse-5000-7".
    parse.counter = ++state.counter;
    parse.ticket = fmt::format("parse-{}-{}", turn.now_ms, parse.counter);
    parse.session_key = turn.session_key;
    parse.sentence = sentence;
    parse.rules = turn.rules;
    parse.started_at_ms = turn.now_ms;
    // Begun at 100000, a sentence in a match expires at 160000, one in the editor at 280000.
    parse.expires_at_ms = turn.now_ms + (turn.in_game ? in_game_ms : in_editor_ms);
    parse.in_game = turn.in_game;
    parse.is_overheard = turn.request["overheard"].as_bool() == true;
    add_context(parse, state, turn);
    state.parse = std::move(parse);
    return ticket_fields(dialogue_reply(state, turn, "parse_ticket", "reading"), *state.parse);
}

Json take_parse_result(AuthoringState& state, const AuthoringTurn& turn) {
    const std::string_view ticket = text_of(turn.request["ticket"]);
    // He was told so when he took it back.
    if (!ticket.empty() && ticket == state.taken_back)
        return beside_dialogue(state, turn, authoring_reply("cancelled", ""));
    if (!state.parse || ticket != state.parse->ticket) return dialogue_reply(state, turn, "expired", "reading_expired");
    // The ticket stays open here, so the same one can be asked about again.
    if (turn.request["parseBusy"].as_bool() == true) return told("parse_pending", "still_reading");
    // Worked out before the exchange below empties state.parse. A sentence spoken in a match also
    // needs that match to be still running.
    const bool is_current = is_same_parse(state.parse, state, turn) && (!state.parse->in_game || turn.match_runs);
    // The ticket is used up even if the answer turns out to be outdated; a second answer with it
    // finds nothing.
    PendingParse parse = *std::exchange(state.parse, std::nullopt);
    if (!is_current) return dialogue_reply(state, turn, "expired", "rules_changed");
    return ParseResult(state, turn, std::move(parse)).answer();
}

Json close_parse(AuthoringState& state, const AuthoringTurn& turn) {
    // Only a sentence from a match that still runs can be closed this way. The reply is the same
    // otherwise, apart from its "closed" field.
    const bool closes = is_same_parse(state.parse, state, turn) && state.parse->in_game && turn.match_runs &&
                        text_of(turn.request["ticket"]) == state.parse->ticket;
    if (closes) state.parse.reset();
    return Json::object({{"handled", true}, {"kind", "parse_closed"}, {"message", ""}, {"closed", closes}});
}

}
