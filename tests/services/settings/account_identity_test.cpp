/*
 * Checks the keys under which data is kept for users and game accounts, how stored match keys are
 * read, and when a guard hears of a change of account.
 */
#include "services/settings/account_identity.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"

namespace tarnivel::settings {
namespace {

TEST(AccountIdentity, NamesUsersAndAccounts) {
    EXPECT_EQ(user_scope_key_for_identity(" Anna@Example.org "), user_scope_key_for_identity("anna@example.org"));
    EXPECT_EQ(user_scope_key_for_identity("a").size(), 49u);
    EXPECT_EQ(user_scope_key_for_identity(" \t"), guest_scope);
    EXPECT_NE(account_scope_hash("a", "b"), account_scope_hash("b", "a"));
    // A user that is not text gives no name at all, and the username beside it is not used
    // instead.
    EXPECT_EQ(session_identity(parse_json(R"({"user":5,"username":"x"})").value()), "");
    EXPECT_EQ(session_identity(parse_json(R"({"username":"x"})").value()), "x");
}

TEST(AccountIdentity, ReadsMatchKeysInBothForms) {
    const MatchKey key{"guest:local", "riot:p1", 7};
    EXPECT_EQ(read_match_key(parsed(R"({"game_id":7,"user":"guest:local","account":"riot:p1"})")), key);
    EXPECT_EQ(read_match_key(parsed(R"(["guest:local","riot:p1",7])")), key);
    for (const char* record : {R"({"user":"a","account":"b"})", R"({"user":"a","account":"b","game_id":"7"})",
                               R"(["a","b"])", R"(["a","b",7,8])", R"(["a",7,"b"])", "7"})
        EXPECT_FALSE(read_match_key(parsed(record))) << record;
}

TEST(AccountIdentity, TellsTheRecorderBeforeAChangeShows) {
    struct Guard : IdentityChangeGuard {
        std::vector<std::string> seen;
        std::shared_ptr<void> hold() override { return std::make_shared<int>(); }
        // Notes the key in force during the call, which must still be the old one.
        void identity_changes() override { seen.push_back(current_account_key()); }
    } guard;
    set_identity_change_guard(&guard);
    // Trimmed, these are "", "p1", "p1" and "", so only the second and the last change anything,
    // and the guard hears twice.
    for (const char* puuid : {"", " p1 ", "p1", ""}) set_current_account_puuid(puuid);
    // The guard lives on this stack and must be taken out before it is gone.
    set_identity_change_guard(nullptr);
    EXPECT_THAT(guard.seen, testing::ElementsAre("riot:unbound", "riot:p1"));
    EXPECT_EQ(current_scope_account_key(), "guest:local\x1friot:unbound");
}

}
}
