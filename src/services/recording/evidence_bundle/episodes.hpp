#pragma once
#include <set>
#include <span>
#include <string>
#include "base/core/json.hpp"

// What belongs together in a match: the decisions about one great monster, one fight, or what surrounds a scene
namespace tarnivel::recording {

// Until the call was taken back, or nothing came of it for 90 seconds
Json::Items resource_decision_sequences(std::span<const Json> samples);
Json::Items teamfight_sequences(std::span<const Json> samples);
Json::Items scene_context_windows(const Json& scenes, std::span<const Json> samples,
                                  const std::set<std::string, std::less<>>& context_ids);

struct ObjectiveDecision {
    std::string objective;  // in lower case
    std::string_view decision;
};
std::optional<ObjectiveDecision> sample_objective_decision(const Json& sample);

}
