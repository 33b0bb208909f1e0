#pragma once
#include <atomic>
#include <functional>
#include <string>
#include <string_view>
#include "base/game/game_phase.hpp"
#include "services/voice/auto_listen.hpp"
#include "services/voice/capture_turns.hpp"
#include "services/voice/voice_ports.hpp"

namespace tarnivel::voice {

enum class MicrophoneUse : std::uint8_t { one_turn, listening };

// Who has the microphone. During a match that is the main overlay's page, once it listens; else the companion. Game
// voice takes it when a match begins, and gives it up when the match, the page or the sign-in ends.
// Failures are codes, or texts for the user.
class GameVoice {
    struct State {
        std::string turn_id, session_id;  // what game voice records, or has recorded, and listens to
        bool turn_is_recorded = false;    // and waits to be turned into text
        bool in_game = false;
        std::string companion_window;  // by which the companion has last heard something
    };

public:
    struct Parts {
        CaptureTurns& turns;
        AutoListen& listening;
        const SoundSource& source;
        VoicePorts ports;
        std::function<GamePhase()> phase;  // of the game
        std::function<bool()> has_overlay;
        std::function<bool()> is_signed_in;
        std::function<Result<>(std::string_view language)> check_local_speech;
        std::function<void(std::string_view reason)> release_key;  // the key that is held while speaking
        std::function<void(const Json& notice)> tell_companion;
    };
    explicit GameVoice(Parts parts) : parts_(std::move(parts)) {}

    void sync_game_voice_with_phase(GamePhase phase);
    void resync_game_voice(bool is_mounted);  // the page has said so
    void stop_game_voice_for_sign_out();

    // The companion may hear less than before: what goes beyond that ends. These wait until no microphone opens.
    void silence_companion();
    void leave_companion_page(std::string_view window);  // it is loaded anew, or has gone

    // While this is held, the microphone doesn't change hands.
    using Hold = Guarded<State>::Access<State>;
    Hold lock() { return state_.lock(); }
    Result<Hold> acquire_game_voice_input();                                         // for the overlay
    Result<Hold> acquire_for_companion(std::string_view window, MicrophoneUse use);  // for all other windows
    Result<Hold> acquire_for_room();  // for a line to friends: only while nobody else listens

    // Whether the window may ask about microphones and the recognition of speech
    Result<> check_voice_surface(std::string_view window) const;
    Result<> check_outside_game() const;
    bool is_overlay_ready() const {
        return is_mounted_ && parts_.has_overlay();
    }                                  // the player can speak and be answered
    bool asr_prewarm_allowed() const;  // a match runs, and its player can speak. Never waits

    // What the overlay asks for. The replies are what its page gets.
    Result<Json> begin_game_voice_turn(std::string_view turn_id, std::string_view device_key);
    Result<Json> end_game_voice_turn(std::string_view turn_id);
    enum class Outcome : std::uint8_t { failure, success, submitting };
    Result<Json> finish_game_voice_turn(std::string_view turn_id, Outcome outcome);
    Json cancel_game_voice_capture(std::string_view turn_id);
    Result<Json> begin_game_auto_listen(std::string_view session_id, std::string_view device_key,
                                        const std::optional<std::string>& language);  // none: it isn't read here
    Json end_game_auto_listen(std::string_view session_id, std::string_view reason);

    // The overlay's turn, or its session, is still this one. The turn has been recorded, and isn't finished.
    Result<> check_recorded_turn(std::string_view turn_id);
    Result<> check_session(std::string_view session_id);

private:
    bool is_game_running() const;
    void apply_game_voice_phase(State& state, GamePhase phase, bool is_ready);
    void take_microphone(State& state) const;
    void release(State& state) const;
    void stop_game_voice_workers(State& state, std::string_view reason) const;
    void close_companion_microphone(const State& state) const;
    void emit_voice_input_recheck(bool is_active, std::string_view reason) const;

    const Parts parts_;
    Guarded<State> state_;                  // held while a microphone opens
    std::atomic<bool> is_mounted_ = false;  // the page can record
};

}
