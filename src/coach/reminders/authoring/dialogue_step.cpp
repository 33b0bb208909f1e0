/*
 * Decides what the player's words or buttons do to the reminder talk. DialogueStep first sorts out
 * words that take back a sentence being read, then input that is too long, then decisions on the
 * open dialogue. All else is a follow-up: it may edit the draft, go to the service, begin a new
 * dialogue or answer the open question. A changed draft goes through build_reminder_preview again,
 * so the state and the screen show the same. A confirmed list of rules is only handed back in the
 * TurnResult, for the caller to store.
 */
#include "coach/reminders/authoring/dialogue_step.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/json_size.hpp"
#include "base/core/numbers.hpp"
#include "coach/reminders/authoring/match_reminders.hpp"
#include "coach/reminders/phrases/phrase_words.hpp"

namespace tarnivel::coach {

namespace {

// The first limits the JSON text of the request, the second the characters of the sentence. 1200
// Chinese characters take 3600 bytes in UTF-8, which is still below 4096.
constexpr std::size_t longest_request = 4096, longest_sentence = 1200;

bool begins_with_command(std::string_view text) {
    return std::ranges::any_of(Words{"删除提醒", "删除「", "删除“", "把「", "把“", "创建提醒", "添加提醒", "设置提醒"},
                               [&](std::string_view command) { return text.contains(command); });
}

Json not_handled() { return Json::object({{"handled", false}}); }

// The choice that was said, by its label or by the player in it
const ClarifyChoice* said_choice(const PendingDialogue& dialogue, std::string_view text) {
    const auto& choices = dialogue.choices;
    auto found = std::ranges::find(choices, text, &ClarifyChoice::label);
    if (found == choices.end() && dialogue.question && dialogue.question->kind == MissingSlot::Kind::condition) {
        // Brings other names for a player to the form of the labels: "对面射手" becomes "敌方射手" and
        // then "敌方AD". A bare role takes the first choice whose label contains it.
        std::string player = replace_all(std::string(text), "对面", "敌方");
        for (const char* name : {"ADC", "adc", "射手"}) player = replace_all(std::move(player), name, "AD");
        if (player == "ad") player = "AD";
        const bool is_role = one_of(player, {"AD", "辅助"});
        found = std::ranges::find_if(choices, [&](const ClarifyChoice& choice) {
            return choice.label == player || (is_role && choice.label.contains(player));
        });
    }
    return found == choices.end() ? nullptr : &*found;
}

class DialogueStep {
public:
    DialogueStep(AuthoringState& state, const AuthoringTurn& turn)
        : state_(state),
          turn_(turn),
          text_(normalize_phrase(text_of(turn.request["text"]))),
          is_confirmation_(text_of(turn.request["op"]) == "reminders_confirm"),
          is_answer_(text_of(turn.request["op"]) == "reminders_answer"),
          confirms_(one_of(ascii_lower(text_), {"确认保存", "保存提醒", "确认删除", "确认", "confirm"}) || saves()),
          cancels_(one_of(ascii_lower(text_), {"取消提醒", "取消", "cancel"})) {}

    TurnResult result() {
        TurnResult result = answer();
        // Done after the answer, which still needs the parse to see whether it is taken back. One
        // that was taken back is dropped here too.
        if (state_.parse && !leaves_parse(result.reply)) state_.parse.reset();
        return result;
    }

private:
    TurnResult answer() {
        if (takes_back()) {
            // Kept apart from the parse, which result() drops at the end of this turn.
            state_.taken_back = state_.parse->ticket;
            return {dialogue_reply(state_, turn_, "cancelled", "setup_cancelled")};
        }
        // A confirmation brings the rule along as the player has changed it.
        if ((!is_confirmation_ && json_text_size(turn_.request) > longest_request) ||
            count_characters(text_) > longest_sentence) {
            forget();
            return {told("clarify", "too_long")};
        }
        const bool is_decision = is_confirmation_ || is_answer_ || confirms_ || cancels_;
        if (!is_decision) {
            // What is too old or of another session goes first, so follow_up finds an open
            // dialogue or none.
            if (state_.dialogue && !is_open()) state_.dialogue.reset();
            return {follow_up()};
        }
        // A second "confirm" finds the dialogue gone and hears the first answer again: after a
        // save at 5000 that holds up to 12'999. Buttons don't get this, they are told that the
        // draft has expired.
        if (!state_.dialogue && !is_confirmation_ && !is_answer_)
            return {has_just_replied() ? state_.last_reply->reply : told("expired", "draft_expired")};
        if (!is_open()) {
            state_.dialogue.reset();
            return {told("expired", "draft_expired")};
        }
        return decide();
    }

    // Words about something else leave the sentence that the service is reading. Said again, it is read anew.
    bool leaves_parse(const Json& reply) const {
        // True keeps the parse. It needs words that were about something else, and a parse that
        // wasn't overheard: an overheard one is dropped by the next turn that comes here.
        const bool is_elsewhere = reply["handled"].as_bool() == false || text_of(reply["kind"]) == "parse_needed";
        return is_elsewhere && !state_.parse->is_overheard && text_ != normalize_phrase(state_.parse->sentence);
    }

    // Whether he thinks better of that sentence. "Never mind" may be said to friends.
    bool takes_back() const {
        if (!is_being_read(state_.parse, turn_) || is_confirmation_ || is_answer_) return false;
        // A bare "cancel" beside an open dialogue means the dialogue, and is left to decide().
        if ((cancels_ && !state_.dialogue) || is_last_reminder_cancelled_by(text_)) return true;
        const bool is_meant = turn_.request["overheard"].as_bool() != true || state_.parse->is_overheard;
        return is_meant &&
               one_of(ascii_lower(text_), {"算了", "算了吧", "算了算了", "算了不用了", "算了，不用了", "不用了",
                                           "不要了", "never mind", "nevermind", "forget it", "scratch that"});
    }

    // Unlike is_live, this doesn't compare the rules, so that save() and follow_up() can report a
    // conflict instead of an expired draft.
    bool is_open() const { return belongs_to(state_.dialogue, turn_) && turn_.now_ms < state_.dialogue->expires_at_ms; }
    // The button's own word. It may also answer a question, and in a match be said to friends.
    bool saves() const {
        if (turn_.in_game || !one_of(ascii_lower(text_), {"save", "保存"})) return false;
        // Without a dialogue the word counts only while the last reply can be repeated. Later it
        // is treated like other words.
        if (!state_.dialogue) return has_just_replied();
        // Who comes too late hears that, and gets no reminder to save something.
        return belongs_to(state_.dialogue, turn_) && !state_.dialogue->question &&
               state_.dialogue->draft.action != "delete";
    }
    // With its question mark
    bool is_question() const { return is_question_text(trim(text_of(turn_.request["text"]))); }
    // The last reply goes too, else a "confirm" in the new talk could be answered with the old
    // "saved".
    void forget() {
        state_.dialogue.reset();
        state_.last_reply.reset();
    }

    bool has_just_replied() const {
        const auto& last = state_.last_reply;
        return last && last->session_key == turn_.session_key && turn_.now_ms < last->expires_at_ms;
    }

    bool means_this_dialogue() const {
        const PendingDialogue& dialogue = *state_.dialogue;
        // A button must name the preview or question that is open now. Spoken words carry no id
        // and mean whatever is open.
        if (is_confirmation_) return !dialogue.question && text_of(turn_.request["previewId"]) == dialogue.id;
        return !is_answer_ || (dialogue.question && text_of(turn_.request["clarificationId"]) == dialogue.id);
    }

    TurnResult decide() {
        if (!means_this_dialogue()) return {dialogue_reply(state_, turn_, "expired", "action_expired")};
        const auto accepts = turn_.request["accept"].as_bool();
        // Here accept is missing or no boolean. The dialogue stays open, as neither yes nor no was
        // said.
        if (is_confirmation_ && !accepts) return {told("clarify", "choose")};
        // Tested before the open question below, so a question can be cancelled as well as a
        // preview.
        if (cancels_ || accepts == false || turn_.request["cancel"].as_bool() == true) {
            state_.dialogue.reset();
            const Json reply = told("cancelled", "cancelled");
            remember_reply(state_, turn_, reply);
            return {reply};
        }
        if (!is_confirmation_ && !confirms_) return {follow_up()};
        // A "confirm" can't answer a question, so the question is shown again.
        if (state_.dialogue->question) return {state_.dialogue->payload};
        return save();
    }

    TurnResult save() {
        // Taken out before the rules are compared: a conflict ends the dialogue too, since its
        // list was made from rules that are out of date.
        PendingDialogue dialogue = *std::exchange(state_.dialogue, std::nullopt);
        if (!same_rules(dialogue.rules, turn_.rules)) return {told("conflict", "changed_elsewhere")};
        if (dialogue.payload["templateTrial"].as_bool() == true) state_.last_rule.reset();
        const Json reply = told("saved", dialogue.draft.session_only ? "saved_for_match" : "saved");
        // Remembered before the list is stored. If storing fails, run_reminder_authoring discards
        // this along with the rest of the turn.
        remember_reply(state_, turn_, reply);
        return {reply, std::move(dialogue.rules_to_save)};
    }

    Json follow_up() {
        if (belongs_to(state_.dialogue, turn_)) {
            if (!same_rules(state_.dialogue->rules, turn_.rules)) {
                if (is_question()) return not_handled();
                state_.dialogue.reset();
                return told("conflict", "changed_elsewhere");
            }
            // The same sentence heard twice must not begin anew. For a dialogue of 20'000 the
            // second is caught up to 27'999, and show_again() starts that time afresh.
            const bool is_repeated = !text_.empty() && text_ == normalize_phrase(state_.dialogue->sentence) &&
                                     ms_since(state_.dialogue->created_at_ms, turn_.now_ms) < repeated_ms;
            if (is_repeated) return state_.dialogue->payload;
        }
        // The order matters: an edit of the open draft is tried before the service gets the words,
        // and a new reminder is begun only by words that are no edit command and no answer.
        if (auto changed = change_draft()) return *std::move(changed);
        if (auto elsewhere = leave_to_service()) return *std::move(elsewhere);
        if (!has_edit_command(text_) && !is_answer_)
            if (auto begun = begin_here()) return *std::move(begun);
        return apply_to_dialogue();
    }

    // "再加条件 …": only the program has the draft that this is about.
    std::optional<Json> change_draft() {
        // The preview would be built from the draft alone, so whatever the draft doesn't hold
        // would be lost.
        if (!is_open() || is_template_trial(state_.dialogue) || state_.dialogue->numbers ||
            shows_more_than_draft(*state_.dialogue))
            return {};
        LocalReminderRequest draft = state_.dialogue->draft;
        return apply_edit_command(draft, text_) ? std::optional(show_again(std::move(draft))) : std::nullopt;
    }

    // A new reminder, and what is written about one, is read by the service: it understands more than the program.
    std::optional<Json> leave_to_service() {
        const Json& request = turn_.request;
        // Decisions and clicked choices are about the open dialogue and need no reading.
        if (text_.empty() || confirms_ || cancels_ || !request["choiceId"].is_null()) return {};
        const auto creates = [&] {
            const auto made = parse_local_request(text_);
            return made && made->action == "create";
        };
        // Only a request for a new reminder ends a trial. Other words leave it open.
        if (is_template_trial(state_.dialogue)) {
            if (is_answer_ || !creates()) return {};
            forget();
            return parse_needed_reply();
        }
        // The words go back as not handled, with a mark that they concern a reminder. An open
        // dialogue isn't touched.
        if (turn_.in_game || request["voiceAuthoring"].as_bool() == true)
            return Json::object({{"handled", false}, {"reminderClarification", true}});
        const bool is_creating = state_.dialogue && state_.dialogue->draft.action == "create";
        // While a reminder is being created, even an answer goes to the service if it is written
        // out and not clicked.
        const bool is_for_service = is_creating || (!is_answer_ && creates());
        return is_for_service ? std::optional(parse_needed_reply()) : std::nullopt;
    }

    std::optional<Json> begin_here() {
        if (auto draft = parse_local_request(text_)) {
            const bool is_new = draft->action == "create";
            forget();
            // Only ever adds the limit to this match. new_dialogue() removes it again when no
            // match runs.
            draft->session_only |= turn_.in_game && is_new;
            PendingDialogue dialogue = new_dialogue(turn_, *std::move(draft), text_);
            dialogue.is_for_match = turn_.in_game && is_new;
            return build_reminder_preview(state_, std::move(dialogue), turn_.now_ms);
        }
        // A command was heard but no request could be made of it, so the player is asked to
        // describe the change.
        if (!begins_with_command(text_)) return {};
        forget();
        return told("clarify", "describe_change");
    }

    Json apply_to_dialogue() {
        // Other words beside a trial are about something else.
        if (!belongs_to(state_.dialogue, turn_) || is_template_trial(state_.dialogue)) return not_handled();
        const PendingDialogue& dialogue = *state_.dialogue;
        if (is_answer_ && dialogue.numbers) return fill_numbers();

        std::string_view answer = text_;
        if (is_answer_ && (text_.empty() || !turn_.request["choiceId"].is_null())) {
            const std::string_view id = text_of(turn_.request["choiceId"]);
            // An id that is no number becomes the size, which the next line refuses. Comparing the
            // text as well refuses other spellings: of three choices "1" is the second, while "3"
            // and "01" show the question again.
            const std::size_t place = parse_u64(id).value_or(dialogue.choices.size());
            if (place >= dialogue.choices.size() || std::to_string(place) != id) return dialogue.payload;
            // From here on a choice is treated as if its reply had been typed.
            answer = dialogue.choices[place].reply;
        } else if (const ClarifyChoice* choice = said_choice(dialogue, text_)) {
            answer = choice->reply;
        }
        LocalReminderRequest draft = dialogue.draft;
        const bool asks = is_question() || is_question_text(answer);
        // Edit commands come first, so that one isn't taken for the missing value. A question may
        // be a command but never fills the gap. Both work on a copy, and the dialogue changes only
        // through show_again().
        if (apply_edit_command(draft, answer) ||
            (!asks && dialogue.question && apply_missing_answer(draft, *dialogue.question, answer)))
            return show_again(std::move(draft));
        if (is_answer_) return dialogue.payload;
        return Json::object(
            {{"handled", false},
             {"reminderClarification", dialogue.draft.action == "create" && dialogue.question && !is_question()}});
    }

    Json show_again(LocalReminderRequest draft) {
        PendingDialogue dialogue = *state_.dialogue;
        dialogue.draft = std::move(draft);
        dialogue.created_at_ms = turn_.now_ms;
        // Gives at least another minute and never shortens: at 20'000 a deadline of 70'000 becomes
        // 80'000, but one of 90'000 stays.
        dialogue.expires_at_ms = std::max(dialogue.expires_at_ms, turn_.now_ms + preview_ms);
        return build_reminder_preview(state_, std::move(dialogue), turn_.now_ms);
    }

    Json fill_numbers() {
        const PendingDialogue& dialogue = *state_.dialogue;
        auto filled = fill_numeric_slots(dialogue.draft, *dialogue.numbers, turn_.request["values"]);
        // A copy, because show_again() replaces or drops the dialogue that holds the payload.
        const Json asked = dialogue.payload;
        if (!filled) {
            Json reply = asked;
            // Only this reply has the message. The stored payload stays as it was, and the numbers
            // can be entered again.
            reply.set("message", authoring_text("number_out_of_range"));
            return reply;
        }
        Json reply = show_again(*std::move(filled));
        // The filled draft may lead to another question, or to "unchanged", where no dialogue is
        // left to write to below.
        if (text_of(std::as_const(reply)["kind"]) != "preview") return reply;
        // build_reminder_preview() doesn't set these, so they are carried over from the form. The
        // payload is then stored again, so that a repeated answer has them too.
        for (const char* key : {"sourceText", "provenance", "defaultFields"})
            reply.member("preview").set(key, asked[key]);
        state_.dialogue->payload = reply;
        return reply;
    }

    // Members are initialised in this order: confirms_ and cancels_ read text_, and saves() needs
    // state_ and turn_ as well, so these must stay above them.
    AuthoringState& state_;
    const AuthoringTurn& turn_;
    const std::string_view text_;
    const bool is_confirmation_, is_answer_, confirms_, cancels_;
};

}

TurnResult continue_reminder_dialogue(AuthoringState& state, const AuthoringTurn& turn) {
    return DialogueStep(state, turn).result();
}

}
