#pragma once
#include <string_view>
#include "base/game/roles.hpp"
#include "coach/voice/flash/spoken_names.hpp"

// Which enemy the words of a report mean: "对面中单", "the enemy jungler", "zed".
namespace tarnivel::coach {

struct FlashTarget {
    enum Kind : std::uint8_t {
        not_enemy,      // one of the own team, or nobody
        unclear_role,   // an enemy, but which?
        unnamed_enemy,  // "对面" alone: whom the player meets in his lane
        one_role
    };
    Kind kind = not_enemy;
    MatchRole role = MatchRole::unknown;
    bool operator==(const FlashTarget&) const = default;
};
FlashTarget resolve_flash_target(std::string_view subject, const SpokenNames& names);

// For lines of which a word had to be guessed: they must speak of an enemy outright, and name him to the letter.
FlashTarget resolve_marked_flash_target(std::string_view subject, const SpokenNames& names);

}
