/*
 * Reduces an item set to what counts in a comparison. Blocks and items keep their order, so the
 * same items arranged otherwise give another fingerprint.
 */
#include "base/game/item_sets.hpp"
#include <algorithm>
#include "base/game/match_fields.hpp"

namespace tarnivel {

Json item_set_block_fingerprint(const Json& item_set) {
    Json blocks = Json::array();
    for (const Json& block : item_set["blocks"].items()) {
        Json items = Json::array();
        // A count below 1 becomes 1, so 0 and 1 compare as equal.
        for (const Json& item : block["items"].items())
            items.push(Json::object({{"count", std::max<std::int64_t>(lenient_i64(item["count"]), 1)},
                                     {"id", json_trimmed_string(item["id"])}}));
        blocks.push(Json::object({{"items", std::move(items)}, {"type", json_trimmed_string(block["type"])}}));
    }
    return blocks;
}

}
