#include "services/settings/account_identity.hpp"
#include <gmock/gmock.h>

namespace tarnivel::settings {
namespace {

TEST(AccountIdentity, NamesUsersAndAccounts) {
    EXPECT_EQ(user_scope_key_for_identity(" Anna@Example.org "), user_scope_key_for_identity("anna@example.org"));
    EXPECT_EQ(user_scope_key_for_identity("a").size(), 49u);
    EXPECT_EQ(user_scope_key_for_identity(" \t"), guest_scope);
    EXPECT_NE(account_scope_hash("a", "b"), account_scope_hash("b", "a"));
    EXPECT_EQ(session_identity(parse_json(R"({"user":5,"username":"x"})").value()), "");
    EXPECT_EQ(session_identity(parse_json(R"({"username":"x"})").value()), "x");
}

TEST(AccountIdentity, TellsTheRecorderBeforeAChangeShows) {
    struct Guard : IdentityChangeGuard {
        std::vector<std::string> seen;
        std::shared_ptr<void> hold() override { return std::make_shared<int>(); }
        void identity_changes() override { seen.push_back(current_account_key()); }
    } guard;
    set_identity_change_guard(&guard);
    for (const char* puuid : {"", " p1 ", "p1", ""}) set_current_account_puuid(puuid);
    set_identity_change_guard(nullptr);
    EXPECT_THAT(guard.seen, testing::ElementsAre("riot:unbound", "riot:p1"));
    EXPECT_EQ(current_scope_account_key(), "guest:local\x1friot:unbound");
}

}
}
