#include "coach/jungle/jungle_status.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

JungleLiveRecord evaluate_lane_pressure_status(JungleCaches&, const RoleView&) {
    return missing<"jungle: status", JungleLiveRecord>();
}

Json update_enemy_jungle_tracking(EnemyJungleTrackingState&, double, const Json&, const Json&) {
    return missing<"jungle: whereabouts of the enemy jungler", Json>();
}

Json self_resource_frame(const Json&, const Json&) { return missing<"jungle: the player's own state", Json>(); }

Json evaluate_jungle_immediate(const Json&, const TopStatusEvidence&, const JungleImmediate&) {
    return missing<"jungle: immediate reactions", Json>();
}

Json evaluate_jungle_status(const Json&, double) { return missing<"jungle: what a status says of it", Json>(); }

Json build_jungle_live_state(const Json&, const Json&, const Json&, double) {
    return missing<"jungle: what a status says of it", Json>();
}

}
