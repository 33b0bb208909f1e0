#pragma once
#include <optional>
#include <string>
#include <vector>
#include "base/game/live_match.hpp"

namespace tarnivel::coach {

// Who plays, for whoever plans a question: by the League client's word where it knows all ten, else by the game's.
struct QuestionTeams {
    std::vector<std::string> own, enemy;  // champions
    bool is_practice = false;             // without two full teams
};
// None for a match that questions aren't answered in.
std::optional<QuestionTeams> question_teams(const Json& client, const LiveMatch& match, bool is_mayhem);

}
