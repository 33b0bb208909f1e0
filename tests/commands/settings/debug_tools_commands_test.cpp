#include "commands/settings/debug_tools_commands.hpp"
#include "services/overlays/windows/window_factory.hpp"
#include "support/commands/command_test.hpp"

namespace tarnivel::commands {
namespace {

struct DebugToolsCommands : test::CommandTest {
    DebugToolsCommands() {
        application.managed().lend(factory);
        add_debug_tools_commands(registry, context);
    }
    void sign_in(std::string_view session) {
        settings.commit_setting_value("authSession", parse_json(session).value()).value();
    }

    overlays::WindowFactory factory{context, {.is_launcher_active = [] { return false; }}};
};

TEST_F(DebugToolsCommands, ChangeNothingForOthers) {
    sign_in(R"({"user":" somebody "})");
    EXPECT_EQ(call("settings_save_debug_tools_config", R"({"payload":{"debugModeEnabled":true}})"),
              R"({"allowed":false,"debugModeEnabled":false,"error":"forbidden","lcuProbeEnabled":false,)"
              R"("lcuProbeFilePath":"","minimapDebugOverlayEnabled":false,"success":false,"username":"somebody"})");
    EXPECT_EQ(parse_json(call("settings_save_minimap_debug_overlay_enabled", R"({"payload":{"enabled":true}})"))
                  .value()["enabled"],
              Json(false));
    EXPECT_FALSE(settings.read_setting_value("minimapDebugOverlay"));
}

TEST_F(DebugToolsCommands, AnswerWithWhatHoldsNow) {
    // {"sub":" tester "}
    sign_in(R"({"authorityVerified":true,"authoritySource":"server_users_me","tester":true,"user":"other",)"
            R"("token":"a.eyJzdWIiOiIgdGVzdGVyICJ9.c"})");
    const std::string tools = R"({"allowed":true,"debugModeEnabled":true,"lcuProbeEnabled":true,"lcuProbeFilePath":"",)"
                              R"("minimapDebugOverlayEnabled":false,"questRawCaptureEnabled":false,)";
    EXPECT_EQ(call("settings_save_debug_tools_config",
                   R"({"payload":{"debugModeEnabled":true,"lcuProbeEnabled":true,"questRawCaptureEnabled":1}})"),
              tools + R"("success":true,"username":"tester"})");
    EXPECT_EQ(call("settings_get_debug_tools_state"), tools + R"("username":"tester"})");

    call("settings_save_minimap_debug_overlay_enabled", R"({"payload":{"enabled":true}})");
    EXPECT_EQ(call("settings_get_minimap_debug_overlay_state"),
              R"({"allowed":true,"enabled":true,"username":"tester"})");
    call("settings_save_minimap_debug_overlay_enabled", R"({"payload":[]})");
    EXPECT_EQ(parse_json(call("settings_get_debug_tools_state")).value()["lcuProbeEnabled"], Json(false));
    EXPECT_EQ(call("settings_save_debug_tools_config", R"({"payload":[]})"), "expected object payload, got array");
}

}
}
