#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "coach/facts/coach_live_context.hpp"

// Whether the player should go to a fight or a great monster.
namespace tarnivel::coach {

struct ParticipationMemory {};

struct ParticipationInputs {
    const CoachLiveContext& context;
    const Json& facts;            // build_live_match_facts
    const Json& session_context;  // mainline_session_context
    const ParticipationMemory& memory;
};
// One line for the player; none when there is nothing to choose.
std::optional<std::string> objective_participation_choice(std::string_view objective,
                                                          const ParticipationInputs& inputs);

}
