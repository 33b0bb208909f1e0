#include "commands/account/auth.hpp"
#include <gmock/gmock.h>
#include "support/commands/command_test.hpp"

namespace tarnivel::commands {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct AuthCommands : test::CommandTest {
    settings::AuthSession session{settings, clock};
    bridge::InboundMessages inbound{context};
    std::vector<std::string> replies;
    bridge::InboundPeer peer{.reply = [this](std::string text) { replies.push_back(std::move(text)); }};

    AuthCommands() {
        add_auth_commands(registry, context, session);
        add_token_messages(inbound, context, session);
    }
};

TEST_F(AuthCommands, TellThePagesTheToken) {
    EXPECT_EQ(call("auth_request_token_sync"), R"({"hasToken":false,"success":true})");
    EXPECT_THAT(take_events(), IsEmpty());
    EXPECT_THAT(call("auth_sync_token_to_runtime", R"({"token":" t1 "})"), testing::HasSubstr(R"("token":"t1")"));
    EXPECT_EQ(call("auth_request_token_sync"), R"({"hasToken":true,"success":true})");
    EXPECT_EQ(call("auth_sync_token_to_runtime", R"({"token":""})"), "null");
    EXPECT_THAT(take_events(), ElementsAre("token-updated true", "token-updated true", "token-updated false"));
    EXPECT_EQ(call("auth_clear_session"), R"({"success":true})");
    EXPECT_EQ(call("auth_read_session"), "null");
}

TEST_F(AuthCommands, RememberALogin) {
    EXPECT_EQ(call("auth_persist_remembered_login", R"({"payload":{"identifier":" ada ","savedAt":3}})"),
              R"({"success":true})");
    EXPECT_EQ(call("auth_read_remembered_login"), R"({"identifier":"ada","savedAt":3})");
    EXPECT_EQ(call("auth_persist_remembered_login", R"({"payload":7})"),
              R"({"cleared":true,"error":"invalid_payload","success":false})");
    EXPECT_EQ(call("auth_read_remembered_login"), "null");
}

TEST_F(AuthCommands, LetOnlyTrustedClientsSeeTheToken) {
    session.sync_session_token("t1").value();
    inbound.handle_inbound_message(R"({"type":"ASK_FOR_TOKEN"})", peer);
    inbound.handle_inbound_message(R"({"type":"BROADCAST_TOKEN","token":"t2"})", peer);
    EXPECT_THAT(replies, IsEmpty());
    EXPECT_THAT(take_events(), IsEmpty());

    peer.authenticated = true;
    for (const char* text : {R"({"type":"ASK_FOR_TOKEN"})", R"({"type":"BROADCAST_TOKEN","data":{"token":"t2"}})",
                             R"({"type":"BROADCAST_TOKEN","token":" t3 "})", R"({"type":"ASK_FOR_TOKEN"})"})
        inbound.handle_inbound_message(text, peer);
    EXPECT_THAT(replies, ElementsAre(R"({"token":"t1","type":"BROADCAST_TOKEN"})",
                                     R"({"token":"t3","type":"BROADCAST_TOKEN"})"));
    EXPECT_THAT(take_events(), ElementsAre("token-updated true"));
}

}
}
