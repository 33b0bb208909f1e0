#include "coach/facts/objective_timers.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

std::vector<std::string> objective_timer_entries(const Json&, const std::vector<std::string_view>&) {
    return missing<"facts: timers of great monsters", std::vector<std::string>>();
}

}
