#pragma once
#include "services/bridge/team_strategy_context.hpp"

// The backend's timed voice lines for a line-up. What doesn't fit the match, or can't be spoken well, is left out.
namespace tarnivel::bridge {

bool contains_cjk(std::string_view text);

std::vector<Json> accepted_cues(const Json& cues, const LineupSignature& lineup);

// The champion whose third completed item will be told in any case. The overview names the line-up's strongest ones.
void reserve_core_items_cue(std::vector<Json>& cues, const LineupSignature& lineup, std::string_view role,
                            const Json& overview);

}
