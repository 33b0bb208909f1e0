#include "coach/context/status_variants.hpp"
#include <gtest/gtest.h>
#include <vector>

namespace tarnivel::coach {
namespace {

TEST(StatusVariants, TheGateThatWeighsMostNamesTheReason) {
    using Gates = std::vector<std::string_view>;
    struct Case {
        Gates blocked, missing;
        std::string_view gate, key;
    };
    const Case cases[] = {
        {{"wave_hp_mass", "self_resource"},
         {},
         "self_resource",
         "trade_copy.{role}.short_trade.blocked.self_resource.{lane}"},
        {{},
         {"self_health", "nearby_entrance_visibility"},
         "nearby_entrance_visibility",
         "trade_copy.{role}.short_trade.missing.nearby_entrance_visibility.{lane}"},
        {{"safe_entry"}, {"opponent_health"}, "", ""},
        {{}, {}, "", ""},
    };
    for (const Case& c : cases) {
        const auto found = trade_copy_key(c.blocked, c.missing).value_or(TradeCopyKey());
        EXPECT_EQ(found.gate, c.gate);
        EXPECT_EQ(found.key, c.key);
    }
}

}
}
