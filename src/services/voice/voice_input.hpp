#pragma once
#include <string_view>
#include "services/bridge/service_context.hpp"
#include "services/voice/asr_prewarm.hpp"
#include "services/voice/auto_listen.hpp"
#include "services/voice/capture_turns.hpp"
#include "services/voice/game_voice.hpp"
#include "services/voice/local_asr_engine.hpp"
#include "services/voice/voice_activity_model.hpp"

namespace tarnivel::voice {

// All that listens to the player. A managed object; it touches no microphone before somebody wants to speak.
class VoiceInput {
public:
    VoiceInput(const bridge::ServiceContext& context, const VoicePorts& ports);

    const SoundSource source;
    const VoicePorts ports;
    VoiceActivityModel model;
    LocalAsrEngine speech;
    CaptureTurns turns;
    AutoListen listening;
    GameVoice game;
    AsrPrewarm prewarm;
};

// Which key is held to speak, and another one where the payload has a `combo`; it names the one that it replaces.
Result<Json> push_to_talk_key_request(const bridge::ServiceContext& context, std::string_view window,
                                      const Json& payload);

}
