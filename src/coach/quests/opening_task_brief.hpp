#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// What the player is told when a plan arrives, once for each of its phases: "quest_opening_task_brief_update_v1", with
// up to two reasons for the main task. Null when the plan has nothing to say, or that has been told.
struct ToldBrief {
    std::string_view plan_id, phase_id;  // of the last one; empty before the first
};
Json build_quest_opening_brief(const Json& plan, const ToldBrief& last, std::uint64_t now_ms);

}
