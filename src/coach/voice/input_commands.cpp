/*
 * Takes each request that a window sends to the coach and decides who answers it. A typed or
 * spoken line is tried as a command to the lesson, then as a reminder, then as a report about
 * Flash; the other operations are steps of a reminder or news of what became of an earlier
 * command. Handled results are mostly stored in the shared InputCommandState and sent to the
 * windows as one record. The state is locked for short moments only, and the windows are told
 * after the lock is released.
 */
#include "coach/voice/input_commands.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/json_size.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/numbers.hpp"
#include "coach/reminders/authoring/reminder_voice.hpp"
#include "coach/speech/reminder_surface_guard.hpp"
#include "coach/voice/flash/flash_operations.hpp"
#include "coach/voice/input_command_state.hpp"
#include "coach/voice/narration_commands.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/build_plan.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

constexpr const char* not_here = "voice_surface_unavailable";
constexpr auto reader_time = 3s;  // for the lesson to do as it is told

bool is_handled(const Json& result) { return result["handled"].as_bool() == true; }

Json done(bool ok) { return Json::object({{"ok", ok}}); }

void emit_command_result(const VoiceWindows& windows, const Json& record) {
    for (const char* window : {"main", "overlay-main", "companion-pet", "companion-input"})
        windows.tell(window, "companion-command-result", record);
}

// The record is made under the same lock that stores the result, so no other command can slip in
// between. The windows are told afterwards, without holding up others who need the state.
void publish_result(const VoiceWindows& windows, std::string_view owner, const Json& result, std::uint64_t now_ms) {
    Json record;
    {
        const auto state = input_command_state().lock();
        state->store_command_result(owner, result, now_ms);
        record = state->command_state_record(now_ms);
    }
    emit_command_result(windows, record);
}

// Only the main window may send the large requests, and only for these two operations; the same
// operation from another window has to fit into 8192.
std::size_t longest_request(const VoiceCall& call) {
    constexpr std::size_t most = 8192, preview = 270'000, confirmed = 2'097'152;
    if (call.is_from_main() && text_of(call.payload["op"]) == "reminders_confirm") return confirmed;
    return call.is_from_main() && text_of(call.payload["op"]) == "reminders_parse_preview" ? preview : most;
}

bool is_multi_reminder_preview(const Json& request) {
    return text_of(request["op"]) == "reminders_parse_preview" &&
           one_of(request["spec"]["schemaVersion"], {"coach_reminder_parse_v3", "coach_reminder_parse_v4"});
}

// Made for a single call: it holds a reference to the call and views into its payload, so it must
// not outlive either. The owner joins the account's scope and the game, which is why results of
// one match are not shown in the next.
class InputCommand {
public:
    explicit InputCommand(const VoiceCall& call)
        : call_(call),
          op_(text_of(call.payload["op"])),
          text_(text_of(call.payload["text"])),
          // The player in this match
          owner_(fmt::format("{}:{}", settings::auth_token_scope_hash(call.context.settings),
                             bridge::current_game_id_text(call.context.bridge))),
          in_english_(lcu::is_english_client_locale(call.context.settings)),
          match_runs_(is_loading_or_playing(bridge::current_gameflow_phase(call.context.bridge))) {}

    Result<Json> answer() {
        // These three only report or read state, so they are answered before the checks of size
        // and are never recorded as lines.
        if (op_ == "input_delivery_result") return take_delivery_result();
        if (op_ == "command_state") return input_command_state().lock()->command_state_for(owner_, call_.now_ms());
        if (op_ == "mainline_reader_result") return take_reader_result();

        if (json_text_size(call_.payload) > longest_request(call_)) return fail("invalid_reminder_command");
        if (is_multi_reminder_preview(call_.payload) && !settings::reminder_multi_enabled(call_.context.settings))
            return fail("multi_reminder_paused");
        if (!is_line()) return take_reminder_step();
        // Recorded before anybody has looked at the line, because its number is needed if nobody
        // here takes it. When a result is published instead, store_command_result drops the entry,
        // unless the line is still being read.
        const std::uint64_t request_id =
            input_command_state().lock()->record_input_command(owner_, text_, call_.now_ms());
        if (const auto action = parse_mainline_command(text_)) return steer_lesson(*action);
        return take_line(request_id);
    }

private:
    bool is_line() const { return op_ == "input_command"; }
    // What was typed into the main window was written with care.
    bool is_spoken() const { return !call_.is_from_main() && text_of(call_.payload["source"]) == "voice"; }
    // The main window is never restricted, even while a match runs.
    bool is_restricted() const { return !call_.is_from_main() && match_runs_; }

    Result<Json> take_delivery_result() const {
        constexpr std::size_t longest_text = 1200;
        const auto success = call_.payload["success"].as_bool();
        // The main window does not deliver lines, and a report must say plainly whether it went
        // well: a missing success is refused, not taken as false.
        if (call_.is_from_main() || !success) return fail(not_here);
        const std::string_view heard = trim(text_);
        if (heard.empty() || count_characters(heard) > longest_text) return fail("invalid_voice_delivery");
        // A missing number becomes 0, which fits no line, since the count starts at 1.
        const std::uint64_t id = call_.payload["inputRequestId"].as_u64().value_or(0), now = call_.now_ms();
        // A late, repeated or foreign report is answered with ok false and changes nothing. A good
        // one is used up here; only a failed delivery is also shown to the player.
        if (!input_command_state().lock()->accept_input_delivery(owner_, id, heard, now)) return done(false);
        if (!*success)
            publish_result(call_.windows, owner_,
                           input_delivery_result(heard, text_of(call_.payload["failureKind"]), now, in_english_), now);
        return done(true);
    }

    Result<Json> take_reader_result() const {
        const auto success = call_.payload["success"].as_bool();
        if (!call_.is_from_overlay() || !success) return fail(not_here);
        const std::uint64_t id = call_.payload["requestId"].as_u64().value_or(0);
        {
            // The lock has to end with this block, because complete_mainline_reader_command takes
            // it again. That function also repeats the check, as the timer or a new command may
            // come in between.
            const auto state = input_command_state().lock();
            const auto taken = std::chrono::milliseconds(ms_since(state->last_result_at_ms(), call_.now_ms()));
            // For a command given at 10,000 an answer counts up to 12,999; from 13,000 on it is
            // refused, and the timer's verdict stands.
            if (!state->dispatched_command(owner_, id) || taken >= reader_time) return done(false);
        }
        complete_mainline_reader_command(call_.context, call_.windows, owner_, id, *success);
        return done(true);
    }

    Json steer_lesson(std::string_view action) const {
        const std::uint64_t now = call_.now_ms();
        Json result, record;
        std::uint64_t id = 0;
        {
            // The number is read and the result stored under one lock. It is sequence_ + 1, and
            // storing raises sequence_ to just that, so two commands can't get the same number.
            const auto state = input_command_state().lock();
            id = state->next_request_id();
            result = Json::object({{"handled", true},
                                   {"success", true},
                                   {"category", "narration"},
                                   {"kind", "dispatched"},
                                   {"action", action},
                                   {"requestId", id},
                                   {"message", native_text(locale_for(in_english_), "lesson.asked")}});
            state->store_command_result(owner_, result, now);
            record = state->command_state_record(now);
        }
        emit_command_result(call_.windows, record);
        const std::string game = bridge::current_game_id_text(call_.context.bridge);
        call_.windows.tell(
            "overlay-main", "mainline-reader-command",
            Json::object(
                {{"action", action}, {"requestId", id}, {"gameId", game.empty() ? "0" : game}, {"atMs", now}}));
        // If the lesson stays silent, this marks the command as failed after three seconds. An
        // answer in time has already changed the kind from "dispatched", so the late call finds
        // nothing to do. The captures are copies, because the task lives longer than this object
        // and its call.
        call_.context.tasks.start("lesson's answer",
                                  [context = call_.context, windows = call_.windows, owner = owner_, id](Scope& scope) {
                                      if (scope.sleep(reader_time))
                                          complete_mainline_reader_command(context, windows, owner, id, false);
                                  });
        return result;
    }

    // Carries neither category nor success: take_line passes it through about_reminders, which
    // adds both, while edited_elsewhere sets them itself.
    Json light_refusal() const {
        return Json::object({{"handled", true},
                             {"kind", "unsupported"},
                             {"message", native_text(locale_for(in_english_), "command.lights_elsewhere")}});
    }

    // Changing a rule or choosing its deck is left to the main window. The refusal goes back to
    // the asking window alone, since both callers return it without finish.
    std::optional<Json> edited_elsewhere() const {
        if (call_.is_from_main() ||
            !(call_.payload.contains("editedRule") || call_.payload.contains("destinationDeckId")))
            return {};
        Json refusal = light_refusal();
        refusal.set("category", "reminder");
        refusal.set("success", false);
        return refusal;
    }

    Result<Json> ask_reminders() const {
        // Works on a copy of the payload. The three marks are set from what is known about the
        // window and the match, and replace whatever values the request brought along.
        Json request = call_.payload;
        request.set("voiceAuthoring", is_spoken());
        request.set("_restrictedInGame", is_restricted());
        request.set("_clientDraft", call_.is_from_main());
        if (is_line()) request.set("op", "reminders_command");
        return handle_reminder_voice_op(call_.context, request);
    }

    // What the service has read was said before this step.
    std::string words_read() const {
        // A preview brings only a ticket, so the words to show beside its answer are fetched from
        // the question kept under that ticket. Other steps show none.
        if (op_ != "reminders_parse_preview") return {};
        const auto question = reminder_parse_question(call_.context, text_of(call_.payload["ticket"]));
        return question ? std::string(text_of((*question)["text"])) : std::string();
    }

    Result<Json> take_reminder_step() const {
        if (auto refusal = edited_elsewhere()) return *std::move(refusal);
        const std::string words = words_read();
        Json result = TRY(ask_reminders());
        if (op_ == "reminders_parse_begin" && text_of(result["kind"]) == "parse_ticket")
            result.set("multiResultEnabled",
                       call_.is_from_main() && settings::reminder_multi_enabled(call_.context.settings));
        // Closing is returned as it is, without being stored or shown, so it leaves the last
        // result and its question untouched.
        return op_ == "reminders_parse_close" ? result : finish(about_reminders(std::move(result)), words);
    }

    Result<Json> take_line(std::uint64_t request_id) const {
        if (auto refusal = edited_elsewhere()) return *std::move(refusal);
        // In a running match, a line about lights from outside the main window is refused here and
        // never reaches the reminders. An error from the reminders ends the whole call, so Flash
        // isn't tried after it.
        Json result =
            about_reminders(is_restricted() && text_asks_for_light(text_) ? light_refusal() : TRY(ask_reminders()));
        if (!is_handled(result)) {
            // Remembered first, because the Flash report replaces the result and the mark would be
            // lost with it.
            const bool is_asked_back = result["reminderClarification"].as_bool() == true;
            result = report_flash(is_spoken() ? FlashReporter::Heard::as_spoken : FlashReporter::Heard::as_written);
            if (is_asked_back && !is_handled(result)) result.set("reminderClarification", true);
        } else if (may_tell_of_flash(result)) {
            // The reminder service wants to read this line further, but it may be a plain report
            // about Flash. If it is, that answer replaces the whole reminder result; otherwise the
            // reading goes on.
            Json report = report_flash(FlashReporter::Heard::beside_reminder);
            if (is_handled(report)) result = std::move(report);
        }
        // With this number the window can later tell whether its delivery went well. A line still
        // to be read gets it too, since storing "parse_needed" keeps the recorded line waiting.
        if (!is_handled(result) || text_of(result["kind"]) == "parse_needed") result.set("inputRequestId", request_id);
        return finish(std::move(result), text_);
    }

    // While a reminder waits to be saved, any words may change it. Those that answer a question are the reminder's.
    bool may_tell_of_flash(const Json& result) const {
        return text_of(result["kind"]) == "parse_needed" && !input_command_state().lock()->asks_question(owner_);
    }

    // An unhandled result stays without a category, so that Flash can still claim the line. A
    // handled one counts as a success unless its kind is among those listed.
    static Json about_reminders(Json result) {
        if (!is_handled(result)) return result;
        result.set("category", "reminder");
        result.set("success", !one_of(result["kind"], {"empty", "expired", "conflict", "unsupported", "not_reminder"}));
        return result;
    }

    Json report_flash(FlashReporter::Heard heard) const {
        Json result = change_flash_timers(call_.context, call_.windows, [&](const FlashReporter& reporter) {
            return reporter.report_flash_from_text(text_, heard);
        });
        if (is_handled(result)) {
            result.set("category", "flash");
            // A report can be understood and still not be recorded; it is then handled without
            // success.
            result.set("success", result["recorded"]);
        }
        return result;
    }

    // Each window shows it below the words that it answers, also where others were written last.
    Json finish(Json result, std::string_view words) const {
        // What nobody took goes back to the asking window only. It is not stored, so the last
        // result stays in place, and the recorded line can still be delivered elsewhere.
        if (!is_handled(result)) return result;
        if (!words.empty()) result.set("heardText", words);
        // When the line is handed over, the caller still gets the result, but it is neither stored
        // nor sent to the other windows.
        if (!hand_to_live_question(result)) publish_result(call_.windows, owner_, result, call_.now_ms());
        return result;
    }

    // The overlay takes it to where questions are answered, and what comes of it is told there.
    bool hand_to_live_question(const Json& result) const {
        return match_runs_ && call_.is_from_overlay() && is_spoken() &&
               (text_of(result["kind"]) == "parse_ticket" || result["cloudEligible"].as_bool() == true) &&
               settings::resolve_visual_config(call_.context.settings)["liveQuestionAnswersEnabled"].as_bool() == true;
    }

    const VoiceCall& call_;
    const std::string_view op_, text_;
    const std::string owner_;
    const bool in_english_, match_runs_;
};

}

Result<Json> deliver_input_command(const VoiceCall& call) { return InputCommand(call).answer(); }

// Called both for the lesson's answer and by the timer in steer_lesson, in either order. The first
// to come changes the kind, and the second then finds no dispatched command. The request keeps its
// number although storing raises sequence_: a command numbered 5 is completed as result 6, and the
// next one gets 7.
void complete_mainline_reader_command(const bridge::ServiceContext& context, const VoiceWindows& windows,
                                      std::string_view owner, std::uint64_t request_id, bool was_done) {
    const bool in_english = lcu::is_english_client_locale(context.settings);
    const std::uint64_t now = context.bridge.clock().unix_ms_u64();
    Json record;
    {
        const auto state = input_command_state().lock();
        const Json* dispatched = state->dispatched_command(owner, request_id);
        if (!dispatched) return;  // answered already, or another command has come
        // A copy is needed, since the pointer leads into the state's own last result, which
        // store_command_result is about to overwrite.
        Json result = *dispatched;
        result.set("kind", was_done ? "completed" : "failed");
        result.set("success", was_done);
        result.set("message", mainline_command_reply(text_of(result["action"]), was_done, in_english));
        state->store_command_result(owner, std::move(result), now);
        record = state->command_state_record(now);
    }
    emit_command_result(windows, record);
}

}
