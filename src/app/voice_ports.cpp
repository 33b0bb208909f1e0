#include "app/voice_ports.hpp"
#include "coach/voice/flash/flash_timers.hpp"
#include "coach/voice/hot_words.hpp"
#include "coach/voice/voice_interrupts.hpp"
#include "platform/web_view/application.hpp"
#include "services/companion/runtime_gates.hpp"
#include "services/companion/runtime_store.hpp"
#include "services/rooms/voice_room/voice_room.hpp"

namespace tarnivel {

namespace {

voice::CompanionListening companion_listening(const companion::RuntimeRecord& record) {
    const companion::AudioIngress& audio = record.audio;
    return {.turn_id = audio.voice_turn_id,
            .is_capturing = audio.is_capturing(),
            .is_muted = audio.is_quiet() && record.shell.anchor().visible,
            .is_blocked = record.rails.is_blocked(),
            .holds_back = audio.queue_suspended || audio.first_say_blocked,
            .is_listening = audio.listening};
}

}

voice::VoicePorts voice_ports(const bridge::ServiceContext& context) {
    bridge::BridgeState& state = context.bridge;
    companion::RuntimeStore& store = companion::companion_runtime_store(state);
    const auto now_ms = [&state] { return state.clock().unix_ms_u64(); };
    return {
        .pause_coach = [windows = coach::VoiceWindows::of(context.application), now_ms](
                           std::string_view speech_id) { coach::interrupt_coach_voice(windows, speech_id, now_ms()); },
        .resume_coach = [now_ms](std::string_view speech_id) { coach::end_coach_voice_interrupt(speech_id, now_ms()); },
        .words_to_expect = [now_ms] { return coach::build_asr_hotwords(*coach::flash_timer_state().lock(), now_ms()); },
        .companion = [&store] { return store.read(companion_listening); },
        .reset_companion_capture =
            [&store](std::string_view reason) {
                store.change([&](companion::RuntimeRecord& record, std::uint64_t changed_at_ms) {
                    const companion::Change change{reason, changed_at_ms};
                    record.audio.cancel_voice_capture(change);
                    companion::follow_hearing(record, change);
                });
            },
        .is_voice_room_recording =
            [&managed = context.application.managed()] {
                const auto* const room = managed.find<rooms::VoiceRoom>();
                return room && room->is_recording();
            }};
}

}
