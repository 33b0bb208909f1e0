/*
 * Checks which account is taken for the current player, namely the connected client's or else the
 * last one remembered for the signed-in user, and how its id becomes the key for stored data.
 */
#include "services/match_history/current_player.hpp"
#include <gtest/gtest.h>
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_data.hpp"
#include "services/match_store/connected_accounts.hpp"
#include "services/settings/account_identity.hpp"
#include "support/client_link/running_link.hpp"

namespace tarnivel::match_history {
namespace {

TEST(CurrentPlayer, IsTheConnectedOneElseTheLastOfThisPerson) {
    lcu::ScriptedLink program;
    const test::CapturedLog quiet;
    settings::set_current_user_scope("me");
    match_store::remember_last_connected_account(program.tasks, settings::current_user_scope_key(),
                                                 Json::object({{"puuid", "p-9"}}));
    // The account is remembered by a task in the background. Without the wait, the case "no
    // client" could look before p-9 is stored.
    ASSERT_TRUE(program.wait_until([&] { return program.tasks.running().empty(); }));

    struct Case {
        const char *name, *summoner, *user;
        bool connected;
        const char* expected;
    };
    // A connected client without a name gives an empty id and not p-9, which might be somebody
    // else's. p-9 was remembered for "me", so neither "you" nor a signed-out user gets it.
    const Case cases[] = {
        {"connected", " p-1 ", "me", true, "p-1"}, {"connected, not named yet", "", "me", true, ""},
        {"no client", "", "me", false, "p-9"},     {"another person", "", "you", false, ""},
        {"signed out", "", "", false, ""},
    };
    for (const Case& c : cases) {
        settings::set_current_user_scope(c.user);
        bridge::set_current_lcu_connection(program.bridge,
                                           c.connected ? std::optional(program.connection) : std::nullopt);
        lcu::set_current_summoner(program.bridge, Json::object({{"puuid", c.summoner}}));
        EXPECT_EQ(resolve_current_puuid(program.bridge), c.expected) << c.name;
    }
    // The user scope belongs to the whole process, so it is cleared for later tests.
    settings::set_current_user_scope("");
}

TEST(CurrentPlayer, HasOneKeyForWhatIsStored) {
    // Blanks are trimmed and the prefix is added just once, so both spellings reach the same data.
    // A blank id gets a fixed key.
    const std::pair<const char*, const char*> cases[] = {
        {" abc ", "riot:abc"}, {"riot:abc", "riot:abc"}, {"  ", "legacy:unbound"}};
    for (const auto& [puuid, key] : cases) EXPECT_EQ(stored_account_key(puuid), key);
}

}
}
