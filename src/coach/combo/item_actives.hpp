#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "coach/combo/attacker.hpp"
#include "coach/combo/damage_parts.hpp"

// The seven items whose use is an action of a combo.
namespace tarnivel::coach {

bool has_combo_item(const CarriedItems& items);

struct ItemActive {
    enum class Kind : std::uint8_t {
        damage,
        next_attack,  // it strengthens that one instead
        other_item,   // also when it can't be told whether the slot is empty
        nothing,
    };
    Kind kind = Kind::nothing;
    std::string_view name;
    DamageParts damage;
};
// Of what lies in that slot, else, where any will do, of the first that is one
ItemActive item_active_damage(const CarriedItems& items, std::uint64_t slot, bool any_slot, const AttackerStats& stats);

}
