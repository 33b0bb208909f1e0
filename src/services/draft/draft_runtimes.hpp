#pragma once
#include <functional>
#include <optional>
#include <string_view>
#include "services/bridge/service_context.hpp"
#include "services/draft/draft_outlook.hpp"
#include "services/draft/pool_refresh.hpp"

namespace tarnivel::draft {

// The champion pool for the pick and ban phase, kept fresh.
void start_bp_pool(const bridge::ServiceContext& context, PoolPanel panel);

// Asks the backend for advice while a draft is on, and once more for the line-up that is played.
void start_draft_algorithm(const bridge::ServiceContext& context, DraftFollowers followers);

// The item plan of the running match. It exists also when the draft algorithm is switched off. `presentation` is how
// the player wants its overlay.
void start_build_plan(const bridge::ServiceContext& context, std::function<Json()> presentation);
// Once a second in a match, with the game's word and the League client's
void build_plan_runtime_tick(const bridge::ServiceContext& context, const Json& snapshot, const Json& client);
// The running game's version by its own program; nothing while that can't be read
std::optional<std::string> game_program_version(const bridge::ServiceContext& context);
// What reminders may say about the next purchase; null while nothing is known for this match and role
Json build_purchase_context_for(const bridge::ServiceContext& context, std::string_view match_id,
                                std::string_view role);

}
