#pragma once
#include <optional>
#include <string>
#include "coach/questions/fights/known_places.hpp"

namespace tarnivel::coach {

// Whether the player comes in time for what goes on somewhere, as a record for the answer's evidence. Its "conclusion"
// is null unless recorded matches have shown that such conclusions are right.
Json assess_fight_arrival(const FightQuestion& question, const KnownPlaces& places, const Json& weights);

// That conclusion in one sentence, and what is shown of it; none where there is nothing to be said.
struct ArrivalLines {
    std::string voice_line, caption;
};
std::optional<ArrivalLines> arrival_lines(const Json& assessment, std::string_view locale);

}
