/*
 * Checks that the build overlay's preferences are read and changed from the main window, with one
 * preferences object shared by the commands and the test.
 */
#include "commands/overlay/build_overlay_commands.hpp"
#include "services/overlays/content/build_preferences.hpp"
#include "support/commands/command_test.hpp"

namespace tarnivel::commands {

struct BuildOverlayCommands : test::CommandTest {
    // The last argument is a callback that accepts anything and does nothing, as no listener is
    // needed here.
    overlays::BuildPreferences preferences{settings, clock, state.scoreboard_key_notify, [](auto&&...) {}};
    BuildOverlayCommands() { add_build_overlay_commands(registry, settings, preferences); }
};

TEST_F(BuildOverlayCommands, AnswerTheMainWindowAlone) {
    const std::string changed =
        R"({"autoGold":false,"autoRecall":false,"displaySeconds":8,"offsetX":0,"offsetY":0,"scale":1.2,"transparency":58})";
    EXPECT_EQ(call("build_overlay_update_preferences", R"({"payload":{"scale":1.2}})"), changed);
    // A preview changes what is shown for the moment. The stored scale of 1.2 must still be what
    // the command reports.
    preferences.set_build_overlay_preview(parse_json(R"({"scale":1.5})").value());
    EXPECT_EQ(call("build_overlay_get_preferences"), changed);
    // An update without a single preference is an error and not a silent success.
    EXPECT_EQ(call("build_overlay_update_preferences", R"({"payload":{}})"), "invalid_build_overlay_preferences");
    EXPECT_EQ(call("build_overlay_get_preferences", "{}", "overlay-build"), "build_overlay_not_allowed");
    EXPECT_EQ(call("build_overlay_update_preferences", R"({"payload":{"scale":1}})", "overlay-build"),
              "build_overlay_not_allowed");
}

}
