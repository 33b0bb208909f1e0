#pragma once
#include <optional>
#include <string>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// During a match it is known who plays what, so that nobody has to say on which side "亚索" is, nor in which role, and
// what time it is, so that he can count from now: the phrase of a condition as it is meant in this match. The teams are
// the client's, {"myTeam", "enemyTeam"}; the time is in seconds, and without one he is asked for a time of the match.
struct MatchPhrase {
    std::string phrase;
    bool is_for_match = false;  // it names a role, which another one plays next time, or counts from now
};
MatchPhrase phrase_in_match(std::string phrase, const Json& teams, std::optional<double> game_time);

// As the phrase calls him: "敌方「亚索」阵亡"; nothing where it names no champion.
std::optional<std::string_view> champion_called_in(std::string_view phrase);

// Whether it is about one whom nobody plays in this match. No where not all are known.
bool is_about_absent_champion(std::string_view phrase, const Json& teams);

}
