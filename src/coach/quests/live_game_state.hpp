#pragma once
#include "base/game/live_match.hpp"

namespace tarnivel::coach {

// How a match stands after the laning phase, "post_laning_live_game_state_v1": who is ahead in what, the mode that
// follows ("lead_conversion", "even_objective_setup" or "behind_crossmap"), and the next great monster. Its fingerprint
// changes only when something does that other tasks would be chosen for. Null for a player without a team.
Json build_post_laning_live_game_state(const LiveMatch& match, double game_time);

}
