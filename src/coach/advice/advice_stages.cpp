#include "coach/advice/advice_stages.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

void run_teamfight_profile_stage(const CoachServices&, const TickView&) { missing<"advice: role in fights">(); }
void plan_level_strategies(const CoachServices&, const TickView&) { missing<"advice: strategies by level">(); }

Result<std::string> request_realtime_tip(const CoachServices&, const Scope&, const Json&) {
    return missing<"advice: realtime tips">();
}
void follow_support_decision_pilot(const CoachServices&, const Json&, std::uint64_t) {
    missing<"advice: trial of a support's decision">();
}

}
