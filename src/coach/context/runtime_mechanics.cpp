/*
 * Looks up champions and items in a bundled catalogue and sums up a player's inventory from it.
 * The catalogue is loaded and checked once; if it fails the check it is null, lookups find nothing
 * and the sums are withheld. player_item_mechanics() feeds each item to Totals::add(), whose
 * answer decides whether the sums can be told at all.
 */
#include "coach/context/runtime_mechanics.hpp"
#include <algorithm>
#include <span>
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

struct Totals {
    std::uint64_t completed = 0, gold = 0;

    // False for an item that isn't known well enough.
    bool add(const LiveItem& item, const Json& record) {
        const std::string_view kind = record["kind"].as_text().value_or("");
        const auto price = record["totalGold"].as_u64();
        // The price is checked before the kind, so even a consumable without one counts as
        // unknown.
        if (!price) return false;
        // Known, but left out of both sums.
        if (kind == "utility" || kind == "consumable") return true;
        if (kind != "boots" && kind != "starter" && kind != "component" && kind != "completed") return false;
        // Stacks count in full: two components at 350 add 700 gold and nothing to the completed
        // items.
        gold += item.count * *price;
        if (kind == "completed") completed += item.count;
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
    // The text belongs to the static catalogue, so the returned view stays valid. The canonical
    // name is tried only when the key made from the given name finds nothing.
    if (const auto type = champions[key].as_text()) return type;
    const auto canonical = canonical_champion_key(name);
    return canonical ? champions[ascii_lower(*canonical)].as_text() : std::nullopt;
}

Json player_item_mechanics(const LivePlayer& player) {
    const Json& catalogue = runtime_mechanics_catalogue();
    std::vector<std::uint64_t> ids, equipment, unknown;
    Totals totals;
    for (const LiveItem& item : player.items ? std::span(*player.items) : std::span<const LiveItem>()) {
        const Json& record = item_catalogue_entry(item.id);
        const auto kind = record["kind"].as_text();
        ids.push_back(item.id);
        // An item without a record has no kind and is therefore listed as equipment too.
        if (kind != "utility" && kind != "consumable") equipment.push_back(item.id);
        if (!totals.add(item, record)) unknown.push_back(item.id);
    }
    // Sorted, so that moving items between slots changes nothing, while items held twice stay
    // listed twice.
    for (auto* list : {&ids, &equipment}) std::ranges::sort(*list);
    sort_and_unite(unknown);

    // One unknown item is enough to withhold both sums, since they would come out too low. An
    // observed but empty inventory is available, with sums of 0.
    const bool available = player.items && catalogue["items"].is_object() && unknown.empty();
    return Json::object({{"available", available},
                         {"completedCount", available ? Json(totals.completed) : Json()},
                         {"nominalValue", available ? Json(totals.gold) : Json()},
                         {"unknownIds", unknown},
                         {"itemIds", ids},
                         {"equipmentChangeIds", equipment},
                         {"inventoryObserved", player.items.has_value()},
                         {"sourceVersion", catalogue["sourceVersion"]},
                         {"currentMatchAuthority", false}});
}

}
