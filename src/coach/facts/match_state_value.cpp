#include "coach/facts/match_state_value.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

Json evaluate_match_state_value(const Json&, MatchStateValueState&) {
    return missing<"facts: chances of winning", Json>();
}

Json match_value_summary_json(const MatchValueSummary& summary) {
    return Json::object({{"gameTime", summary.game_time},
                         {"text", summary.text},
                         {"delta", summary.delta},
                         {"beforeP", summary.before_p},
                         {"afterP", summary.after_p}});
}

void match_value_display_payload(MatchValueDisplayState&, const Json&, const Json&, std::uint64_t) {
    missing<"facts: what changed the chances of winning">();
}

}
