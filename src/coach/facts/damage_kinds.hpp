#pragma once
#include <cstdint>
#include "base/game/live_match.hpp"

namespace tarnivel::coach {

// What a player's attack damage and ability power have cost him
struct OffenseBought {
    double physical = 0, magic = 0;
};
OffenseBought offense_bought(const LivePlayer& player);

enum class DamageKind : std::uint8_t { unknown, physical, magic };
// What somebody mostly deals: by what he has bought, and before that as his champion is usually played
DamageKind damage_kind_of(const LivePlayer& player);

}
