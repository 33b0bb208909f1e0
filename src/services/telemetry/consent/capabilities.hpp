#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/telemetry/consent/gates.hpp"

// What the service takes of telemetry at present. It is asked before anything is packed.
namespace tarnivel::telemetry {

inline constexpr std::string_view bundle_schema = "game_telemetry_bundle_v3";

// What the player was told when he agreed; empty for an unknown channel
std::string_view consent_version(std::string_view channel);

// What a package may hold beside the match itself
struct OptionalSections {
    bool minimap_candidates = false, minimap_track = false, official_truth = false, review_starts = false;
    bool operator==(const OptionalSections&) const = default;
};

struct Capabilities {
    std::uint64_t upload_epoch = 0;  // goes back with everything that is sent
    std::uint64_t max_compressed_bytes = 0;
    bool oversized_observation = false;  // it wants to know of matches that were too large
    OptionalSections sections;

    // Nothing unless it takes the packages of this channel, made as this program makes them
    static std::optional<Capabilities> read(const Json& document, std::string_view channel);
};

// That the service agreed, which holds for a day. Calibration records only then.
struct CapabilityGrant {
    TelemetrySession session;
    std::uint64_t expires_at_ms = 0;
};
void record_capability_grant(bridge::BridgeState& state, const TelemetrySession& session, std::uint64_t now_ms);
void withdraw_capability_grant(bridge::BridgeState& state, const TelemetrySession& session);
bool has_capability_grant(const bridge::BridgeState& state, const TelemetrySession& session, std::uint64_t now_ms);

}
