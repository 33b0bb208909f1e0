#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "services/telemetry/calibration/pictures.hpp"

namespace tarnivel::telemetry {

// One run of the sidecar
struct SidecarSource {
    std::string instance_id;
    std::uint64_t generation = 0;
    bool operator==(const SidecarSource&) const = default;
};

// What a picture of the minimap is asked for
struct AwaitedPicture {
    std::string game_id;
    SidecarSource source;
    std::string_view reason;  // "baseline" or "self_position_unresolved"
    std::uint64_t session_began_ms = 0;
};

// The picture in the sidecar's answer, and what is kept of the rest. Nothing unless all of it is as it must be: the
// sidecar is a program of others.
std::optional<MinimapSnapshot> read_minimap_document(const Json& document, const AwaitedPicture& awaited,
                                                     std::uint64_t now_ms);

}
