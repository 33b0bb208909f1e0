#include "services/companion/pointer_policy.hpp"
#include <gmock/gmock.h>
#include <cmath>
#include "services/companion/scripted_companion_desktop.hpp"
#include "support/parsed.hpp"

namespace tarnivel::companion {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(InteractiveRegions, KeepWhatCanBeRight) {
    const InteractiveRegion usual{.id = "a", .kind = "b", .x = 1, .y = 2, .width = 3, .height = 4};
    const auto changed = [&](auto change) {
        InteractiveRegion region = usual;
        change(region);
        const auto kept = sanitize_interactive_regions({region});
        return kept.empty() ? std::nullopt : std::optional(kept.front());
    };
    EXPECT_EQ(changed([](auto&) {}), usual);
    EXPECT_FALSE(changed([](auto& region) { region.width = 0.5; }));
    EXPECT_FALSE(changed([](auto& region) { region.height = INFINITY; }));
    EXPECT_FALSE(changed([](auto& region) { region.x = NAN; }));
    EXPECT_FALSE(changed([](auto& region) { region.id = "  "; }));
    EXPECT_EQ(changed([](auto& region) { region.x = -500; })->x, -200);
    EXPECT_EQ(changed([](auto& region) { region.y = 3000; })->y, 2400);
    EXPECT_EQ(changed([](auto& region) { region.width = 5000; })->width, 2400);
    EXPECT_EQ(changed([](auto& region) { region.padding = 60; })->padding, 48);
    EXPECT_EQ(changed([](auto& region) { region.padding = -3; })->padding, 0);
    EXPECT_EQ(changed([](auto& region) { region.kind = " " + std::string(60, 'k'); })->kind, std::string(48, 'k'));

    std::vector<InteractiveRegion> many(31, usual);
    many.front().id = "";
    EXPECT_EQ(sanitize_interactive_regions(std::move(many)).size(), 24u);
}

class PointerPolicyTest : public testing::Test {
protected:
    PointerPolicyTest() { desktop.windows["companion-pet"] = {.rect = {1000, 500, 300, 460}, .visible = true}; }

    Json report() {
        Json result = Json::object();
        policy.add_to(result);
        return result;
    }
    std::string mode() { return std::string(*report()["hitTestMode"].as_text()); }
    std::string reason() { return std::string(*report()["lastSwitchReason"].as_text()); }
    ScriptedCompanionDesktop::Window& window() { return desktop.at(pet); }

    const InteractiveRegion figure{.id = "figure", .kind = "body", .x = 50, .y = 100, .width = 200, .height = 300};
    ScriptedCompanionDesktop desktop;
    PointerPolicy policy{desktop};
};

TEST_F(PointerPolicyTest, ClicksGoThroughWhereTheFigureLeavesItsWindowEmpty) {
    policy.take_regions().value();
    EXPECT_EQ(reason(), "no_regions");
    policy.update({.regions = {figure}}).value();
    EXPECT_THAT(window().clickable, ElementsAre(Bounds{38, 88, 224, 324}));
    EXPECT_THAT(*window().seen, ElementsAre(Bounds{50, 100, 200, 300}));

    const std::tuple<std::optional<LogicalPosition>, const char*, bool> cases[] = {
        {{{1038, 700}}, "cursor_inside_region", false},
        {{{1037, 700}}, "cursor_outside_regions", true},
        {{}, "cursor_unavailable", false},
    };
    for (const auto& [mouse, expected, through] : cases) {
        desktop.mouse = mouse;
        EXPECT_EQ(reason(), expected);
        EXPECT_EQ(report()["pointerIgnored"], Json(through)) << expected;
        EXPECT_EQ(report()["wholeWindowClickThroughEnabled"], Json(false));
    }
}

TEST_F(PointerPolicyTest, WhoeverMovesTheFigureHoldsAllOfItUntilItsPageReports) {
    policy.take_regions().value();
    policy.update({.regions = {figure}, .reason = " drawn "}).value();
    policy.hold("native_drag_started");
    EXPECT_THAT(window().clickable, IsEmpty());
    EXPECT_EQ(reason(), "force_interactive");
    EXPECT_EQ(mode(), "region-rect-gated");
    policy.update({.regions = {figure}}).value();
    EXPECT_EQ(window().clickable.size(), 1u);

    policy.let_everything_through().value();
    EXPECT_TRUE(window().click_through);
    EXPECT_EQ(mode(), "whole-window-click-through");
    policy.hold();
    EXPECT_FALSE(window().click_through);
    EXPECT_EQ(mode(), "interactive");
    EXPECT_EQ(reason(), "whole_window_click_through_enabled");
}

TEST_F(PointerPolicyTest, AWindowThatRefusesLeavesItAsItWas) {
    policy.let_everything_through().value();
    desktop.failing = "mouse pet";
    EXPECT_EQ(policy.take_everything("close_restore").error().message(),
              "restore companion native window pointer events");
    EXPECT_EQ(mode(), "whole-window-click-through");
}

}
}
