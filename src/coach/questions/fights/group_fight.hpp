#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "coach/facts/coach_live_context.hpp"
#include "coach/questions/live_answer.hpp"

namespace tarnivel::coach {

// Who would win a fight between several: of the players whom the plan names ("players"), of as many as the player
// speaks of ("sides"), or between all who live
LiveAnswer answer_group_fight(const CoachLiveContext& context, const Json& plan, std::string_view locale);

// How it would go in a lane if the player came; above zero he would win
struct LaneFight {
    int score = 0;
    std::string why;

    bool is_even() const { return score > -2 && score < 2; }
};
std::optional<LaneFight> lane_fight(const CoachLiveContext& context, const Json& facts, std::string_view lane,
                                    std::string_view locale);

// The fight with those who are upon the player, with his friends there; none while nobody is
struct FightHere {
    std::vector<std::string> enemies;  // by name
    LaneFight odds;
};
std::optional<FightHere> fight_here(const CoachLiveContext& context, std::string_view locale);

// Whether those who are in a lane would win there if the player came; none for his own lane and while he is dead
std::optional<LiveAnswer> answer_lane_fight(const CoachLiveContext& context, const Json& facts, std::string_view lane,
                                            std::string_view locale);

}
