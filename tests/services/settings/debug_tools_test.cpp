/*
 * Covers the chain from the stored session to the debug tools: debug_tools_authorized judges
 * authSession, and read_debug_tools reports the switches in minimapDebugOverlay only for a session
 * that passes. The fixture commits both values into a settings file in a temporary folder, so a
 * test can change one and leave the other. The store functions are checked by what they leave in
 * the same document.
 */
#include "services/settings/debug_tools.hpp"
#include <gtest/gtest.h>
#include "services/settings/beta_coach_features.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::settings {
namespace {

struct DebugToolsTest : testing::Test {
    test::TemporaryFolder folder;
    Settings settings{folder.path() / "settings.json", SettingsDocument()};

    void set(std::string_view key, std::string_view value) {
        settings.commit_setting_value(key, parse_json(value).value()).value();
    }
    void sign_in_tester() {
        set("authSession", R"({"authorityVerified":true,"authoritySource":"server_users_me","tester":true})");
    }
};

TEST_F(DebugToolsTest, AreForThoseWhomTheBackendHasConfirmed) {
    struct Case {
        const char* session;
        bool allowed;
    };
    // Permission takes a boolean authorityVerified, the source server_users_me and a boolean flag,
    // either beside them or inside a user object. The text "true", the number 1 and a user that is
    // plain text don't count.
    const Case cases[] = {
        {"null", false},
        {R"({"authorityVerified":true,"authoritySource":"server_users_me","betaDebugTools":true})", true},
        {R"({"authorityVerified":true,"authoritySource":"server_users_me","user":{"tester":true}})", true},
        {R"({"authorityVerified":true,"authoritySource":"server_users_me","user":"tester"})", false},
        {R"({"authorityVerified":true,"authoritySource":"server_users_me","tester":1})", false},
        {R"({"authorityVerified":true,"authoritySource":"local","tester":true})", false},
        {R"({"authorityVerified":"true","authoritySource":"server_users_me","tester":true})", false},
    };
    for (const Case& c : cases) {
        set("authSession", c.session);
        EXPECT_EQ(debug_tools_authorized(settings), c.allowed) << c.session;
    }
}

TEST_F(DebugToolsTest, AreOffWithoutDebugModeAndAfterSigningOut) {
    sign_in_tester();
    set("minimapDebugOverlay", R"({"debugModeEnabled":true,"enabled":true,"quest_raw_capture_enabled":true})");
    // The value mixes spellings: quest_raw_capture_enabled is read like questRawCaptureEnabled,
    // and enabled stands for the overlay while minimapDebugOverlayEnabled is absent.
    EXPECT_EQ(read_debug_tools(settings),
              (DebugTools{.debug_mode = true, .minimap_overlay = true, .raw_capture = true}));
    EXPECT_TRUE(quest_debug_flags(settings));

    set("minimapDebugOverlay",
        R"({"debugModeEnabled":true,"minimapDebugOverlayEnabled":false,"enabled":true,"questRawCaptureEnabled":true})");
    EXPECT_FALSE(read_debug_tools(settings).minimap_overlay) << "the newer key counts";

    set("authSession", "null");
    // The switches are still on in the document. Only the session has gone, so permission has to
    // be asked at each read and not just when storing.
    EXPECT_EQ(read_debug_tools(settings), DebugTools());
    EXPECT_FALSE(quest_debug_flags(settings));
}

TEST_F(DebugToolsTest, KeepWhatTheyDontKnow) {
    sign_in_tester();
    set("minimapDebugOverlay", R"({"future":7,"lcuProbeEnabled":true})");
    // Nothing has set debugModeEnabled yet; switching the overlay on brings debug mode with it,
    // while the stored probe switch stays.
    store_minimap_overlay(settings, true).value();
    EXPECT_EQ(read_debug_tools(settings),
              (DebugTools{.debug_mode = true, .minimap_overlay = true, .client_probe = true}));
    // debug_mode is left out and so false, which makes the store write false for the overlay and
    // raw capture although both are asked for. The unknown member future survives.
    store_debug_tools(settings, {.minimap_overlay = true, .raw_capture = true}).value();
    EXPECT_EQ((*settings.read_setting_value("minimapDebugOverlay")).to_text(),
              R"({"debugModeEnabled":false,"enabled":false,"future":7,"lcuProbeEnabled":false,)"
              R"("minimapDebugOverlayEnabled":false,"questRawCaptureEnabled":false})");
}

}
}
