#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// Warnings of danger aren't spoken by themselves yet.
bool danger_speech_paused(const Json& card);
// True when the card was such a one: it is silenced, its texts too.
bool apply_voice_availability(Json& card);

// A warning that follows some seconds of "prepare" and "go" begins a new episode, and may be spoken again.
struct DangerEpisodeState {
    bool active = false;
    bool sustained = false;
    std::uint64_t started_at_ms = 0, last_seen_ms = 0;
    std::uint64_t episodes = 0;  // never starts anew
};
void track_danger_episode(DangerEpisodeState& state, Json& card, std::string_view verdict, std::uint64_t now_ms);

}
