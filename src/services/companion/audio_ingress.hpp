#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "services/companion/record_change.hpp"

namespace tarnivel::companion {

// How the companion listens to the user: a part of its record. Every change leaves its reason here, and those
// without one leave that of their kind. Texts are cut to what a page shows.
struct AudioIngress {
    enum class Mode : std::uint8_t { muted, push_to_talk, real_time };
    enum class Phase : std::uint8_t { idle, recording, transcribing, submitting, failed };
    enum class Preflight : std::uint8_t {
        unknown,
        device_available,
        ready,
        no_input_device,
        capture_initialization_failed
    };
    using Change = companion::Change;

    bool enabled = false;
    Mode mode = Mode::muted;
    bool muted = true;
    bool mute_control_observed = false;  // the user has chosen
    bool first_say_pending = false, first_say_blocked = false, queue_suspended = false;
    bool listening = false;
    bool interrupted_reply = false;
    Phase capture_phase = Phase::idle;
    std::string voice_turn_id;
    bool ptt_pressed = false;
    std::optional<std::uint64_t> recording_started_at_ms, last_segment_ms;
    std::string last_capture_error;
    Preflight preflight = Preflight::unknown;
    std::string preflight_reason = "not_checked";
    std::optional<std::uint64_t> preflight_checked_at_ms;
    std::string last_transition_reason = "runtime_bootstrap";
    std::uint64_t updated_at_ms = 0;

    void start_voice_capture(std::string_view turn_id, Change change);
    void cancel_voice_capture(Change change);
    // Nothing when the turn is another one by now
    void set_capture_phase(std::string_view turn_id, Phase phase, std::string_view error, Change change,
                           std::optional<std::uint64_t> segment_ms = {});
    void set_voice_mode(Mode mode, Change change);
    void set_mute_state(bool muted, Change change);
    void set_listening(bool requested, Change change);
    void set_queue_gate(bool suspended, Change change);
    void set_first_say_blocked(bool blocked, Change change);
    void set_first_say_pending(bool pending, Change change);
    void set_reply_interrupted(bool interrupted, Change change);
    void record_realtime_segment(std::uint64_t segment_ms, Change change);  // only while it listens by itself

    void mark_microphone_ready(Change change);
    void mark_capture_failed(std::string_view error, Change change);
    void observe_microphones(bool any, std::string_view error, Change change);

    void forget_user(std::uint64_t now_ms);  // the microphone stays known

    bool is_capturing() const;                                        // or hasn't handed over what it has captured
    bool is_quiet() const { return muted && mute_control_observed; }  // at first it is muted, but nobody has asked
    bool uses_microphone() const { return listening || is_capturing(); }
    bool awaits_transcription(std::string_view turn_id) const;  // it has been recorded, and isn't answered yet
    int compatibility_code() const;
    std::string_view preflight_name() const;
    std::string_view mode_name() const;
    std::string_view mute_state() const { return muted ? "muted" : "unmuted"; }

    Json to_json() const;

private:
    void set_preflight(Preflight status, std::string_view text, Change change);
    void note(Change change, std::string_view default_reason);
};

AudioIngress::Mode parse_voice_mode(std::string_view text);  // muted for what it doesn't know

}
