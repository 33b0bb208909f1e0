#pragma once
#include <optional>
#include <string_view>
#include "base/game/live_match.hpp"

// What a reminder's text can say about the event that it answers.
namespace tarnivel::coach {

// Who killed whom, which side acted, which dragon: {killer, killerKey, victim, victimKey, side, dragon}, as far as
// known
Json event_capture_params(const LiveEvent& event, const LiveMatch& match);

std::optional<std::string_view> event_objective_key(const LiveEvent& event);

}
