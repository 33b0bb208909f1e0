#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"
#include "coach/combo/attacker.hpp"
#include "coach/combo/damage_parts.hpp"

// The seven items whose use is an action of a combo.
namespace tarnivel::coach {

bool is_damaging_item_active(const Json& item);
// What lies in that slot, else, where any will do, the first that is one. Its id.
std::optional<std::uint64_t> combo_item_in_slot(const Json& player, std::uint64_t slot, bool any_slot);
std::optional<std::uint64_t> combo_item(const Json& player);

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
ItemActive item_active_damage(const Json& player, std::uint64_t slot, bool any_slot, const AttackerStats& stats);

}
