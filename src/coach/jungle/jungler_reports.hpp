#pragma once
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// What pages and tools on this machine tell of the jungle, in documents of any shape
namespace tarnivel::coach {

// Whatever was last told of the enemy jungler's whereabouts; null when nothing was, or an endless lot.
const Json& reported_enemy_jungler(const Json& live_context);
bool is_short_report(const Json& report);
Json short_members(const Json* report);  // those of them that are; an empty object without any

// Without what is denied ("stolen": false) or says nothing of a place
Json affirmed(Json report);

// "upper", "lower" or "mid"; empty when it says nothing of that.
std::string_view jungle_side_of_value(const Json& report);
// The camp or place that is named: "gromp", "topGank" and the like. Without one, what a side has; else empty.
std::string_view camp_anchor_hint(const Json& report, std::string_view side);

}
