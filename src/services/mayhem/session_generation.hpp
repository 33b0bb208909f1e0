#pragma once
#include <cstdint>
#include <string_view>
#include "services/bridge/bridge_state.hpp"

// What all parts of the Mayhem mode share: which session they work for, and what was seen and shown last.
namespace tarnivel::mayhem {

// Grows whenever a Mayhem session begins, ends or goes on with another game, so that nothing that was worked out for
// one of them reaches another.
struct SessionGeneration {
    std::uint64_t count = 0;
    std::string_view reason = "unknown";  // of the last change: "activated", "deactivated" or "game_id_changed"
    bool active = false;
};
SessionGeneration mayhem_generation_snapshot(bridge::BridgeState& state);  // looks at the client's word first
bool is_mayhem_generation_current(bridge::BridgeState& state, std::uint64_t generation);

// That generation is still being played, and the player hasn't asked for new data since.
bool is_ingame_runtime_current(bridge::BridgeState& state, std::uint64_t generation, std::uint64_t data_revision);

struct PlatformSnapshot {
    std::uint64_t revision = 0;
    bool is_riot = false;
    std::uint64_t data_revision = 0;  // grows when the player asks for new data, and with the platform

    std::string_view server() const { return is_riot ? "riot" : "tencent"; }
};
PlatformSnapshot mayhem_platform_snapshot(const bridge::BridgeState& state);

// Whether offered augments could be read at the last try
void set_mayhem_ocr_available(bridge::BridgeState& state, bool available);
bool is_mayhem_ocr_available(const bridge::BridgeState& state);

// What the recognition last saw of the offer; null when nothing counts any more.
void set_mayhem_ocr_panel(bridge::BridgeState& state, Json panel);
Json current_mayhem_ocr_panel(const bridge::BridgeState& state);

void set_mayhem_overlay_data(bridge::BridgeState& state, Json data);

}
