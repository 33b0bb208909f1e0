#pragma once
#include <string>
#include <string_view>
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/companion/audio_ingress.hpp"
#include "services/voice/voice_input.hpp"

// What the commands share by which pages speak to the program. Those of the main overlay speak to the coach, all others
// to the companion.
namespace tarnivel::commands {

using companion::AudioIngress;

inline bool is_overlay(const CommandCall& call) { return call.window.label() == "overlay-main"; }
inline voice::VoiceInput& voice_input(const CommandCall& call) {
    return call.application.managed().get<voice::VoiceInput>();
}

// The companion's record of what happens to its microphone
class CompanionRecord {
public:
    explicit CompanionRecord(bridge::BridgeState& state) : state_(state) {}

    // Changes it and returns what pages know of the companion.
    template <class F>
    Json change(std::string_view reason, F apply) const {
        const auto audio = state_.area<AudioIngress>().lock();
        apply(*audio, AudioIngress::Change{reason, state_.clock().unix_ms_u64()});
        return snapshot(*audio);
    }
    AudioIngress read() const { return state_.area<AudioIngress>().copy(); }
    static Json snapshot(const AudioIngress& audio) { return Json::object({{"audioIngress", audio.to_json()}}); }

    Clock& clock() const { return state_.clock(); }

private:
    bridge::BridgeState& state_;
};

// In an English client: the text in its language, and for what kept somebody from speaking a code before it. Texts that
// have no translation stay.
std::string voice_preflight_message(std::string_view text, bool is_english);
std::string voice_start_error_message(std::string_view text, bool is_english);

// What keeps a failed start from being understood: the microphone, or its absence
void note_failed_start(const CompanionRecord& record, const std::string& error, std::string_view missing_reason,
                       std::string_view failed_reason);

void add_voice_capture_commands(CommandRegistry& registry, const bridge::ServiceContext& context);
void add_automatic_listening_commands(CommandRegistry& registry, const bridge::ServiceContext& context);
void add_microphone_commands(CommandRegistry& registry, const bridge::ServiceContext& context);
void add_local_speech_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
