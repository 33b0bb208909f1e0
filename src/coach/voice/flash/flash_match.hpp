#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/game/live_match.hpp"
#include "coach/voice/flash/spoken_names.hpp"

// Who the enemies are whose Flash is counted, and what they are called
namespace tarnivel::coach {

// The form in which champions are compared, and the one that is shown. Names that nobody knows are kept as they stand.
std::string flash_champion_key(std::string_view name);
std::string flash_champion_display(std::string_view name);
std::string flash_player_champion_display(const LivePlayer* player, std::string_view otherwise);

// The same champion in every role, whatever it is called
bool flash_roster_matches(const Json& before, const Json& now);

// The champion that a line-up by roles gives to this one; empty without
std::string_view roster_champion(const Json& roster, MatchRole role);

// A running match, as the coach last saw it
struct FlashMatch {
    LiveMatch game;
    const Json& roster;  // the enemies by role

    // None unless exactly one enemy fits. Of two who play the same champion, the role tells which one is meant.
    const LivePlayer* find_enemy_player_for_role(MatchRole role) const;
    const LivePlayer* find_enemy_player_by_champion(std::string_view champion,
                                                    MatchRole role = MatchRole::unknown) const;
    bool has_enemy(std::string_view champion) const;                              // in the game or in the line-up
    MatchRole role_in_roster(std::string_view champion) const;                    // where exactly one role plays it
    MatchRole own_lane_role() const;                                              // unknown where there are no lanes
    std::string flash_slot_key(MatchRole role, std::string_view champion) const;  // one for each enemy
    SpokenNames spoken_names() const;
    bool is_aram() const;

private:
    std::vector<const LivePlayer*> players(bool enemies) const;
    std::vector<const LivePlayer*> enemies_called(std::string_view champion) const;
};

}
