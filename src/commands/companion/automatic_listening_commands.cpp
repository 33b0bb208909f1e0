#include "base/core/json_fields.hpp"
#include "coach/speech/coach_voice.hpp"
#include "commands/companion/companion_voice.hpp"
#include "services/lcu/build_plan.hpp"
#include "services/voice/transcription.hpp"
#include "services/voice/voice_latency.hpp"

namespace tarnivel::commands {

namespace {

using Fields = std::initializer_list<Json::Field>;

bool is_read_elsewhere(const CommandCall& call) { return call.text("asrMode") == "cloud"; }

Result<Json> start_companion_listening(const CommandCall& call, const CompanionRecord& record) {
    const std::string language = TRY(voice::speech_language(call["language"]));
    voice::VoiceInput& input = voice_input(call);
    const auto held = TRY(input.game.acquire_for_companion(call.window.label(), voice::MicrophoneUse::listening));
    const auto devices = voice::read_voice_input_devices(input.source);
    record.change("realtime_voice_device_preflight", [&](AudioIngress& audio, auto why) {
        audio.observe_microphones(!devices.devices.empty(), devices.error, why);
    });
    TRY(devices.check_available());
    if (!is_read_elsewhere(call)) TRY(input.speech.check_local_speech(language));
    input.turns.cancel_voice_capture();
    record.change("realtime_voice_started", [](AudioIngress& audio, auto why) { audio.cancel_voice_capture(why); });
    auto status = input.listening.start_voice_activity_session(call.text("generation"), call.text("deviceKey"));
    if (!status) {
        const std::string error = status.error().text();
        note_failed_start(record, error, "realtime_voice_device_missing", "realtime_voice_initialization_failed");
        return fail(error);
    }
    record.change("realtime_voice_initialized",
                  [](AudioIngress& audio, auto why) { audio.mark_microphone_ready(why); });
    // He may have asked for quiet while the microphone opened.
    record.change("realtime_voice_started", [](AudioIngress& audio, auto why) {
        if (audio.is_quiet()) return;
        audio.set_voice_mode(AudioIngress::Mode::real_time, why);
        audio.set_listening(true, why);
    });
    if (!record.read().listening) {
        input.listening.stop_voice_activity();
        return fail(voice::voice_text("quiet_hears_nothing"));
    }
    return Json::object({{"success", true}, {"status", *std::move(status)}, {"snapshot", record.snapshot()}});
}

Result<Json> start_game_listening(const CommandCall& call) {
    std::optional<std::string> language = TRY(voice::speech_language(call["language"]));
    if (is_read_elsewhere(call)) language.reset();
    return voice_input(call).game.begin_game_auto_listen(call.text("generation"), call.text("deviceKey"), language);
}

Json stop_companion_listening(const CommandCall& call, const CompanionRecord& record) {
    voice::VoiceInput& input = voice_input(call);
    const auto held = input.game.lock();
    if (!held->session_id.empty()) return Json::object({{"success", false}});
    Json status = input.listening.stop_voice_activity(call.text("generation"));
    const std::string_view next = trim(call.text("nextVoiceMode")), reason = trim(call.text("reason"));
    record.change(reason.empty() ? "realtime_voice_stopped" : reason, [&](AudioIngress& audio, auto why) {
        // Listening may have ended because he wants quiet, and that stays.
        if (!next.empty() || !audio.is_quiet())
            audio.set_voice_mode(companion::parse_voice_mode(next.empty() ? "push_to_talk" : next), why);
        audio.set_listening(false, why);
    });
    return Json::object({{"success", true}, {"status", std::move(status)}, {"snapshot", record.snapshot()}});
}

// Why the companion doesn't take what was said; empty when it does.
std::string_view reason_to_drop(const CompanionRecord& record) {
    const AudioIngress audio = record.read();
    if (audio.mode != AudioIngress::Mode::real_time) return "mode_changed";
    if (audio.muted || !audio.listening) return "not_listening";
    if (audio.queue_suspended) return "queue_suspended";
    if (record.is_held_back()) return "runtime_blocked";
    return record.is_replying() ? "reply_playback_active" : "";
}

// The record that a page gets of one segment, or of none
Json transcript(std::string_view session, std::string_view reason, bool available, bool success, Fields more) {
    Json record = Json::object({{"schemaVersion", "tarnivel_companion_voice_activity_transcript_v1"},
                                {"generation", session},
                                {"reason", reason},
                                {"available", available},
                                {"success", success}});
    for (const Json::Field& field : more) record.set(field.key, std::move(field.value));
    return record;
}

Json cloud_transcript(const voice::SpeechSegment& segment) {
    return transcript(segment.session_id, "cloud_segment", true, true,
                      {{"segmentId", segment.segment_id},
                       {"durationMs", segment.speech.duration_ms},
                       {"vadEndpointAtMs", segment.ended_at_ms},
                       {"audioBase64", segment.speech.audio_base64}});
}

Result<Json> next_companion_transcript(const CommandCall& call, const CompanionRecord& record,
                                       const std::string& language) {
    voice::VoiceInput& input = voice_input(call);
    TRY(input.game.acquire_for_companion(call.window.label(), voice::MicrophoneUse::listening));
    const std::string_view session = call.text("generation");
    const bool interrupted =
        input.listening.take_voice_activity_speech_start(session) && record.is_replying() &&
        record.interrupt_reply(call.application, {.turn = session, .reason = "realtime_voice_barge_in"});
    auto next = TRY(input.listening.take_voice_activity_segment(session));
    if (!next && !record.read().listening)
        return fail(voice::voice_text("session_over"));  // it was held back meanwhile
    if (!next)
        return transcript(voice::voice_id(session), interrupted ? "barge_in_interrupted" : "no_segment", false, true,
                          {{"bargeInInterrupted", interrupted}});

    const TimePoint claimed_at = record.clock().now();
    const std::uint64_t duration_ms = next->speech.duration_ms;
    const auto finish = [&](Json result, std::optional<TimePoint> reading_since = {}) {
        // The wait before the claim is over; what goes on is the reading.
        Json latency = voice::build_voice_latency(claimed_at, next->ready_at, {});
        if (reading_since)
            latency.set("asrMs", voice::build_voice_latency(record.clock().now(), {}, reading_since)["asrMs"]);
        result.set("segmentId", next->segment_id);
        result.set("durationMs", duration_ms);
        result.set("bargeInInterrupted", interrupted);
        result.set("latency", std::move(latency));
        return result;
    };
    if (const std::string_view why = reason_to_drop(record); !why.empty()) {
        if (why != "reply_playback_active") input.listening.stop_voice_activity(session);
        return finish(transcript(next->session_id, why, true, false, {{"dropped", true}}));
    }
    if (is_read_elsewhere(call)) return finish(cloud_transcript(*next));

    const auto text =
        input.speech.transcribe_local_speech(call.scope, {.speech = std::move(next->speech), .language = language});
    if (!text)
        return finish(transcript(next->session_id, "transcription_failed", true, false,
                                 {{"dropped", true}, {"error", text.error().text()}}),
                      claimed_at);
    record.change("realtime_voice_transcribed",
                  [&](AudioIngress& audio, auto why) { audio.record_realtime_segment(duration_ms, why); });
    return finish(transcript(next->session_id, "transcribed", true, true,
                             {{"dropped", false},
                              {"segmentSchemaVersion", "tarnivel_companion_voice_activity_segment_v1"},
                              {"sampleRate", microphone_sample_rate},
                              {"vadEndpointAtMs", next->ended_at_ms},
                              {"text", (*text)["text"]},
                              {"provider", (*text)["provider"]}}),
                  claimed_at);
}

bool is_coach_speaking(std::uint64_t now_ms) {
    const auto coach = coach::coach_voice_state().lock();
    return coach->current_playback && now_ms < coach->current_playback->playing_until_ms;
}

Result<Json> next_game_transcript(const CommandCall& call, const CompanionRecord& record, const std::string& language) {
    voice::VoiceInput& input = voice_input(call);
    const std::string session = voice::voice_id(call.text("generation"));
    TRY(input.game.acquire_game_voice_input());
    TRY(input.game.check_session(session));
    const bool interrupts = input.listening.take_voice_activity_speech_start(session);
    if (interrupts) {
        input.ports.pause_coach(session);
        input.ports.resume_coach(session);
    }
    auto next = TRY(input.listening.take_voice_activity_segment(session));
    if (!interrupts && is_coach_speaking(record.clock().unix_ms_u64()))
        return transcript(session, "reply_playback_active", false, true, {});
    if (!next) return transcript(session, "no_segment", false, true, {});
    if (is_read_elsewhere(call)) return cloud_transcript(*next);

    const std::uint64_t duration_ms = next->speech.duration_ms;
    input.ports.pause_coach(session);
    const auto text = input.speech.transcribe_local_speech(
        call.scope,
        {.speech = std::move(next->speech), .words_to_expect = input.ports.words_to_expect(), .language = language});
    input.ports.resume_coach(session);
    TRY(input.game.check_session(session));
    if (!text) return transcript(session, "transcription_failed", true, false, {{"error", text.error().text()}});
    return transcript(session, "transcribed", true, true, {{"text", (*text)["text"]}, {"durationMs", duration_ms}});
}

}

void add_automatic_listening_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    const CompanionRecord record(context.bridge);
    registry.add(
        "companion_voice_activity_start", [record, &settings = context.settings](CommandCall& call) -> Result<Json> {
            if (is_overlay(call)) return start_game_listening(call);
            auto started = start_companion_listening(call, record);
            if (started) return started;
            return fail(voice_start_error_message(started.error().text(), lcu::is_english_client_locale(settings)));
        });
    registry.add("companion_voice_activity_stop", [record](CommandCall& call) -> Result<Json> {
        if (!is_overlay(call)) return stop_companion_listening(call, record);
        const std::string_view reason = trim(call.text("reason"));
        return voice_input(call).game.end_game_auto_listen(call.text("generation"),
                                                           reason.empty() ? "realtime_voice_stopped" : reason);
    });
    registry.add("companion_voice_activity_transcribe_next", [record](CommandCall& call) -> Result<Json> {
        const std::string language = TRY(voice::speech_language(call["language"]));
        return is_overlay(call) ? next_game_transcript(call, record, language)
                                : next_companion_transcript(call, record, language);
    });
}

}
