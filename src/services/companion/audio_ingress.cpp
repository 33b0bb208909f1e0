#include "services/companion/audio_ingress.hpp"
#include <array>
#include "base/core/text.hpp"
#include "services/voice/voice_input_devices.hpp"

namespace tarnivel::companion {

namespace {

constexpr std::array<std::string_view, 3> mode_names{"muted", "push_to_talk", "real_time"};
constexpr std::array<std::string_view, 5> phase_names{"idle", "recording", "transcribing", "submitting", "failed"};
constexpr std::array<std::string_view, 5> preflight_names{"unknown", "device_available", "ready", "no_input_device",
                                                          "capture_initialization_failed"};

std::string_view name_of(auto value, const auto& names) { return names.at(static_cast<std::size_t>(value)); }

}

void AudioIngress::note(Change change, std::string_view default_reason) {
    last_transition_reason = clip_text_or_default(change.reason, default_reason);
    updated_at_ms = change.now_ms;
}

void AudioIngress::start_voice_capture(std::string_view turn_id, Change change) {
    mode = Mode::push_to_talk;
    enabled = listening = ptt_pressed = true;
    muted = false;
    capture_phase = Phase::recording;
    voice_turn_id = voice::voice_id(turn_id);
    recording_started_at_ms = change.now_ms;
    last_segment_ms.reset();
    last_capture_error.clear();
    note(change, "voice_capture_started");
}

void AudioIngress::cancel_voice_capture(Change change) {
    capture_phase = Phase::idle;
    ptt_pressed = listening = false;
    recording_started_at_ms.reset();
    note(change, "voice_capture_cancelled");
}

void AudioIngress::set_capture_phase(std::string_view turn_id, Phase phase, std::string_view error, Change change,
                                     std::optional<std::uint64_t> segment_ms) {
    if (voice::voice_id(turn_id) != voice_turn_id) return;
    capture_phase = phase;
    ptt_pressed = listening = phase == Phase::recording;
    if (!listening) recording_started_at_ms.reset();
    if (segment_ms) last_segment_ms = segment_ms;
    last_capture_error = clip_text_or_default(error);
    note(change, "voice_capture_phase_changed");
}

void AudioIngress::set_voice_mode(Mode next, Change change) {
    mute_control_observed = true;
    mode = next;
    muted = next == Mode::muted;
    enabled = !muted;
    if (muted) cancel_voice_capture(change);
    if (mode == Mode::push_to_talk) listening = ptt_pressed;  // who listened without the key closes the microphone
    note(change, "voice_mode_changed");
}

// Who unmutes it can speak to it, but isn't listened to before he says so.
void AudioIngress::set_mute_state(bool mutes, Change change) {
    set_voice_mode(mutes ? Mode::muted : mode == Mode::muted ? Mode::push_to_talk : mode, change);
    note(change, "mute_state_changed");
}

void AudioIngress::set_listening(bool requested, Change change) {
    listening = requested && enabled && !muted && !queue_suspended && !first_say_blocked;
    note(change, "listening_changed");
}

void AudioIngress::set_queue_gate(bool suspended, Change change) {
    queue_suspended = suspended;
    listening &= !suspended;
    note(change, "queue_gate_changed");
}

void AudioIngress::set_first_say_blocked(bool blocked, Change change) {
    first_say_blocked = blocked;
    listening &= !blocked;
    note(change, "first_say_blocked_changed");
}

void AudioIngress::set_first_say_pending(bool pending, Change change) {
    first_say_pending = pending;
    note(change, "first_say_pending_changed");
}

void AudioIngress::set_reply_interrupted(bool interrupted, Change change) {
    interrupted_reply = interrupted;
    note(change, "reply_interrupt_changed");
}

void AudioIngress::record_realtime_segment(std::uint64_t segment_ms, Change change) {
    if (mode != Mode::real_time || !enabled || muted) return;
    last_segment_ms = segment_ms;
    last_capture_error.clear();
    note(change, "realtime_voice_segment");
}

void AudioIngress::set_preflight(Preflight status, std::string_view text, Change change) {
    preflight = status;
    preflight_reason = clip_text_or_default(text);
    preflight_checked_at_ms = change.now_ms;
    note(change, "audio_preflight_updated");
}

void AudioIngress::mark_microphone_ready(Change change) {
    set_preflight(Preflight::ready, voice::voice_text("microphone_ready"), change);
}

void AudioIngress::mark_capture_failed(std::string_view error, Change change) {
    set_preflight(Preflight::capture_initialization_failed,
                  clip_text_or_default(error, voice::voice_text("not_recording")), change);
}

void AudioIngress::observe_microphones(bool any, std::string_view error, Change change) {
    if (!any)
        return set_preflight(Preflight::no_input_device,
                             clip_text_or_default(error, voice::voice_text("no_microphone")), change);
    if (preflight == Preflight::unknown || preflight == Preflight::no_input_device)
        return set_preflight(Preflight::device_available, voice::voice_text("microphone_found"), change);
    preflight_checked_at_ms = change.now_ms;
    note(change, "voice_input_devices_observed");
}

void AudioIngress::forget_user(std::uint64_t now_ms) {
    set_voice_mode(Mode::muted, {"user_changed", now_ms});
    mute_control_observed = false;  // by the new one
    first_say_pending = first_say_blocked = queue_suspended = interrupted_reply = false;
    last_segment_ms.reset();
    last_capture_error.clear();
}

bool AudioIngress::is_capturing() const { return capture_phase != Phase::idle && capture_phase != Phase::failed; }

bool AudioIngress::awaits_transcription(std::string_view turn_id) const {
    return !voice_turn_id.empty() && voice::voice_id(turn_id) == voice_turn_id &&
           (capture_phase == Phase::transcribing || capture_phase == Phase::submitting);
}

int AudioIngress::compatibility_code() const {
    switch (preflight) {
        case Preflight::unknown:
        case Preflight::device_available:
            return 0;
        case Preflight::ready:
            return 1;
        case Preflight::capture_initialization_failed:
            return 2;
        case Preflight::no_input_device:
            return 3;
    }
    return 0;
}

std::string_view AudioIngress::preflight_name() const { return name_of(preflight, preflight_names); }
std::string_view AudioIngress::mode_name() const { return name_of(mode, mode_names); }

Json AudioIngress::to_json() const {
    return Json::object({{"schemaVersion", "tarnivel_companion_audio_ingress_v1"},
                         {"enabled", enabled},
                         {"mode", mode_name()},
                         {"muteState", mute_state()},
                         {"muted", muted},
                         {"muteControlObserved", mute_control_observed},
                         {"firstSayPending", first_say_pending},
                         {"firstSayBlocked", first_say_blocked},
                         {"queueSuspended", queue_suspended},
                         {"listening", listening},
                         {"interruptedReply", interrupted_reply},
                         {"capturePhase", name_of(capture_phase, phase_names)},
                         {"voiceTurnId", voice_turn_id},
                         {"pttPressed", ptt_pressed},
                         {"recordingStartedAtMs", recording_started_at_ms},
                         {"lastSegmentMs", last_segment_ms},
                         {"lastCaptureError", last_capture_error},
                         {"preflightStatus", preflight_name()},
                         {"preflightCompatibilityCode", compatibility_code()},
                         {"preflightReason", preflight_reason},
                         {"preflightCheckedAtMs", preflight_checked_at_ms},
                         {"lastTransitionReason", last_transition_reason},
                         {"updatedAtMs", updated_at_ms}});
}

AudioIngress::Mode parse_voice_mode(std::string_view text) {
    const std::string mode = ascii_lower(trim(text));
    if (one_of(mode, {"ptt", "push_to_talk", "push-to-talk"})) return AudioIngress::Mode::push_to_talk;
    if (one_of(mode, {"live", "realtime", "real_time", "real-time"})) return AudioIngress::Mode::real_time;
    return AudioIngress::Mode::muted;
}

}
