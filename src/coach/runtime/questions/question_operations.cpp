/*
 * Connects pages with the question answers. A question is accepted at once and answered in a task,
 * whose result goes to the main overlay as an event with the request id. Typed text is passed to
 * that overlay rather than answered here, and comes back as a question from its page. The gate
 * tells pages beforehand whether asking makes sense. A report on an answer may start one more
 * task, which sends the service a receipt.
 */
#include "coach/runtime/questions/question_operations.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "coach/runtime/coach_runtime.hpp"
#include "coach/runtime/questions/live_question.hpp"
#include "coach/runtime/questions/question_moment.hpp"
#include "coach/runtime/voice_permission_runtime.hpp"
#include "coach/voice/voice_reports.hpp"
#include "platform/system/runtime_env.hpp"
#include "platform/web_view/application.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/setting_readers.hpp"
#include "services/voice/voice_input.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach"};

CoachRuntime* coach_of(const VoiceCall& call) { return call.context.application.managed().find<CoachRuntime>(); }

// Answers a question while its page goes on; the answer comes as an event.
Result<Json> take_question(const VoiceCall& call) {
    constexpr std::size_t longest_id = 80;
    CoachRuntime* coach = coach_of(call);
    if (!coach) return fail("runtime_unavailable");
    std::string request_id(first_characters(text_of(call.payload["requestId"]), longest_id));
    // The task goes on after this call has returned, so it takes the payload and the id as copies.
    // The id in the event is cut to 80 characters.
    call.context.tasks.start(
        "live question", [coach, request = call.payload, id = std::move(request_id)](Scope& scope) {
            auto answer = answer_live_question(coach->services, coach->live, scope, request);
            // A stopped scope sends nothing. Otherwise an error goes out in the same form as a
            // refusal, with its cause as the reason.
            if (scope.stopping()) return;
            bridge::emit_to_window(
                coach->services.application, "overlay-main", "live-question-answer",
                Json::object({{"requestId", id},
                              {"result", answer ? *std::move(answer) : not_answered(answer.error().cause())}}));
        });
    return Json::object({{"accepted", true}});
}

bool can_be_answered_over_game(const VoiceCall& call) {
    auto* voice = call.context.application.managed().find<voice::VoiceInput>();
    return voice && voice->game.is_overlay_ready() && settings::is_runtime_authenticated(call.context.settings);
}

bool answers_are_on(const VoiceCall& call) {
    return settings::resolve_visual_config(call.context.settings)["liveQuestionAnswersEnabled"].as_bool() == true;
}

// Whether questions are answered at the moment, and which forms of them
Result<Json> question_gate(const VoiceCall& call) {
    const GamePhase phase = bridge::current_gameflow_phase(call.context.bridge);
    // The overlay itself counts as ready in whatever phase. Another page needs a game that is
    // loading or playing, an overlay that is ready and an authenticated runtime.
    const bool is_ready = call.is_from_overlay() || (is_loading_or_playing(phase) && can_be_answered_over_game(call));
    Json gate = Json::object({{"enabled", is_ready && answers_are_on(call)}, {"wireVersions", Json::array({1, 2})}});
    const CoachRuntime* coach = coach_of(call);
    if (is_ready && coach && voice_allowed_for_current_game(coach->services, coach->live))
        gate.set("mayhemQuestions", true);
    return gate;
}

// A typed question goes the way of those that are spoken: by the overlay's page.
Result<Json> pass_question_text(const VoiceCall& call) {
    constexpr std::size_t longest = 1200;
    const std::string_view text = trim(text_of(call.payload["text"]));
    // The text is trimmed first, so blanks alone are refused and those at the ends don't count
    // towards the 1200 characters. An unfit text or moment gives accepted false, whereas a failed
    // delivery to the overlay is an error.
    const bool is_taken = !text.empty() && count_characters(text) <= longest && answers_are_on(call) &&
                          is_playing(bridge::current_gameflow_phase(call.context.bridge)) &&
                          can_be_answered_over_game(call);
    if (is_taken) {
        Json question = Json::object({{"text", text}, {"inputEndedAtMs", call.now_ms()}});
        if (!bridge::send_event(call.context.application, "overlay-main", "live-question-text", std::move(question)))
            return fail("voice_surface_unavailable");
    }
    return Json::object({{"accepted", is_taken}});
}

void send_receipt(const CoachServices& services, const Scope& scope, Json receipt) {
    const auto attempt =
        services.backend.ask_once(scope, {.endpoint = backend::endpoint::question_receipt,
                                          .body = std::move(receipt),
                                          .headers = {{"X-Client-Version", std::string(program_version)}},
                                          .limit = 3s,
                                          .insists = true});
    // A lost receipt is logged and not sent again from here. A failure while the scope is stopping
    // isn't worth a warning.
    if (!attempt.is_successful() && !scope.stopping())
        log::warn(target, "live question receipt delivery failed",
                  {{"status", attempt.status}, {"err", attempt.error ? attempt.error->text() : ""}});
}

// An answer was heard. The service is told once, if it wants to know.
Result<Json> take_question_report(const VoiceCall& call) {
    // Comes first: a report that is refused returns here, and the receipt isn't taken out for it.
    Json reply = TRY(take_live_question_report(call));
    CoachRuntime* coach = coach_of(call);
    // The lock ends with this statement, so the sending doesn't hold up others who need the live
    // state.
    auto receipt = coach ? coach->live.lock()->questions.answers.take_receipt(call.payload["report"]) : std::nullopt;
    if (receipt)
        call.context.tasks.start("live question receipt", [coach, receipt = *std::move(receipt)](Scope& scope) {
            send_receipt(coach->services, scope, receipt);
        });
    return reply;
}

}

void add_question_operations(VoiceControl& control) {
    using voice_windows::overlay;
    control.add("live_question", overlay, take_question);
    // Besides the overlay, the input page may ask for the gate, while typed text is taken from the
    // input page alone.
    control.add("live_question_gate", {"companion-input", "overlay-main"}, question_gate);
    control.add("live_question_text", {"companion-input"}, pass_question_text);
    control.add("live_question_report", overlay, take_question_report);
}

}
