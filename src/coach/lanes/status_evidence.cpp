#include "coach/lanes/status_evidence.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

std::optional<TopStatusEvidence> build_top_status_evidence(const RoleView&) {
    return missing<"lanes: evidence of the player's surroundings">();
}

std::optional<TopStatusEvidence> build_official_status_evidence(const TickView&) {
    return missing<"lanes: evidence of the player's surroundings">();
}

std::optional<MapPoint> self_status_position(const RoleView&) {
    return missing<"lanes: the player's place on the minimap">();
}

bool wave_hp_mass_confirms(const Json&, std::string_view, std::string_view, std::uint64_t) {
    return missing<"lanes: health of minion waves", bool>();
}

}
