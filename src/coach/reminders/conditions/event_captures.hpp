#pragma once
#include <optional>
#include <span>
#include <string_view>
#include "base/core/json.hpp"

// What a reminder's text can say about the event that it answers.
namespace tarnivel::coach {

// Who killed whom, which side acted, which dragon: {killer, killerKey, victim, victimKey, side, dragon}, as far as
// known
Json event_capture_params(const Json& event, std::string_view acting_team, std::string_view own_team,
                          std::span<const Json> roster);

std::optional<std::string_view> event_objective_key(const Json& event);

}
