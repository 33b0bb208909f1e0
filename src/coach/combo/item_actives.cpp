/*
 * Tells what using an item does in a combo: damage now, a stronger next attack, an item without a
 * modelled active, or nothing. item_active_damage looks for an active item in the asked slot or,
 * where allowed, anywhere, and damage_of then prices it from the attacker's stats. Items are known
 * by id through one constant table, and no state is kept between calls.
 */
#include "coach/combo/item_actives.hpp"
#include <algorithm>

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t hextech_gunblade = 3146, hextech_rocketbelt = 3152, titanic_hydra = 3748;
struct ActiveItem {
    std::uint64_t id;
    std::string_view name;
    // Stays 0 for the items that damage_of handles by id or that deal nothing at the moment of
    // use.
    double attack_damage_share = 0;
};
constexpr ActiveItem active_items[] = {
    {3074, "贪欲九头蛇", 0.8},        {3077, "提亚马特", 0.75},      {hextech_gunblade, "海克斯科技枪刃"},
    {hextech_rocketbelt, "火箭腰带"}, {titanic_hydra, "巨型九头蛇"}, {6631, "挺进破坏者", 0.8},
    {6698, "亵渎九头蛇", 0.8},
};

const ActiveItem* active_item(const LiveItem& item) {
    const auto found = std::ranges::find(active_items, item.id, &ActiveItem::id);
    // An item whose slot is unknown never counts as usable, even when its id is in the table.
    return item.slot && found != std::end(active_items) ? found : nullptr;
}

const ActiveItem* first_active_item(const CarriedItems& items) {
    for (const LiveItem& item : items)
        if (const ActiveItem* active = active_item(item)) return active;
    return nullptr;
}

const ActiveItem* active_item_in(const CarriedItems& items, std::uint64_t slot, bool any_slot) {
    const auto here = std::ranges::find(items, std::optional(slot), &LiveItem::slot);
    const ActiveItem* active = here == items.end() ? nullptr : active_item(*here);
    return active || !any_slot ? active : first_active_item(items);
}

DamageParts damage_of(const ActiveItem& item, const AttackerStats& stats) {
    // Runs from 0 at level 1 to 1 at level 18, so the gunblade's base goes from 175 to 253.
    const double grown = static_cast<double>(stats.level - 1) / 17;
    if (item.id == hextech_gunblade) return magic_damage(175 + grown * 78 + 0.3 * stats.ability_power);
    if (item.id == hextech_rocketbelt) return magic_damage(135 + 0.15 * stats.ability_power);
    return physical_damage(item.attack_damage_share * stats.attack_damage);
}

}

bool has_combo_item(const CarriedItems& items) { return first_active_item(items) != nullptr; }

ItemActive item_active_damage(const CarriedItems& items, std::uint64_t slot, bool any_slot,
                              const AttackerStats& stats) {
    using enum ItemActive::Kind;
    const ActiveItem* item = active_item_in(items, slot, any_slot);
    if (!item) {
        // An item with an unknown slot could lie in the asked one. Emptiness is claimed only when
        // the inventory is known and each item has a different, known slot.
        const auto may_be_here = [&](const LiveItem& each) { return !each.slot || *each.slot == slot; };
        return {items.are_known() && std::ranges::none_of(items, may_be_here) ? nothing : other_item, {}, {}};
    }
    // Carries no damage of its own; ItemEffects adds the hit to a later attack once
    // prime_titanic_hydra has been called.
    if (item->id == titanic_hydra) return {next_attack, item->name, {}};
    // Beyond these levels the linear growth in damage_of would leave its range of 0 to 1.
    if (item->id == hextech_gunblade && (stats.level < 1 || stats.level > 18)) return {other_item, {}, {}};
    return {damage, item->name, damage_of(*item, stats)};
}

}
