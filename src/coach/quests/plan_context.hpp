#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "coach/context/tick_view.hpp"

// What the backend is told of a match when it chooses the player's tasks.
namespace tarnivel::coach {

struct QuestPlanInputs {
    const TickView& tick;
    std::string_view phase;  // "early_plan" or "post_laning_plan"
    const Json& coach_plan;
    const Json& coach_session_profile;
    std::string_view difficulty;
    const Json& runtime_signals;  // for junglers after the laning phase; else null
    std::optional<std::int64_t> game_id;
};
Json build_quest_plan_context(const QuestPlanInputs& inputs);

// "post_laning_runtime_signals_v1": what only the running program knows of the match
Json build_post_laning_signals(const Json& lane_pressure, const Json& jungle_state, const Json& jungle_tracking);

// The mode that the present plan was made for goes into the request for the next one.
void carry_over_post_laning_mode(Json& context, const Json& plan);

// Changes when another plan may be due: what a plan depends on, and nothing that merely goes on.
std::string quest_request_key(const Json& context);

// Whether enough is known of the match for a plan
bool allows_quest_plan(const Json& context);

}
