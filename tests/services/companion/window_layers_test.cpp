/*
 * Checks where put_in_layers puts the companion's windows around a game's window. The fixture
 * opens three windows on the scripted desktop and adds the game as a window of another program;
 * the tests pass a list of wanted layers, then read the report, the window fields or the log of
 * steps.
 */
#include "services/companion/window_layers.hpp"
#include <gmock/gmock.h>
#include "services/companion/scripted_companion_desktop.hpp"

namespace tarnivel::companion {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Below 100, so the scripted desktop knows it only because it is in others.
constexpr WindowId game = 7;

class WindowLayers : public testing::Test {
protected:
    WindowLayers() {
        for (const char* label : {"companion-pet", "companion-input", "companion-menu"})
            desktop.windows[label].visible = true;
        desktop.others = {game};
    }
    static std::vector<WantedLayer> below() {
        // The anchor stands second, so the order of this list can't be the order of work: the
        // fallbacks come back as pet, input, menu.
        return {{.label = "companion-menu", .always_on_top = false, .below_game = true},
                {.label = "companion-pet", .is_anchor = true, .always_on_top = false, .below_game = true},
                {.label = "companion-input", .always_on_top = false, .below_game = true}};
    }
    ScriptedCompanionDesktop desktop;
};

TEST_F(WindowLayers, ALargeGameHasTheFigureBelowItAndThePanelsBelowThat) {
    const LayerReport report = put_in_layers(desktop, below(), game);
    EXPECT_EQ(report.status(), "applied");
    EXPECT_EQ(report.below_game, 1u);
    EXPECT_EQ(report.below_anchor, 2u);
    EXPECT_EQ(desktop.at(pet).below, game);
    // The panels go below the figure's own handle and not the game's, so the figure stays above
    // them.
    EXPECT_EQ(desktop.at("companion-menu").below, desktop.native_handle(pet));
    EXPECT_FALSE(desktop.at("companion-input").on_top);
}

TEST_F(WindowLayers, WithoutTheGamesWindowTheyAreAtLeastNotOnTop) {
    // Either no game window is given, or one with id 8, which doesn't exist on this desktop.
    for (const auto& other : {std::optional<WindowId>(), std::optional<WindowId>(8)}) {
        const LayerReport report = put_in_layers(desktop, below(), other);
        EXPECT_EQ(report.status(), "partial");
        EXPECT_THAT(report.fallbacks, ElementsAre("companion-pet", "companion-input", "companion-menu"));
        EXPECT_FALSE(desktop.at(pet).on_top);
    }
}

TEST_F(WindowLayers, AfterTheGameTheyAreOnTopAgain) {
    put_in_layers(desktop, below(), game);
    const std::vector<WantedLayer> floating{{.label = "companion-pet", .is_anchor = true}, {.label = "companion-menu"}};
    EXPECT_EQ(put_in_layers(desktop, floating, {}).applied, 2u);
    EXPECT_TRUE(desktop.at(pet).on_top);
    // Empties the log, so what is in done afterwards comes from the second call alone. With each
    // window in place already it takes no step.
    desktop.take();
    EXPECT_EQ(put_in_layers(desktop, floating, {}).status(), "unchanged");
    EXPECT_THAT(desktop.done, IsEmpty());

    // Puts the figure out of place first; otherwise "top pet" would never be tried and nothing
    // could be refused.
    desktop.at(pet).on_top = false;
    desktop.failing = "top pet";
    const LayerReport refused = put_in_layers(desktop, floating, {});
    EXPECT_EQ(refused.status(), "failed");
    EXPECT_THAT(refused.failed, ElementsAre("companion-pet"));
}

TEST_F(WindowLayers, TellWhatIsMissing) {
    EXPECT_EQ(put_in_layers(desktop, {}, game).status(), "idle");
    const LayerReport report = put_in_layers(
        desktop,
        {{.label = "companion-pet"}, {.label = "companion-pet", .always_on_top = false}, {.label = "companion-x"}}, {});
    EXPECT_EQ(report.targets, 2u) << "each window once";
    EXPECT_THAT(report.missing, ElementsAre("companion-x"));
    EXPECT_EQ(report.status(), "partial");
}

}
}
