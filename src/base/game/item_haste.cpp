/*
 * Looks up item haste in a JSON resource that is read on first use and kept, so references into it
 * stay valid.
 */
#include "base/game/item_haste.hpp"
#include "base/core/resources.hpp"

namespace tarnivel {

namespace {

const Json& item_haste_catalog() {
    static const Json catalog = json_resource("game/item_haste.json");
    return catalog;
}

}

std::optional<std::string_view> item_haste_catalog_version() { return item_haste_catalog()["version"].as_text(); }

const Json& item_ability_haste(std::uint64_t item_id) { return item_haste_catalog()["items"][std::to_string(item_id)]; }

}
