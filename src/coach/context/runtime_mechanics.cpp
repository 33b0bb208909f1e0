#include "coach/context/runtime_mechanics.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/sorted_lists.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_identity.hpp"

namespace tarnivel::coach {

namespace {

bool is_usable(const Json& document) {
    return document["schemaVersion"].as_text() == "runtime_mechanics_v1" &&
           document["currentMatchAuthority"].as_bool() == false && document["champions"].is_object() &&
           document["items"].is_object() &&
           document["sources"]["champions"]["review_scope"].as_text() ==
               "source_provenance_and_allowlisted_static_fields_only";
}

std::uint64_t item_id(const Json& item) {
    const Json* id = first_member(item, {"itemID", "itemId", "id"});
    if (!id) return 0;
    const auto text = id->as_text();
    return (text ? parse_u64(*text) : id->as_u64()).value_or(0);
}

// How many of it the player has; nothing for figures that can't be
std::optional<std::uint64_t> count_of(const Json& item) {
    const Json* count = item.find("count");
    const std::uint64_t number = count ? count->as_u64().value_or(0) : 1;
    return number >= 1 && number <= 100 ? std::optional(number) : std::nullopt;
}

struct Totals {
    std::uint64_t completed = 0, gold = 0;

    // False for an item that isn't known well enough.
    bool add(const Json& item, const Json& record) {
        const std::string_view kind = record["kind"].as_text().value_or("");
        const auto price = record["totalGold"].as_u64(), count = count_of(item);
        if (!price || !count) return false;
        if (kind == "utility" || kind == "consumable") return true;
        if (kind != "boots" && kind != "starter" && kind != "component" && kind != "completed") return false;
        gold += *count * *price;
        if (kind == "completed") completed += *count;
        return true;
    }
};

}

const Json& runtime_mechanics_catalogue() {
    static const Json catalogue = [] {
        Json document = json_resource("game/runtime_mechanics.json");
        return is_usable(document) ? document : Json();
    }();
    return catalogue;
}

const Json& item_catalogue_entry(std::uint64_t item_id) {
    return runtime_mechanics_catalogue()["items"][std::to_string(item_id)];
}

std::optional<std::string_view> champion_resource_type(std::string_view name) {
    const Json& champions = runtime_mechanics_catalogue()["champions"];
    const std::string key = to_lower(champion_key_from_localization_key(trim(name)));
    if (const auto type = champions[key].as_text()) return type;
    const auto canonical = canonical_champion_key(name);
    return canonical ? champions[ascii_lower(*canonical)].as_text() : std::nullopt;
}

Json player_item_mechanics(const Json& player) {
    const Json& catalogue = runtime_mechanics_catalogue();
    const bool is_observed = player["items"].is_array();
    std::vector<std::uint64_t> ids, equipment, unknown;
    Totals totals;
    for (const Json& item : player["items"].items()) {
        const std::uint64_t id = item_id(item);
        const Json& record = item_catalogue_entry(id);
        const auto kind = record["kind"].as_text();
        ids.push_back(id);
        if (kind != "utility" && kind != "consumable") equipment.push_back(id);
        if (!totals.add(item, record)) unknown.push_back(id);
    }
    for (auto* list : {&ids, &equipment}) std::ranges::sort(*list);
    sort_and_unite(unknown);

    const bool available = is_observed && catalogue["items"].is_object() && unknown.empty();
    return Json::object({{"available", available},
                         {"completedCount", available ? Json(totals.completed) : Json()},
                         {"nominalValue", available ? Json(totals.gold) : Json()},
                         {"unknownIds", unknown},
                         {"itemIds", ids},
                         {"equipmentChangeIds", equipment},
                         {"inventoryObserved", is_observed},
                         {"sourceVersion", catalogue["sourceVersion"]},
                         {"currentMatchAuthority", false}});
}

}
