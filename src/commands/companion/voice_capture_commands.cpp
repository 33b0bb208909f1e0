#include "commands/companion/companion_voice.hpp"
#include "services/lcu/build_plan.hpp"

namespace tarnivel::commands {

namespace {

using Phase = AudioIngress::Phase;

Result<Json> start_companion_turn(const CommandCall& call, const CompanionRecord& record) {
    voice::VoiceInput& input = voice_input(call);
    const std::string turn = voice::voice_id(call.text("turnId"));
    if (turn.empty()) return fail(voice::voice_text("turn_without_id"));
    const auto held = TRY(input.game.acquire_for_companion(call.window.label(), voice::MicrophoneUse::one_turn));
    const auto devices = voice::read_voice_input_devices(input.source);
    record.change("voice_capture_device_preflight", [&](AudioIngress& audio, auto why) {
        audio.observe_microphones(!devices.devices.empty(), devices.error, why);
    });
    TRY(devices.check_available());
    input.listening.stop_voice_activity();
    record.change("voice_capture_start", [&](AudioIngress& audio, auto why) { audio.start_voice_capture(turn, why); });
    if (const auto started = input.turns.start_voice_capture(turn, call.text("deviceKey")); !started) {
        const std::string error = started.error().text();
        record.change("voice_capture_start_failed",
                      [&](AudioIngress& audio, auto why) { audio.set_capture_phase(turn, Phase::failed, error, why); });
        note_failed_start(record, error, "voice_capture_device_missing", "voice_capture_initialization_failed");
        return fail(error);
    }
    record.change("voice_capture_initialized", [](AudioIngress& audio, auto why) { audio.mark_microphone_ready(why); });
    input.ports.pause_coach(turn);
    record.interrupt_reply(call.application, {.turn = turn, .reason = "voice_capture_started"});
    return Json::object({{"success", true}, {"turnId", turn}, {"snapshot", record.snapshot()}});
}

Result<Json> stop_companion_turn(const CommandCall& call, const CompanionRecord& record) {
    voice::VoiceInput& input = voice_input(call);
    const auto held = input.game.lock();
    if (!held->turn_id.empty()) return fail("game_voice_active");
    const std::string_view turn = call.text("turnId");
    input.ports.resume_coach(voice::voice_id(turn));
    const voice::CaptureResult result = TRY(input.turns.complete_voice_capture(turn));
    record.change("voice_capture_stopped", [&](AudioIngress& audio, auto why) {
        audio.set_capture_phase(turn, result.success() ? Phase::transcribing : Phase::failed,
                                result.success() ? "" : result.reason(), why, result.speech.duration_ms);
    });
    return result.to_json();
}

Json cancel_companion_turn(const CommandCall& call, const CompanionRecord& record) {
    voice::VoiceInput& input = voice_input(call);
    const auto held = input.game.lock();
    if (!held->turn_id.empty()) return Json::object({{"success", false}});
    const std::string turn = voice::voice_id(call.text("turnId"));
    input.ports.resume_coach(turn);
    const bool cancelled = input.turns.cancel_voice_capture(turn);
    record.change(call.text("reason"), [&](AudioIngress& audio, auto why) {
        if (turn.empty() || turn == audio.voice_turn_id) audio.cancel_voice_capture(why);
    });
    return Json::object({{"success", cancelled}, {"snapshot", record.snapshot()}});
}

Result<Json> complete_companion_turn(const CommandCall& call, const CompanionRecord& record) {
    const std::string_view turn = call.text("turnId");
    const auto success = call["success"].as_bool();
    if (call.window.label() == "main" && !success) {
        TRY(voice_input(call).game.check_outside_game());
        if (!record.read().awaits_transcription(turn)) return fail(voice::voice_text("turn_over"));
    }
    const std::string_view reason = !success   ? "voice_capture_submitting"
                                    : *success ? "voice_capture_submitted"
                                               : "voice_capture_failed";
    record.change(reason, [&](AudioIngress& audio, auto why) {
        if (!success)
            audio.set_capture_phase(turn, Phase::submitting, "", why);
        else if (!*success)
            audio.set_capture_phase(turn, Phase::failed, call.text("error"), why);
        else if (voice::voice_id(turn) == audio.voice_turn_id)
            audio.cancel_voice_capture(why);
    });
    return Json::object({{"success", success == true},
                         {"phase", success ? "complete" : "submitting"},
                         {"snapshot", record.snapshot()}});
}

voice::GameVoice::Outcome outcome_of(const CommandCall& call) {
    using enum voice::GameVoice::Outcome;
    const auto succeeded = call["success"].as_bool();
    if (!succeeded) return submitting;
    return *succeeded ? success : failure;
}

}

void add_voice_capture_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    const CompanionRecord record(context.bridge);
    registry.add(
        "companion_voice_capture_start", [record, &settings = context.settings](CommandCall& call) -> Result<Json> {
            if (is_overlay(call))
                return voice_input(call).game.begin_game_voice_turn(call.text("turnId"), call.text("deviceKey"));
            auto started = start_companion_turn(call, record);
            if (started) return started;
            return fail(voice_start_error_message(started.error().text(), lcu::is_english_client_locale(settings)));
        });
    registry.add("companion_voice_capture_stop", [record](CommandCall& call) {
        return is_overlay(call) ? voice_input(call).game.end_game_voice_turn(call.text("turnId"))
                                : stop_companion_turn(call, record);
    });
    registry.add("companion_voice_capture_cancel", [record](CommandCall& call) -> Result<Json> {
        return is_overlay(call) ? voice_input(call).game.cancel_game_voice_capture(call.text("turnId"))
                                : cancel_companion_turn(call, record);
    });
    registry.add("companion_voice_capture_complete", [record](CommandCall& call) {
        return is_overlay(call) ? voice_input(call).game.finish_game_voice_turn(call.text("turnId"), outcome_of(call))
                                : complete_companion_turn(call, record);
    });
}

}
