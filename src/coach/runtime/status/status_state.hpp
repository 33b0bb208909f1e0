#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include "coach/context/status_bubble.hpp"
#include "coach/runtime/status/gank_followup.hpp"

namespace tarnivel::coach {

// Lets the same gank be shown again only after a while.
struct GankDisplayGate {
    std::string key;
    std::uint64_t shown_at_ms = 0, expires_at_ms = 0;
};
bool gank_display_gate(GankDisplayGate& gate, std::string_view key, std::uint64_t now_ms, std::uint64_t expires_at_ms);

// What the status stage remembers of a match, besides the evaluators' own memories
struct StatusState {
    std::array<std::uint32_t, 8> input_counts{};  // by SightingSituation, since the last heartbeat
    std::optional<bool> lights_visible;
    std::string epoch_key;  // while it stays the same, the memories hold
    Json last_occlusion;
    std::optional<StatusLightEntry> last_gank_light;
    GankDisplayGate gank_display;
    GankFollowupState followup;
};

}
