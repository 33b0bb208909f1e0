/*
 * Runs the referral commands against the settings code beneath them: one pairs the player's ID
 * with the machine's hash, the others read and use up a code left by the installer.
 */
#include "commands/account/referral.hpp"
#include "base/core/atomic_file.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/settings/referral.hpp"
#include "support/commands/command_test.hpp"

namespace tarnivel::commands {
namespace {

struct ReferralCommands : test::CommandTest {
    ReferralCommands() { add_referral_commands(registry, state); }
};

TEST_F(ReferralCommands, NameTheAccountAndTheMachine) {
    // The spaces must be gone from the answer. The lock lasts for this statement only, so it's
    // released before the command runs.
    state.inner.lock()->current_summoner = Json::object({{"puuid", " p-1 "}});
    const std::string machine = settings::referral_device_proof({}).machine_guid_hash;
    EXPECT_EQ(call("referral_device_proof"), fmt::format(R"({{"machine_guid_hash":"{}","puuid":"p-1"}})", machine));
}

TEST_F(ReferralCommands, GiveTheInstallersCodeUntilItIsConsumed) {
    EXPECT_EQ(call("referral_read_install_ref"), R"("")");
    // Only the first line counts, and in lower case, so this reads as "friend-7".
    ASSERT_TRUE(replace_file(settings::install_ref_path().value(), "Friend-7\r\nmore"));
    EXPECT_EQ(call("referral_read_install_ref"), R"("friend-7")");
    EXPECT_EQ(call("referral_consume_install_ref"), "null");
    EXPECT_EQ(call("referral_read_install_ref"), R"("")");
    EXPECT_EQ(call("referral_consume_install_ref"), "null");
}

}
}
