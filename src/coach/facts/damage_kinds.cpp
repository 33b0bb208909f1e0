/*
 * Prices the attack damage and ability power of a player's items in gold, and calls his damage
 * physical or magic from that. Until the items weigh enough and lean clearly one way, the
 * champion's usual build decides.
 */
#include "coach/facts/damage_kinds.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/combat_values.hpp"

namespace tarnivel::coach {

OffenseBought offense_bought(const LivePlayer& player) {
    constexpr double gold_of_attack_damage = 35, gold_of_ability_power = 20;  // what a point of them costs
    OffenseBought bought;
    for (const LiveItem& item : player.items.value_or(std::vector<LiveItem>())) {
        const Json& values = combat_values()["items"][std::to_string(item.id)];
        bought.physical += gold_of_attack_damage * values["ad"].as_f64().value_or(0);
        bought.magic += gold_of_ability_power * values["ap"].as_f64().value_or(0);
    }
    return bought;
}

DamageKind damage_kind_of(const LivePlayer& player) {
    // 60 attack damage and 20 ability power weigh 2100 against 400: physical. 40 and 50 weigh 1400
    // against 1000, less than 1.5 times as much, so the champion decides.
    constexpr double an_item = 1500, clearly_more = 1.5;
    const auto [physical, magic] = offense_bought(player);
    if (physical + magic >= an_item && physical > clearly_more * magic) return DamageKind::physical;
    if (physical + magic >= an_item && magic > clearly_more * physical) return DamageKind::magic;
    const std::string_view usual = text_of(combat_values()["champions"][player.champion]["adaptiveDefault"]);
    return usual == "ad" ? DamageKind::physical : usual == "ap" ? DamageKind::magic : DamageKind::unknown;
}

}
