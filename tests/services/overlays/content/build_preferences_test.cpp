/*
 * Saves and previews the look of the build overlay and checks the values that come out, what is
 * written to the settings and which windows are told. The fixture notes each message as a line of
 * text, and a test takes the lines away after each step to see only what that step caused. Time
 * comes from a clock moved by hand, so the end of a preview can be checked to the millisecond.
 */
#include "services/overlays/content/build_preferences.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::overlays {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// What loading gives when nothing usable is stored; the expected results below are this with a few
// changes.
const Json usual = parsed(R"({"offsetX":0,"offsetY":0,"scale":1.0,"transparency":58,"displaySeconds":8,
                              "autoGold":false,"autoRecall":false})");

struct BuildPreferencesTest : testing::Test {
    // Hands over the messages noted so far and starts again with none.
    std::vector<std::string> take() { return std::exchange(told, {}); }

    // The order of these members counts: settings needs the folder's path, and preferences holds
    // on to what stands above it, told included.
    test::TemporaryFolder folder;
    ManualClock clock;
    settings::Settings settings{folder.path() / "settings.json", settings::SettingsDocument()};
    Signal style_changed;
    std::vector<std::string> told;
    BuildPreferences preferences{
        settings, clock, style_changed,
        [this](std::string_view window, std::string_view channel, const Json& argument) {
            // Only the scale of the argument is noted, which is enough to tell saved and previewed
            // styles apart.
            told.push_back(fmt::format("{} {} {}", window, channel, argument["scale"].to_text()));
        }};
};

TEST_F(BuildPreferencesTest, KeepEveryValueWithinItsBounds) {
    struct Case {
        const char* patch;
        const char* changes;  // to the usual ones
    };
    // Numbers are rounded and then held within bounds: 1.234 becomes 1.23, 10.6 becomes 11 and a
    // half goes away from zero, -2.5 to -3. 9e300 fits no integer, yet must end at 8192. 19.4 ends
    // at the lower bound 20, and 60 seconds at 15.
    const Case cases[] = {
        {R"({"scale":2})", R"({"scale":1.5})"},
        {R"({"scale":1.234,"offsetX":10.6,"offsetY":-2.5})", R"({"scale":1.23,"offsetX":11,"offsetY":-3})"},
        {R"({"offsetX":-9000,"offsetY":9e300,"scale":0})", R"({"offsetX":-8192,"offsetY":8192,"scale":0.8})"},
        {R"({"transparency":19.4,"displaySeconds":60,"autoGold":true})",
         R"({"transparency":20,"displaySeconds":15,"autoGold":true})"},
    };
    for (const Case& c : cases) {
        // Wipes out what the case before has saved: a text in place of the object counts as
        // nothing stored.
        settings.commit_setting_value("buildOverlay", "none").value();
        EXPECT_EQ(load_build_overlay_preferences(settings), usual);
        EXPECT_EQ(preferences.save_build_overlay_preferences(parsed(c.patch)), changed(usual, c.changes)) << c.patch;
        EXPECT_EQ(load_build_overlay_preferences(settings), changed(usual, c.changes)) << c.patch;
    }
}

TEST_F(BuildPreferencesTest, RefuseWhatTheyDontKnow) {
    // One unknown key or wrong type refuses the whole patch, even with a valid scale beside it. An
    // empty patch is refused too.
    for (const char* patch : {"{}", "[]", "null", R"({"opacity":1})", R"({"scale":1,"opacity":1})", R"({"autoGold":1})",
                              R"({"offsetX":"5"})", R"({"displaySeconds":null})"})
        EXPECT_EQ(preferences.save_build_overlay_preferences(parsed(patch)).error().text(),
                  "invalid_build_overlay_preferences")
            << patch;
    EXPECT_THAT(told, IsEmpty());

    // A folder where the file should be makes saving fail, and after that the old values must
    // still be in force with nobody told.
    std::filesystem::create_directory(folder.path() / "settings.json");
    EXPECT_EQ(preferences.save_build_overlay_preferences(parsed(R"({"scale":1.2})")).error().text(),
              "build_overlay_preferences_save_failed");
    EXPECT_EQ(load_build_overlay_preferences(settings), usual);
    EXPECT_THAT(told, IsEmpty());
}

TEST_F(BuildPreferencesTest, ShowWhatIsTriedOutForHalfAMinute) {
    preferences.save_build_overlay_preferences(parsed(R"({"transparency":30,"scale":1.1})")).value();
    EXPECT_THAT(take(),
                ElementsAre("main build-overlay-preferences-updated 1.1", "overlay-build build-overlay-style 1.1"));
    EXPECT_TRUE(style_changed.take());

    // A preview goes to the overlay alone, not to the main window as a save does.
    preferences.set_build_overlay_preview(parsed(R"({"scale":1.2,"transparency":80})"));
    EXPECT_THAT(take(), ElementsAre("overlay-build build-overlay-style 1.2"));
    // The preview changes the scale but not the transparency, which stays at the saved 30 although
    // 80 was asked for.
    EXPECT_EQ(preferences.build_overlay_style_payload(), parsed(R"({"revision":2,"scale":1.2,"transparency":30})"));
    EXPECT_EQ(load_build_overlay_preferences(settings)["scale"], Json(1.1)) << "nothing is saved yet";

    clock.advance(20s);
    preferences.set_build_overlay_preview(parsed(R"({"scale":1.2,"offsetX":40})"));
    EXPECT_THAT(take(), IsEmpty()) << "it only moves";
    EXPECT_EQ(preferences.effective_build_overlay_preferences()["offsetX"], Json(40));

    // The half minute runs from the first preview: 20 s and 9.999 s leave it one millisecond, and
    // the second preview hasn't prolonged it.
    clock.advance(9999ms);
    preferences.expire_build_overlay_preview();
    EXPECT_TRUE(preferences.is_build_overlay_preview_active());
    clock.advance(1ms);
    preferences.expire_build_overlay_preview();
    EXPECT_FALSE(preferences.is_build_overlay_preview_active());
    // The overlay has to be told the saved style again, or it would keep the scale that was tried
    // out.
    EXPECT_THAT(take(), ElementsAre("overlay-build build-overlay-style 1.1"));
    preferences.clear_build_overlay_preview();
    EXPECT_THAT(take(), IsEmpty());
}

}
}
