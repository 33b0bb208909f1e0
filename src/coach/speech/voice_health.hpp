#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/game/live_match.hpp"

namespace tarnivel::coach {

struct CoachVoiceState;

// What one tick of the coach means for the voice.
struct VoiceTick {
    struct Interrupted {
        std::string label, token;
    };
    std::optional<Interrupted> interrupted;  // the line that must stop
    Json health_state;                       // for the main overlay, which speaks and shows panels
};
VoiceTick update_voice_health_state(CoachVoiceState& state, std::string_view game_id, const LiveMatch& match,
                                    std::uint64_t now_ms, bool game_is_in_front);

}
