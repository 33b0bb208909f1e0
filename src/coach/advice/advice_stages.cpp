#include "coach/advice/advice_stages.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

void run_teamfight_profile_stage(const CoachServices&, const TickView&) { missing<"advice: role in fights">(); }
void plan_level_strategies(const CoachServices&, const TickView&) { missing<"advice: strategies by level">(); }

Result<Json> request_opening_teaching(const CoachServices&, const Scope&, const Json&) {
    return missing<"advice: teaching for the opening">();
}
Json speak_lineup_overview(const Json&) { return missing<"advice: overview of the line-up", Json>(); }
void deliver_opening_brief(const CoachServices&, const Json&) { missing<"advice: brief for the opening">(); }
Json next_teaching_signal(const CoachServices&, const TickView&) {
    return missing<"advice: teaching in the match", Json>();
}

Result<std::string> request_realtime_tip(const CoachServices&, const Scope&, const Json&) {
    return missing<"advice: realtime tips">();
}
void follow_support_decision_pilot(const CoachServices&, const Json&, std::uint64_t) {
    missing<"advice: trial of a support's decision">();
}

}
