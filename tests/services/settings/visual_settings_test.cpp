/*
 * Sends patches to VisualSettings and checks both what is stored under activeVisualConfig and what
 * the changed signal tells its listeners. The fixture turns each signal into a short text, so that
 * a test can compare a whole list of them. Tests call start first, since neither object exists
 * before it. The later tests cover refused patches, the toggle and a file that can't be written.
 */
#include "services/settings/visual_settings.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::settings {
namespace {

struct VisualSettingsTest : testing::Test {
    test::TemporaryFolder folder;
    std::unique_ptr<Settings> settings;
    // It works on the Settings above through a reference, so it is declared after them and
    // destroyed before them.
    std::unique_ptr<VisualSettings> visuals;
    std::vector<std::string> changes;

    void start(std::string_view document) {
        settings = std::make_unique<Settings>(folder.path() / "settings.json", SettingsDocument(parsed(document)));
        visuals = std::make_unique<VisualSettings>(*settings);
        visuals->changed.add([this](const VisualChange& change) {
            // The source comes first, then a word for each thing that changed. smooth_mode is
            // optional and has three states: without a value it adds no word, otherwise it says
            // which way the mode went.
            std::string text(change.source);
            if (change.rift_companion_voice) text += " rift";
            if (change.mayhem_companion_voice) text += " mayhem";
            if (change.smooth_mode) text += *change.smooth_mode ? " smooth" : " not smooth";
            if (change.mayhem_capture_engine) text += " engine";
            changes.push_back(text);
        });
    }
    // Gives "null" as long as nothing has been stored under this key.
    std::string stored() const { return (*settings->read_setting_value("activeVisualConfig")).to_text(); }
};

TEST_F(VisualSettingsTest, MergesAPatch) {
    struct Case {
        const char* name;
        // This is the whole document and not just the visual part, because older settings under
        // visuals and the policy under aiFeaturePolicy also affect the outcome.
        const char* before;
        const char* patch;
        // Only what is stored. The returned config also has mayhemCompanionVoiceAvailable, which
        // isn't stored even if a patch brings it.
        const char* after;
        const char* change;
    };
    // Surfaces are merged one level down: a gets x 5 and keeps y 2, b was no object and is
    // replaced, and c is dropped because 4 is no object. A voice setting brings in the older
    // volume of 30, or coachVoiceEnabled and a volume of 50 where there is nothing older. Smooth
    // mode is announced only if it differs from before. The Mayhem voice is stored in both
    // companion cases but announced only where the policy has mayhemCompanionV2.
    const Case cases[] = {
        {"no look at the older settings without a voice", R"({"visuals":{"volume":30}})", R"({"volume":40})",
         R"({"volume":40})", "settings"},
        {"a voice begins with them", R"({"visuals":{"volume":30}})", R"({"coachVoiceEnabled":false})",
         R"({"coachVoiceEnabled":false,"volume":30})", "settings"},
        {"surfaces one by one", R"({"activeVisualConfig":{"overlaySurfaceVisuals":{"a":{"x":1,"y":2},"b":3}}})",
         R"({"overlaySurfaceVisuals":{"a":{"x":5},"b":{"z":1},"c":4}})",
         R"({"overlaySurfaceVisuals":{"a":{"x":5,"y":2},"b":{"z":1}}})", "settings"},
        {"surfaces that are none", R"({"activeVisualConfig":{"overlaySurfaceVisuals":{"a":{}}}})",
         R"({"overlaySurfaceVisuals":[1],"mayhemCompanionVoiceAvailable":true})",
         R"({"overlaySurfaceVisuals":{"a":{}}})", "settings"},
        {"nothing", R"({"activeVisualConfig":{"volume":1}})", "null", R"({"volume":1})", "settings"},
        {"smooth mode", "{}", R"({"smoothModeEnabled":true})", R"({"smoothModeEnabled":true})", "settings smooth"},
        {"smooth mode as it was", R"({"activeVisualConfig":{"smoothModeEnabled":true}})",
         R"({"smoothModeEnabled":true})", R"({"smoothModeEnabled":true})", "settings"},
        {"a companion's voice", R"({"activeVisualConfig":{"coachVoiceEnabled":true,"volume":1}})",
         R"({"riftCompanionVoiceEnabled":true,"mayhemCompanionVoiceEnabled":true})",
         R"({"coachVoiceEnabled":true,"mayhemCompanionVoiceEnabled":true,"riftCompanionVoiceEnabled":true,"volume":1})",
         "settings rift"},
        {"the other companion, where there is one", R"({"aiFeaturePolicy":{"mayhemCompanionV2":true}})",
         R"({"mayhemCompanionVoiceEnabled":true})",
         R"({"coachVoiceEnabled":true,"mayhemCompanionVoiceEnabled":true,"volume":50})", "settings mayhem"},
        {"the way of capturing", "{}", R"({"mayhemOcrEngine":" GDI "})", R"({"mayhemOcrEngine":" GDI "})",
         "settings engine"},
    };
    for (const Case& c : cases) {
        start(c.before);
        const auto config = visuals->apply_settings_update(parsed(c.patch));
        ASSERT_TRUE(config) << c.name;
        EXPECT_TRUE(config->contains("mayhemCompanionVoiceAvailable")) << c.name;
        EXPECT_EQ(stored(), c.after) << c.name;
        // Exactly one signal is expected for each update, even for the null patch that changes
        // nothing.
        EXPECT_EQ(changes, std::vector<std::string>{c.change}) << c.name;
        changes.clear();
    }
}

TEST_F(VisualSettingsTest, RefusesWhatItCannotUse) {
    start(R"({"activeVisualConfig":{"volume":1}})");
    // In the first patch both voices are wrong and the Mayhem one is named, so it is checked
    // first. The volume of 2 in the second patch must not be stored, since one bad value refuses
    // the whole patch.
    for (const auto& [patch, error] :
         {std::pair(R"({"mayhemCompanionVoiceEnabled":"on","riftCompanionVoiceEnabled":1})",
                    "invalid Mayhem companion voice preference"),
          {R"({"riftCompanionVoiceEnabled":null,"volume":2})", "invalid Rift companion voice preference"},
          {"[]", "expected object payload, got array"}})
        EXPECT_EQ(visuals->apply_settings_update(parsed(patch)).error().text(), error);
    EXPECT_EQ(stored(), R"({"volume":1})");
    EXPECT_TRUE(changes.empty());
}

TEST_F(VisualSettingsTest, TogglesSmoothMode) {
    start("{}");
    ASSERT_TRUE(visuals->toggle_smooth_mode());
    // The second call has to start from what the first one stored, so it switches the mode off
    // again.
    ASSERT_TRUE(visuals->toggle_smooth_mode());
    EXPECT_EQ(changes, (std::vector<std::string>{"shortcut smooth", "shortcut not smooth"}));
}

// What can't be saved: how the program runs stays as it was, but a volume is heard at once.
TEST_F(VisualSettingsTest, AFailedWriteChangesNothingThatMatters) {
    start("{}");
    // A directory with something in it can't be replaced by a file, so from here on writes fail.
    std::filesystem::create_directories(folder.path() / "settings.json" / "in the way");
    EXPECT_FALSE(visuals->apply_settings_update(parsed(R"({"smoothModeEnabled":true})")));
    EXPECT_EQ(stored(), "null");
    // The volume of 7 stays in memory although the call reports a failure, while the smooth mode
    // above left nothing behind. Neither of them is announced to the listeners.
    EXPECT_FALSE(visuals->apply_settings_update(parsed(R"({"volume":7})")));
    EXPECT_EQ(stored(), R"({"volume":7})");
    EXPECT_TRUE(changes.empty());
}

}
}
