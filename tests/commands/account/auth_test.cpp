/*
 * Checks how sign-in tokens are stored, confirmed by the backend and shared with pages. The
 * scripted backend's answer decides the user and the privileges, and a failed check either keeps
 * an earlier confirmation or leaves the session unverified. Calls go through the command registry
 * or the inbound message handler, and the tests compare the returned JSON, the stored authSession
 * and the events. The session carries over from call to call within a test, so the order of
 * answers and calls is part of what is tested.
 */
#include "commands/account/auth.hpp"
#include <gmock/gmock.h>
#include <future>
#include "base/core/codecs.hpp"
#include "commands/account/token_check.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/release_channel.hpp"
#include "support/commands/command_test.hpp"
#include "support/net/scripted_http.hpp"
#include "support/parsed.hpp"

namespace tarnivel::commands {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

std::string token_of(std::string_view user) {
    // token_of("Ada") carries {"sub":"Ada"} in its middle part, as URL-safe Base64 without
    // padding. The parts around it are plain words, so the subject is all there is to read.
    const std::string claims = Json::object({{"sub", user}}).to_text();
    return "head." + to_base64(claims, Base64::url_safe, false) + ".signature";
}

struct AuthCommands : test::CommandTest {
    std::shared_ptr<test::ScriptedHttp> backend = std::make_shared<test::ScriptedHttp>();
    const std::string user_check =
        fmt::format("GET {}/api/users/me?scope=client_shell", settings::compiled_api_base_url());
    settings::AuthSession session{settings, clock};
    bridge::InboundMessages inbound{context};
    std::vector<std::string> replies;
    bridge::InboundPeer peer{.reply = [this](std::string text) { replies.push_back(std::move(text)); }};

    AuthCommands() {
        add_auth_commands(registry, context, session);
        add_token_messages(inbound, context, session);
        application.managed().manage(std::shared_ptr<HttpClient>(backend));
    }
    // The user scope is set through a free function and would outlast the fixture, so it is reset
    // for the next test.
    ~AuthCommands() override { settings::set_current_user_scope(""); }

    // The page's own claim is always mallory. A stored Ada must therefore come from the token or
    // the backend, and a stored mallory shows that the page's word was used.
    std::string persist(std::string_view token) {
        return call("auth_persist_session",
                    Json::object({{"payload", Json::object({{"token", token}, {"user", "mallory"}})}}).to_text());
    }
    Json stored() const { return *settings.read_setting_value("authSession"); }
};

constexpr const char* verified = R"({"authorityVerified":true,"success":true})";
constexpr const char* unverified = R"({"authorityVerified":false,"success":true})";

TEST_F(AuthCommands, GiveAUserWhatTheBackendConfirms) {
    const std::string ada = token_of("Ada");
    // The name is stored without its trailing space, and the role is trimmed and lowercased to
    // admin.
    backend->answer(user_check, parsed(R"({"username":"Ada ","role":" Admin ","tester":true,"voice_policy":{"a":1}})"));
    EXPECT_EQ(persist(ada), verified);
    EXPECT_THAT(backend->seen().back().headers, testing::Contains(testing::Pair("Authorization", "Bearer " + ada)));
    EXPECT_EQ(stored()["user"], Json("Ada"));
    EXPECT_EQ(stored()["role"], Json("admin"));
    EXPECT_THAT(take_events(), ElementsAre(testing::AllOf(testing::StartsWith("auth-session-updated"),
                                                          testing::HasSubstr(R"("user":"Ada")"),
                                                          testing::Not(testing::HasSubstr(ada)))));

    backend->answer(user_check, Json(), 503);  // it can't say: what it said holds
    clock.advance(5s);
    EXPECT_EQ(persist(ada), verified);
    EXPECT_EQ(stored()["role"], Json("admin"));
    EXPECT_EQ(stored()["savedAt"], Json(clock.unix_ms()));
    // The save time moved on by 5 s while the time of the confirmation stayed, so a verdict that
    // was kept can be told from a fresh one.
    EXPECT_NE(stored()["authorityVerifiedAt"], stored()["savedAt"]);

    // Unlike the 503, a 401 is a verdict on the token: role and tester are withdrawn, though the
    // name stays Ada.
    backend->answer(user_check, Json(), 401);
    EXPECT_EQ(persist(ada), unverified);
    EXPECT_EQ(stored()["user"], Json("Ada"));
    EXPECT_EQ(stored()["role"], Json("user"));
    EXPECT_EQ(stored()["tester"], Json(false));

    backend->fail(user_check, http_failure::connect);  // another token was never confirmed
    EXPECT_EQ(persist("opaque"), unverified);
    EXPECT_EQ(stored()["user"], Json("mallory"));
}

TEST_F(AuthCommands, AGoodSignInStandsWithoutPrivilegesUntilItIsConfirmed) {
    backend->answer(fmt::format("POST {}/api/auth/login", settings::compiled_api_base_url()),
                    Json::object({{"token", token_of("Ada")}, {"user", Json::object({{"username", "Ada"}})}}));
    const auto sign_in = [&](const Json& second_answer, int status) {
        // Clearing first keeps a confirmation from the previous round out of this one. That is why
        // a 503 gives unverified here, while in the test above it left the stored confirmation in
        // force.
        EXPECT_EQ(call("auth_clear_session"), R"({"success":true})");
        backend->answer(user_check, second_answer, status);
        return call("auth_sign_in", R"({"payload":{"identifier":"Ada","password":""}})");
    };
    // The name differs in case from the subject Ada in the token, and that is enough to withhold
    // the admin role.
    EXPECT_EQ(sign_in(parsed(R"({"username":"ada","role":"admin"})"), 200), unverified);
    EXPECT_EQ(stored()["user"], Json("Ada"));
    EXPECT_EQ(stored()["role"], Json("user"));
    EXPECT_EQ(sign_in({}, 503), unverified);
    EXPECT_EQ(sign_in(parsed(R"({"username":"Ada"})"), 200), verified);
}

TEST_F(AuthCommands, ASignOutDuringTheCheckStands) {
    backend->hold(user_check);
    // The held check blocks persist, so it needs a thread of its own. A deferred launch would not
    // start before get(), and wait_for would see no request.
    auto late = std::async(std::launch::async, [&] { return persist("t1"); });
    // The sign-out has to fall between the request and its answer; before the request, there would
    // be no check for it to overtake.
    ASSERT_TRUE(backend->wait_for(user_check));
    session.clear_auth_session().value();
    backend->answer(user_check, parsed(R"({"username":"Ada"})"));
    EXPECT_EQ(late.get(), R"({"authorityVerified":false,"stale":true,"success":false})");
    EXPECT_TRUE(stored().is_null());
    EXPECT_THAT(take_events(), IsEmpty());
    EXPECT_EQ(persist(" "), R"({"cleared":true,"success":false})");
}

TEST_F(AuthCommands, ANewTokenOfTheSameUserIsNoOtherUser) {
    int others = 0;
    // The count is 1 after t1, when Ada first appears, and still 1 after t2.
    session.user_changed.add([&] { ++others; });
    for (const char* token : {"t1", "t2"}) {
        backend->answer(user_check, parsed(R"({"username":"Ada"})"));
        EXPECT_EQ(persist(token), verified);
        EXPECT_EQ(others, 1);
    }
}

TEST(ClientShellAuthority, IsReadWithCare) {
    struct Case {
        const char* answer;
        const char* outcome;
    };
    // username wins over user, and a username that is not text is an error rather than a reason to
    // read user. In the same way debug_tools_allowed wins over debugToolsAllowed, even when false.
    // A role of 7 becomes user and a tester of "yes" counts as false, since neither has the right
    // type.
    const Case cases[] = {
        {R"({"user":"Ada"})", "Ada user"},
        {R"({"username":"Ada","user":"Bea","role":7,"debug_tools_allowed":false,"debugToolsAllowed":true})",
         "Ada user"},
        {R"({"username":"Ada","debugToolsAllowed":true,"betaDebugTools":true,"tester":"yes"})", "Ada user debug beta"},
        {R"({"username":7,"user":"Ada"})", "client shell authority response omitted username"},
        {R"({"username":" "})", "client shell authority response omitted username"},
        {"[]", "client shell authority response omitted username"},
        {R"({"username":"ada"})", "client shell authority subject mismatch"},
    };
    for (const Case& c : cases) {
        const auto read = parse_client_shell_authority(parsed(c.answer), token_of("Ada"));
        const std::string outcome =
            !read ? read.error().text()
                  : fmt::format("{} {}{}{}{}", read->user, read->role, read->debug_tools_allowed ? " debug" : "",
                                read->beta_debug_tools ? " beta" : "", read->tester ? " tester" : "");
        EXPECT_EQ(outcome, c.outcome) << c.answer;
    }
}

TEST_F(AuthCommands, TellThePagesTheToken) {
    EXPECT_EQ(call("auth_request_token_sync"), R"({"hasToken":false,"success":true})");
    EXPECT_THAT(take_events(), IsEmpty());
    EXPECT_THAT(call("auth_sync_token_to_runtime", R"({"token":" t1 "})"), testing::HasSubstr(R"("token":"t1")"));
    EXPECT_EQ(call("auth_request_token_sync"), R"({"hasToken":true,"success":true})");
    EXPECT_EQ(call("auth_sync_token_to_runtime", R"({"token":""})"), "null");
    // The event tells whether there is a token, not what it is. The first request found none and
    // sent nothing; the two syncs and the second request sent one each.
    EXPECT_THAT(take_events(), ElementsAre("token-updated true", "token-updated true", "token-updated false"));
    EXPECT_EQ(call("auth_clear_session"), R"({"success":true})");
    EXPECT_EQ(call("auth_read_session"), "null");
}

TEST_F(AuthCommands, RememberALogin) {
    EXPECT_EQ(call("auth_persist_remembered_login", R"({"payload":{"identifier":" ada ","savedAt":3}})"),
              R"({"success":true})");
    EXPECT_EQ(call("auth_read_remembered_login"), R"({"identifier":"ada","savedAt":3})");
    // A payload that is not an object is reported as an error and also removes the login stored
    // before.
    EXPECT_EQ(call("auth_persist_remembered_login", R"({"payload":7})"),
              R"({"cleared":true,"error":"invalid_payload","success":false})");
    EXPECT_EQ(call("auth_read_remembered_login"), "null");
}

TEST_F(AuthCommands, LetOnlyTrustedClientsSeeTheToken) {
    session.sync_session_token("t1").value();
    // For these senders the ask gets no reply and t2 is not stored: the first answer to own_page
    // below is still t1.
    for (const auto sender : {bridge::Sender::visitor, bridge::Sender::program}) {
        peer.sender = sender;
        inbound.handle_inbound_message(R"({"type":"ASK_FOR_TOKEN"})", peer);
        inbound.handle_inbound_message(R"({"type":"BROADCAST_TOKEN","token":"t2"})", peer);
    }
    EXPECT_THAT(replies, IsEmpty());
    EXPECT_THAT(take_events(), IsEmpty());

    peer.sender = bridge::Sender::own_page;
    for (const char* text : {R"({"type":"ASK_FOR_TOKEN"})", R"({"type":"BROADCAST_TOKEN","data":{"token":"t2"}})",
                             R"({"type":"BROADCAST_TOKEN","token":" t3 "})", R"({"type":"ASK_FOR_TOKEN"})"})
        inbound.handle_inbound_message(text, peer);
    // The last ask gets t3 without its spaces, and the two broadcasts before it raised one event
    // between them.
    EXPECT_THAT(replies, ElementsAre(R"({"token":"t1","type":"BROADCAST_TOKEN"})",
                                     R"({"token":"t3","type":"BROADCAST_TOKEN"})"));
    EXPECT_THAT(take_events(), ElementsAre("token-updated true"));
}

}
}
