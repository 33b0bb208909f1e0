#include "coach/facts/team_power.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

Json build_team_power_context(std::string_view reason) {
    return Json::object({{"schema_version", "team_power_context_v1"},
                         {"available", false},
                         {"strongNow", false},
                         {"allowsContest", false},
                         {"source", "coach_plan.teamPowerContext"},
                         {"reason", reason},
                         {"windows", Json::array()}});
}

Json current_team_power_window(const Json&, double) {
    missing<"facts: who is stronger when">();
    return build_team_power_context("team_power_context_missing");
}

double team_power_diff(const Json&, const Json&) { return missing<"facts: power of both teams", double>(); }

}
