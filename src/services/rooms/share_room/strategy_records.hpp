#pragma once
#include "base/core/json.hpp"

// How the team should play, as friends see it. Words that aren't known are left out.
namespace tarnivel::rooms {

Json strategy_phases_record(const Json& strategies);  // "early", "mid" and "late"
Json roles_record(const Json& roles);                 // who does what
Json composition_comparison_record(const Json& comparison);
Json power_curve_record(const Json& curve);

}
