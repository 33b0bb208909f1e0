#include "services/companion/screen_requests.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"

namespace tarnivel::companion {
namespace {

TEST(ScreenRequests, KnowWhoMayAskForWhat) {
    EXPECT_EQ(parse_screen_action(" OPEN_Picker "), "open_picker");
    EXPECT_FALSE(parse_screen_action("open picker"));
    EXPECT_TRUE(may_ask_for("companion-menu", "open_picker"));
    EXPECT_FALSE(may_ask_for("companion-menu", "start_window_reading"));
    EXPECT_TRUE(may_ask_for("companion-screen-picker", "start_window_reading"));
    EXPECT_FALSE(may_ask_for("companion-pet", "open_picker"));
}

TEST(ScreenRequests, AreCheckedBeforeTheMainWindowHearsOfThem) {
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"start_window_reading", R"({"windowId": " ", "intervalSeconds": 15})", "window_id_required"},
        {"start_window_reading", R"({"windowId": "w", "personaSlot": "x"})", "persona_slot_invalid"},
        {"start_window_reading", R"({"windowId": "w", "intervalSeconds": 15})", "interval_seconds_invalid"},
        {"start_window_reading", R"({"windowId": "w", "roi": {"x": 0, "y": 0}})", "roi_invalid"},
        {"start_window_reading", R"({"windowId": "w", "roi": {"x": 0.95, "y": -1, "width": 0.5, "height": 0.01}})",
         R"({"intervalSeconds":10,"nativeHandle":"","personaSlot":"viviro","prompt":"","roi":{"height":0.08,"width":0.5,"x":0.5,"y":0.0},"targetTitle":"","windowId":"w"})"},
        {"start_screen_observation", "{}", "screen_observation_persona_not_supported"},
        {"start_screen_observation", R"({"personaSlot": "general_default", "sourceId": "window:1"})",
         "display_source_id_invalid"},
        {"start_screen_observation", R"({"personaSlot": "general_default", "sourceId": "Native-Display:x"})",
         R"({"personaSlot":"general_default","sourceId":"Native-Display:x","sourceTitle":"主屏幕"})"},
        {"stop_window_reading", R"({"windowId": "w"})", "{}"},
    };
    for (const auto& [action, details, expected] : cases) {
        const auto normalized = normalize_screen_details(action, parsed(details));
        EXPECT_EQ(normalized ? normalized->to_text() : normalized.error().text(), expected) << details;
    }
}

TEST(ScreenRequests, AreClaimedAndCompletedOnceWithinAMinute) {
    ManualClock clock;
    ScreenRequests requests(clock);
    const auto add = [&] {
        const auto added = requests.add("stop_window_reading", "companion-menu", parsed(R"({"a": 1})"));
        return added ? std::string(*(*added)["requestId"].as_text()) : added.error().text();
    };
    const auto claim = [&](const std::string& id) {
        const auto claimed = requests.claim(id);
        return claimed ? (*claimed)["a"].to_text() : claimed.error().text();
    };
    const auto complete = [&](const std::string& id) {
        const auto done = requests.complete(id, true, "");
        return done ? done->source_window : done.error().text();
    };
    const std::string first = add();
    EXPECT_EQ(complete(first), "request_not_claimed");
    EXPECT_EQ(claim(first), "1");
    EXPECT_EQ(claim(first), "request_already_claimed");
    clock.advance(60s);
    EXPECT_EQ(complete(first), "companion-menu");
    EXPECT_EQ(complete(first), "request_not_pending");

    const std::string late = add();
    clock.advance(61s);
    EXPECT_EQ(claim(late), "request_not_pending");

    std::vector<std::string> ids;
    for (int i = 0; i < 33; ++i) ids.push_back(add());
    EXPECT_EQ(claim(ids[0]), "request_not_pending") << "the newest 32 are kept";
    for (int i = 1; i < 33; ++i) EXPECT_EQ(claim(ids[static_cast<std::size_t>(i)]), "1");
    EXPECT_EQ(add(), "screen_control_pending_capacity");
}

}
}
