#pragma once
#include <string>
#include <string_view>
#include "commands/dispatch/command_handler.hpp"
#include "services/companion/replies.hpp"
#include "services/companion/runtime_gates.hpp"
#include "services/voice/voice_input.hpp"

// What the commands share by which pages speak to the program. Those of the main overlay speak to the coach, all others
// to the companion.
namespace tarnivel::commands {

using companion::AudioIngress;

inline bool is_overlay(const CommandCall& call) { return call.window.label() == "overlay-main"; }
inline voice::VoiceInput& voice_input(const CommandCall& call) {
    return call.application.managed().get<voice::VoiceInput>();
}

// What the companion's record knows of its microphone
class CompanionRecord {
public:
    explicit CompanionRecord(bridge::BridgeState& state)
        : store_(companion::companion_runtime_store(state)), clock_(state.clock()) {}

    void change(std::string_view reason, auto apply) const {
        store_.change([&](companion::RuntimeRecord& record, std::uint64_t now_ms) {
            apply(record.audio, companion::Change{reason, now_ms});
            companion::follow_hearing(record, {reason, now_ms});
        });
    }
    AudioIngress read() const {
        return store_.read([](const companion::RuntimeRecord& record) { return record.audio; });
    }
    bool is_held_back() const {
        return store_.read([](const companion::RuntimeRecord& record) { return record.rails.is_blocked(); });
    }
    bool is_replying() const {
        return store_.read([](const companion::RuntimeRecord& record) { return record.session.reply_active; });
    }
    // The player speaks, and so the companion stops. False when it had nothing to say.
    bool interrupt_reply(Application& application, const companion::Interruption& why) const {
        const auto id =
            store_.read([](const companion::RuntimeRecord& record) { return record.session.reply.turn_id; });
        return companion::interrupt_reply_playback(application, store_, id, why);
    }
    Json snapshot() const { return store_.to_json(); }  // all that pages know of the companion
    Clock& clock() const { return clock_; }

private:
    companion::RuntimeStore& store_;
    Clock& clock_;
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
