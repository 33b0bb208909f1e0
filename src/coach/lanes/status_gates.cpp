#include "coach/lanes/status_gates.hpp"

namespace tarnivel::coach {

void GateLists::record(std::string_view gate, Answer answer) {
    (answer == Answer::yes ? passed : answer == Answer::no ? blocked : missing).push_back(gate);
}

void record_lane_veto(GateLists& gates, const JunglerThreat& threat) {
    for (std::string_view reason : threat.reasons) gates.record(reason, Answer::no);
    if (!threat.reasons.empty()) return;
    if (threat.possible_threat)
        gates.record("enemy_jungle_side_unconfirmed", Answer::unknown);
    else
        gates.record("no_lane_threat_veto", Answer::yes);
}

Json lane_veto_json(const JunglerThreat& threat, std::string_view position_policy) {
    return Json::object({{"blocked", threat.reasons},
                         {"enemyJunglerUnconfirmed", threat.possible_threat},
                         {"enemyJunglerLikelyNear", threat.threat},
                         {"allyJunglerNear", threat.covered},
                         {"positionPolicy", position_policy}});
}

}
