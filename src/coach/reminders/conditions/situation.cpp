#include "coach/reminders/conditions/situation.hpp"
#include "base/core/missing.hpp"
#include "coach/reminders/conditions/alive.hpp"
#include "coach/reminders/conditions/condition_fields.hpp"

namespace tarnivel::coach {

Truth evaluate_situation_condition(const Json& condition, const Json& snapshot, const Json& evidence,
                                   std::string_view role) {
    const Json& kind = condition["kind"];
    if (kind.as_text() == "roster") return evaluate_roster(condition, snapshot, evidence, role);
    if (one_of(kind, {"alive_advantage", "alive_diff", "alive_lead_ending", "life_state", "respawn_within"}))
        return evaluate_alive_condition(condition, snapshot, evidence);
    missing<"reminders: conditions on places and buildings">();
    return Truth::unknown;
}

}
