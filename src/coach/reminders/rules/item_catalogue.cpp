/*
 * Answers questions about items, by number or by name, from two resource tables and the embedded
 * prices. The item table is loaded once. The categories are worked out from it on first use, by
 * testing the items against each category's match, and kept as sets of numbers, so that later
 * questions about a category are plain lookups. Names and kinds come straight from the item table,
 * whose keys are the numbers written as text.
 */
#include "coach/reminders/rules/item_catalogue.hpp"
#include <algorithm>
#include <map>
#include <set>
#include <string>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "coach/context/runtime_mechanics.hpp"
#include "coach/facts/item_prices.hpp"

namespace tarnivel::coach {

namespace {

const Json& document() {
    static const Json catalogue = json_resource("reminders/item_catalogue.json");
    return catalogue;
}
const Json& item_catalogue() { return document()["items"]; }

bool has_element(const Json& list, const Json& element) {
    return std::ranges::find(list.items(), element) != list.items().end();
}

// A key that the match lacks asks for nothing, so an empty match takes in every item. The keys
// given must all fit: with both `kinds` and `stat`, an item of a listed kind that doesn't give the
// stat stays out.
bool matches_category(const Json& match, std::uint64_t id, const Json& item) {
    const auto flag = match["flag"].as_text();
    return (!match.contains("itemIds") || has_element(match["itemIds"], id)) &&
           (!flag || item[*flag].as_bool() == true) &&
           (!match.contains("group") || has_element(item["groups"], match["group"])) &&
           (!match.contains("kinds") || has_element(match["kinds"], item["kind"])) &&
           (!match.contains("stat") || has_element(item["gives"], match["stat"]));
}

struct ItemCategory {
    std::string chinese_name;
    std::set<std::uint64_t> items;
    bool is_first_only = false;
};

using ItemCategories = std::map<std::string, ItemCategory, std::less<>>;
const ItemCategories& item_categories() {
    static const auto categories = [] {
        ItemCategories found;
        const Json table = json_resource("reminders/item_categories.json");
        for (const auto& [key, category] : table["categories"].members()) {
            ItemCategory& members = found[key];
            // Kept as a string of its own, since the table is gone once the categories are built.
            members.chinese_name = text_of(category["zh"]);
            members.is_first_only = category["firstOnly"].as_bool() == true;
            for (const auto& [number, item] : item_catalogue().members())
                if (const auto id = parse_u64(number); id && matches_category(category["match"], *id, item))
                    members.items.insert(*id);
        }
        return found;
    }();
    return categories;
}

const ItemCategory* category_of(std::string_view name) {
    const auto found = item_categories().find(name);
    return found == item_categories().end() ? nullptr : &found->second;
}

}

std::optional<std::string_view> item_display_name(std::uint64_t id, bool is_english) {
    const auto name = item_catalogue()[std::to_string(id)][is_english ? "nameEn" : "name"].as_text();
    return name && !name->empty() ? name : std::nullopt;
}

// `name` is compared as written, `nameEn` without regard to case. An empty part is found in any
// name.
bool is_in_item_name(std::string_view part) {
    return std::ranges::any_of(item_catalogue().members(), [&](const Json::Member& item) {
        return text_of(item.value["name"]).contains(part) ||
               ascii_lower(text_of(item.value["nameEn"])).contains(ascii_lower(part));
    });
}

std::string_view item_kind(std::uint64_t id) {
    return item_catalogue()[std::to_string(id)]["kind"].as_text().value_or("");
}

const Json& item_catalogue_version() { return document()["version"]; }

bool is_key_item(std::uint64_t id) {
    constexpr std::uint64_t zhonya = 3157, guardian_angel = 3026, locket = 3190, mikael = 3222, sterak = 3053;
    return id == zhonya || id == guardian_angel || id == locket || id == mikael || id == sterak;
}

bool is_finished_item(std::uint64_t id) {
    // Being "completed" isn't enough: the price must be known and reach this, so 1999 fails and
    // 2000 passes. Without a price catalogue no item is finished.
    constexpr std::int64_t least_gold = 2000;
    const ItemPrices& catalog = embedded_item_price_catalog();
    if (!catalog || item_kind(id) != "completed") return false;
    const auto price = catalog->prices.find(id);
    return price != catalog->prices.end() && price->second >= least_gold;
}

bool is_announced_item(std::uint64_t id) {
    return is_key_item(id) || (is_finished_item(id) && item_catalogue_entry(id)["notificationFinal"].as_bool() == true);
}

bool is_item_category(std::string_view name) { return category_of(name); }

std::optional<std::string_view> item_category_called(std::string_view chinese_name) {
    // The result points at a key of the map, which lives as long as the program. If two categories
    // had the same Chinese name, the one whose key sorts first would win.
    for (const auto& [name, category] : item_categories())
        if (category.chinese_name == chinese_name) return name;
    return {};
}

bool category_has_item(std::string_view category, std::uint64_t id) {
    const ItemCategory* found = category_of(category);
    return found && found->items.contains(id);
}

bool category_first_only(std::string_view category) {
    const ItemCategory* found = category_of(category);
    return found && found->is_first_only;
}

}
