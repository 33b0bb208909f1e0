#include "commands/companion/session_commands.hpp"
#include <gmock/gmock.h>
#include "support/commands/command_test.hpp"
#include "support/parsed.hpp"

namespace tarnivel::commands {
namespace {

using SessionCommands = test::CommandTest;

TEST_F(SessionCommands, KeepWhatAPageReportsAndTellItToAll) {
    add_session_commands(registry, context);
    const Json answer = parsed(
        call("companion_session_patch_transport", R"({"payload": {"gatewayCode": "901", "queuePosition": "3"}})"));
    EXPECT_EQ(answer["session"]["phase"], Json("queueing"));
    EXPECT_EQ(answer["session"]["transportContext"]["queuePosition"], Json(3));
    EXPECT_EQ(parsed(call("companion_session_get_state", "{}")), answer);
}

}
}
