#include "coach/combo/item_actives.hpp"
#include <algorithm>

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t hextech_gunblade = 3146, hextech_rocketbelt = 3152, titanic_hydra = 3748;
struct ActiveItem {
    std::uint64_t id;
    std::string_view name;
    double attack_damage_share = 0;
};
constexpr ActiveItem active_items[] = {
    {3074, "贪欲九头蛇", 0.8},        {3077, "提亚马特", 0.75},      {hextech_gunblade, "海克斯科技枪刃"},
    {hextech_rocketbelt, "火箭腰带"}, {titanic_hydra, "巨型九头蛇"}, {6631, "挺进破坏者", 0.8},
    {6698, "亵渎九头蛇", 0.8},
};

const ActiveItem* active_item(std::optional<std::uint64_t> id) {
    const auto found = std::ranges::find_if(active_items, [&](const ActiveItem& item) { return item.id == id; });
    return found == std::end(active_items) ? nullptr : found;
}

DamageParts damage_of(const ActiveItem& item, const AttackerStats& stats) {
    const double grown = static_cast<double>(stats.level - 1) / 17;
    if (item.id == hextech_gunblade) return magic_damage(175 + grown * 78 + 0.3 * stats.ability_power);
    if (item.id == hextech_rocketbelt) return magic_damage(135 + 0.15 * stats.ability_power);
    return physical_damage(item.attack_damage_share * stats.attack_damage);
}

}

bool is_damaging_item_active(const Json& item) { return active_item(item["itemID"].as_u64()) != nullptr; }

std::optional<std::uint64_t> combo_item_in_slot(const Json& player, std::uint64_t slot, bool any_slot) {
    const auto items = player["items"].items();
    const auto here = std::ranges::find_if(items, [&](const Json& item) { return item["slot"].as_u64() == slot; });
    if (here != items.end() && is_damaging_item_active(*here)) return (*here)["itemID"].as_u64();
    return any_slot ? combo_item(player) : std::nullopt;
}

std::optional<std::uint64_t> combo_item(const Json& player) {
    for (const Json& item : player["items"].items())
        if (item["slot"].is_number() && is_damaging_item_active(item)) return item["itemID"].as_u64();
    return {};
}

ItemActive item_active_damage(const Json& player, std::uint64_t slot, bool any_slot, const AttackerStats& stats) {
    using enum ItemActive::Kind;
    const Json& items = player["items"];
    const ActiveItem* item = active_item(combo_item_in_slot(player, slot, any_slot));
    if (!item) {
        const auto may_be_here = [&](const Json& each) {
            const auto place = each["slot"].as_u64();
            return !place || *place == slot;
        };
        return {items.is_array() && std::ranges::none_of(items.items(), may_be_here) ? nothing : other_item, {}, {}};
    }
    if (item->id == titanic_hydra) return {next_attack, item->name, {}};
    if (item->id == hextech_gunblade && (stats.level < 1 || stats.level > 18)) return {other_item, {}, {}};
    return {damage, item->name, damage_of(*item, stats)};
}

}
