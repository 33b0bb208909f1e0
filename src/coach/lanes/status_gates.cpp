/*
 * Turns the evidence of a frame into three-valued answers and sorts them into the lists of a
 * candidate. An unknown answer goes into the missing list rather than the blocked one, so
 * all_passed fails for it just as for a no, while callers can still word the two differently.
 */
#include "coach/lanes/status_gates.hpp"

namespace tarnivel::coach {

void GateLists::record(std::string_view gate, Answer answer) {
    (answer == Answer::yes ? passed : answer == Answer::no ? blocked : missing).push_back(gate);
}

std::string gate_list_text(const std::vector<std::string_view>& gates) {
    std::string list;
    for (std::string_view gate : gates) list += fmt::format("{}\"{}\"", list.empty() ? "" : ", ", gate);
    return "[" + list + "]";
}

Answer health_at_least(const TopStatusEvidence& evidence, double ratio) {
    return evidence.self_hp_ratio ? answer_of(*evidence.self_hp_ratio >= ratio) : Answer::unknown;
}

// The one added is the player himself: with one ally near, two enemies give yes and three give no.
// The counts are plain numbers, so this never answers unknown.
Answer local_numbers(const TopStatusEvidence& evidence) {
    return answer_of(evidence.near_ally_count + 1 >= evidence.near_enemy_count);
}

// Away from the lane zone the wave has no say, even if its own status is no or unknown.
Answer wave_can_leave(const TopStatusEvidence& evidence) {
    return evidence.off_lane_zone ? Answer::yes : evidence.wave_leave_status;
}

Answer no_close_enemy(const TopStatusEvidence& evidence) {
    return answer_of(evidence.near_enemy_count == 0 && !evidence.local_threat);
}

Answer no_uncovered_threat(const TopStatusEvidence& evidence) {
    return answer_of(!evidence.local_threat || evidence.any_ready_near_ally);
}

// Known reasons each block under their own name and end the matter. Without them exactly one gate
// is recorded, missing or passed.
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
