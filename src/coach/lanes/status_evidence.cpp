#include "coach/lanes/status_evidence.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

std::optional<TopStatusEvidence> build_top_status_evidence(const RoleView&) {
    return missing<"lanes: evidence of the player's surroundings">();
}

bool wave_hp_mass_confirms(const Json&, std::string_view, std::string_view, std::uint64_t) {
    return missing<"lanes: health of minion waves", bool>();
}

SelfReadiness active_player_mana(const Json&, const Json&) {
    return missing<"lanes: the player's own readiness", SelfReadiness>();
}

}
