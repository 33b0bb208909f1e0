/*
 * Checks the assumed movement speed of a player against the item data in the sources, so that new
 * or changed boots can't be forgotten in the code.
 */
#include "base/game/roster_details.hpp"
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

// Who wears late boots isn't barefoot.
TEST(Boots, AreAsFastAsTheGameSays) {
    const Json source = parsed(read_file(test::source_folder() / "resources/sources/items.json").value());
    int pairs = 0;
    for (const auto& [id, item] : source["items"].members()) {
        const auto speed = item["stats"]["moveSpeed"].as_f64();
        // Map 11 is the Rift. Longer ids and 1111 are left out, as they aren't boots to compare.
        const bool is_sold_on_the_rift = item["maps"].to_text().contains("11") && id.size() == 4 && id != "1111";
        if (!speed || !is_sold_on_the_rift) continue;
        const LivePlayer player{.items = std::vector{LiveItem{.id = *parse_u64(id)}}};
        // 345 is the speed without boots. An item with 45 has to give 390.
        EXPECT_EQ(assumed_move_speed(player), 345 + *speed) << id;
        ++pairs;
    }
    // Without this the test would pass if the filter let nothing through.
    EXPECT_GT(pairs, 10);
}

}
}
