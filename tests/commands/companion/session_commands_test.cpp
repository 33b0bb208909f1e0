/*
 * Sends reports to the session and gate commands and reads the state that comes back. What one
 * call stores must show in the answers of later ones.
 */
#include "commands/companion/session_commands.hpp"
#include <gmock/gmock.h>
#include "commands/companion/gate_commands.hpp"
#include "support/commands/command_test.hpp"
#include "support/parsed.hpp"

namespace tarnivel::commands {
namespace {

using SessionCommands = test::CommandTest;

TEST_F(SessionCommands, KeepWhatAPageReportsAndTellItToAll) {
    add_session_commands(registry, context);
    const Json answer = parsed(
        call("companion_session_patch_transport", R"({"payload": {"gatewayCode": "901", "queuePosition": "3"}})"));
    // The phase is derived from the report, and the position sent as the text "3" is kept as a
    // number.
    EXPECT_EQ(answer["session"]["phase"], Json("queueing"));
    EXPECT_EQ(answer["session"]["transportContext"]["queuePosition"], Json(3));
    EXPECT_EQ(parsed(call("companion_session_get_state", "{}")), answer);
}

TEST_F(SessionCommands, ReportWhatHoldsTheCompanionBack) {
    add_gate_commands(registry, context);
    const auto reasons = [&](std::string command, std::string_view payload) {
        const Json answer = parsed(call(std::move(command), fmt::format(R"({{"payload": {}}})", payload)));
        // Comparing the whole list as text also shows that no other reason is in it.
        return answer["railGovernor"]["blockReasons"].to_text();
    };
    EXPECT_EQ(reasons("companion_audio_control_apply", R"({"muted": true, "reason": "menu_quiet_enabled"})"),
              R"(["mute_suspended"])");
    EXPECT_EQ(reasons("companion_audio_control_apply", R"({"muted": false})"), "[]");
    EXPECT_EQ(reasons("companion_availability_patch", R"({"maintenanceActive": true})"), R"(["runtime_suspended"])");
    // A tick without a payload works the reasons out again from what is stored, so maintenance
    // goes on holding the companion back until a patch changes it.
    EXPECT_EQ(reasons("companion_availability_tick", "null"), R"(["runtime_suspended"])");
}

}
}
