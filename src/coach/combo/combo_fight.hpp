#pragma once
#include <span>
#include <string>
#include <string_view>
#include "coach/combo/combo_combat.hpp"

namespace tarnivel::coach {

// What a combo is reckoned from. All that it points to stays with the caller, who may run many scenarios of it.
struct ComboFight {
    const OwnState& own;         // the attacker's champion as it stands now; an enemy's is made up
    const LivePlayer& attacker;  // with what he carries
    std::string_view champion;
    const Json& profile;                   // the champion's, of combo_profiles.json
    std::span<const std::string> actions;  // "Q", "W", "E", "R", "AA", "ITEM1", "ITEM3", "ITEMAUTO" and "IGNITE"
    bool is_players_own = false;           // the player named the actions
    AttackerStats stats;
    MitigationProfile target;

    std::size_t count(std::string_view action) const;
};

}
