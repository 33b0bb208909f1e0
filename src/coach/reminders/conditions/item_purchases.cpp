#include "coach/reminders/conditions/item_purchases.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "coach/reminders/rules/item_catalogue.hpp"

namespace tarnivel::coach {

namespace {

// From item id to count; nothing when an item can't be told.
std::optional<Json> inventory_object(const Json& items) {
    if (!items.is_array()) return {};
    Json inventory = Json::object();
    for (const Json& item : items.items()) {
        const auto id = item["itemID"].as_u64();
        if (!id) return {};
        Json& total = inventory.member(std::to_string(*id));
        total = total.as_f64().value_or(0) + item["count"].as_f64().value_or(1);
    }
    return inventory;
}

bool names_item(const Json& condition, const Json& item) {
    const std::uint64_t id = item["itemID"].as_u64().value_or(0);
    if (const auto category = condition["category"].as_text()) return category_has_item(*category, id);
    if (const auto wanted = condition["itemId"].as_u64()) return id == *wanted;
    const auto part = condition["nameContains"].as_text();
    return part && item["displayName"].as_text().value_or("").contains(trim(*part));
}

// For categories that count once in a match; whether it was so before.
bool has_held_category(ConditionMemory& memory, const std::string& key, const Json& condition, const Json& items) {
    const std::string_view category = condition["category"].as_text().value_or("");
    if (!category_first_only(category)) return false;
    Json& held = memory.value_memory[key + ":held"];
    const bool was_held = held.as_bool() == true;
    const auto belongs = [&](const Json& item) {
        return category_has_item(category, item["itemID"].as_u64().value_or(0));
    };
    if (std::ranges::any_of(items.items(), belongs)) held = true;
    return was_held;
}

}

ItemPurchase evaluate_item_condition(ConditionMemory& memory, const std::string& key, const Json& player,
                                     const Json& condition) {
    const Json& items = player["items"];
    auto inventory = inventory_object(items);
    if (!inventory) return {};
    const bool counts_no_more = has_held_category(memory, key, condition, items);
    Json& remembered = memory.value_memory[key + ":inventory"];
    const Json before = std::exchange(remembered, std::move(*inventory));
    if (before.is_null() || counts_no_more || before == remembered) return {Truth::no};

    for (const Json& item : items.items()) {
        const std::string id = std::to_string(item["itemID"].as_u64().value_or(0));
        const double now = std::as_const(remembered)[id].as_f64().value_or(0);
        if (now > before[id].as_f64().value_or(0) && names_item(condition, item)) return {Truth::yes, &item};
    }
    return {Truth::no};
}

}
