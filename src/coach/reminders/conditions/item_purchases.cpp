/*
 * Finds purchases by comparing a player's item counts with those stored under the same key in the
 * previous call. Every call with known items replaces the stored counts, so a change is reported
 * once. Categories that count once in a match have a second, lasting mark beside them.
 */
#include "coach/reminders/conditions/item_purchases.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "coach/reminders/rules/item_catalogue.hpp"

namespace tarnivel::coach {

namespace {

using Items = std::vector<LiveItem>;

// From item id to count
Json inventory_object(const Items& items) {
    Json inventory = Json::object();
    for (const LiveItem& item : items) {
        // Slots with the same id add up, so a second copy shows as a higher count.
        Json& total = inventory.member(std::to_string(item.id));
        total = total.as_u64().value_or(0) + item.count;
    }
    return inventory;
}

bool names_item(const Json& condition, const LiveItem& item) {
    // The first field present decides: category, then id, then part of the name.
    if (const auto category = condition["category"].as_text()) return category_has_item(*category, item.id);
    if (const auto wanted = condition["itemId"].as_u64()) return item.id == *wanted;
    const auto part = condition["nameContains"].as_text();
    return part && item.name.contains(trim(*part));
}

// For categories that count once in a match; whether it was so before.
bool has_held_category(ConditionMemory& memory, const std::string& key, const Json& condition, const Items& items) {
    const std::string_view category = condition["category"].as_text().value_or("");
    if (!category_first_only(category)) return false;
    Json& held = memory.value_memory[key + ":held"];
    // Read before the mark is set, so the item that first fills the category can still be
    // reported.
    const bool was_held = held.as_bool() == true;
    if (std::ranges::any_of(items, [&](const LiveItem& item) { return category_has_item(category, item.id); }))
        held = true;
    return was_held;
}

}

ItemPurchase evaluate_item_condition(ConditionMemory& memory, const std::string& key, const LivePlayer& player,
                                     const Json& condition) {
    if (!player.items) return {};
    // Must run before the early return below: items held at the first look have to set the mark
    // too.
    const bool counts_no_more = has_held_category(memory, key, condition, *player.items);
    Json& remembered = memory.value_memory[key + ":inventory"];
    const Json before = std::exchange(remembered, inventory_object(*player.items));
    if (before.is_null() || counts_no_more || before == remembered) return {Truth::no};

    for (const LiveItem& item : *player.items) {
        const std::string id = std::to_string(item.id);
        const std::uint64_t now = std::as_const(remembered)[id].as_u64().value_or(0);
        // Only growth counts: going from 1 to 2 is a purchase, from 2 to 1 isn't.
        if (now > before[id].as_u64().value_or(0) && names_item(condition, item)) return {Truth::yes, &item};
    }
    return {Truth::no};
}

}
