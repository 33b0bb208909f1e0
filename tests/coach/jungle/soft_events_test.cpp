/*
 * Checks that points and the trade mark are written to a soft event wherever there is an object to
 * hold them, with the seconds under both spellings.
 */
#include "coach/jungle/soft_events.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(SoftEvents, CarryPointsAndWhyTheyCount) {
    Json event = parsed(R"({"domain": {"points": 1}, "evidence": {}})");
    set_soft_event_points(event, "控下一组三只巢虫 +10分", 10);
    mark_resource_trade_attribution(event, 0);
    EXPECT_EQ(event, parsed(R"({"label": "控下一组三只巢虫 +10分", "points": 10, "domain": {"points": 10},
        "evidence": {"resourceTradeWindowSec": 0.0, "resource_trade_window_sec": 0.0,
                     "resourceTradeAttribution": true, "resource_trade_attribution": true}})"));

    // Here domain is a text and evidence a list, so both stay as they are; only the label and the
    // points at the top are written.
    Json bare = parsed(R"({"domain": "x", "evidence": []})");
    set_soft_event_points(bare, "a", -1);
    mark_resource_trade_attribution(bare, 5);
    EXPECT_EQ(bare, parsed(R"({"label": "a", "points": -1, "domain": "x", "evidence": []})"));
}

}
}
