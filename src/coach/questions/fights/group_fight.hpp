#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "coach/facts/coach_live_context.hpp"
#include "coach/questions/fights/known_places.hpp"
#include "coach/questions/live_answer.hpp"

namespace tarnivel::coach {

// Who would win a fight between several: of the players whom the plan names ("players"), of as many as the player
// speaks of ("sides"), or between all who live
LiveAnswer answer_group_fight(const CoachLiveContext& context, const Json& plan, std::string_view locale);

// How a fight would go; above zero the player's side would win
struct ExpectedFight {
    int score = 0;
    std::string why;

    bool is_even() const { return score > -2 && score < 2; }
    bool is_won() const { return score >= 2; }
    // As the texts for each outcome end: "map.turn.win"
    std::string_view outcome() const { return is_even() ? "even" : is_won() ? "win" : "lose"; }
};
// Between all who live then, in so many seconds, but for one of them
struct FightOfAll {
    double begins_in = 0;
    const LivePlayer* without = nullptr;
};
ExpectedFight fight_of_all(const CoachLiveContext& context, std::string_view locale, const FightOfAll& fight = {});

// The fight with those who are upon the player, with his friends there; none while nobody is
struct FightHere {
    std::vector<std::string> enemies;  // by name
    ExpectedFight odds;
};
std::optional<FightHere> fight_here(const CoachLiveContext& context, std::string_view locale);

// The fight that he can begin or leave right now: with those who are upon him, else in his lane while lanes last, else
// of all
ExpectedFight fight_at_hand(const CoachLiveContext& context, std::string_view locale);

// Where he would go: to a lane, a fight or a teammate
std::optional<ExpectedFight> fight_there(const FightQuestion& question, const KnownPlaces& places);

// Whether to go there, by who would win; none where he is there already, can't come, or nobody knows of a fight
std::optional<LiveAnswer> answer_whether_to_join(const FightQuestion& question, const KnownPlaces& places);

}
