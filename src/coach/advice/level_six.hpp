#pragma once
#include <string>
#include <string_view>
#include "base/game/live_match.hpp"

// Level 6 turns the match for some champions and is nothing special for others. Only then the backend is asked for a
// strategy.
namespace tarnivel::coach {

struct LevelSixSources {
    const Json &live_policy_context, &coach_plan, &coach_session_profile, &client_context;
};
// {enabled, role, champion, sources, whitelist, reason, policy}: by what is known of the champion, else by what the
// plan says of this level
Json level6_strategy_eligibility(MatchRole role, std::string_view champion, const LevelSixSources& plan);

// The champion that a strategy is about, by any name; empty when nobody knows it.
std::string strategy_focus_champion(MatchRole role, const LiveMatch& match, const Json& client_context);

}
