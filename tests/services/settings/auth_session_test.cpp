/*
 * Checks how a session token becomes a stored session, a user scope and news for listeners. The
 * first tests cover what can be read from a token alone, the fixture's tests what is written to
 * the settings, and the last one a remembered login. Storing a new token resets what the old one
 * was allowed to do, while storing the same one keeps it if it was confirmed. Listeners come in
 * two groups, one called before the user scope changes and one after.
 */
#include "services/settings/auth_session.hpp"
#include <gmock/gmock.h>
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "services/settings/account_identity.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::settings {
namespace {

using testing::ElementsAre;

// Only the middle part matters to these tests, so head and signature are plain words. The claims
// are encoded without padding, as tokens have them.
std::string token_of(std::string_view claims) {
    return "head." + to_base64(claims, Base64::url_safe, false) + ".signature";
}

struct AuthSessionTest : testing::Test {
    test::TemporaryFolder folder;
    ManualClock clock{1'000};
    Settings settings{folder.path() / "settings.json", SettingsDocument()};
    AuthSession session{settings, clock};
    std::vector<std::string> heard;

    void SetUp() override {
        // Each call is noted with the tokens and the first five letters of the user scope at that
        // moment, which shows whether the scope had changed yet.
        const auto note = [this](const char* who) {
            return [this, who](const AuthChange& change) {
                heard.push_back(fmt::format("{} {}->{} {}", who, change.token_before.value_or("none"),
                                            change.token.value_or("none"), current_user_scope_key().substr(0, 5)));
            };
        };
        session.shell.add(note("shell"));
        session.changed.add(note("changed"));
    }
    // The user scope is not part of the fixture and would carry over into the next test.
    void TearDown() override { set_current_user_scope(""); }
    Json stored(const char* key) const { return *settings.read_setting_value(key); }
};

TEST(TokenSubject, NamesTheUserOrNobody) {
    EXPECT_EQ(token_subject(token_of(R"({"sub":" ada "})")), "ada");
    EXPECT_EQ(token_subject("x." + to_base64(R"({"sub":"b"})", Base64::url_safe, false)), "b");
    // The last case is valid but for its padding: 13 bytes of claims encode with two equals signs
    // at the end, and these are refused.
    for (const std::string& none :
         {std::string("plain"), std::string("a..b"), std::string("a.%%.b"), token_of(R"({"sub":7})"),
          token_of("no json"), "a." + to_base64(R"({"sub":"bob"})", Base64::url_safe, true) + ".c"})
        EXPECT_EQ(token_subject(none), "") << none;
    EXPECT_EQ(session_user_name(" eve ", "plain"), "eve");
}

TEST(AuthIdentityDigest, OutlivesATokenThatNamesItsUser) {
    const std::string ada = R"({"sub":"abc","exp":1})", later = R"({"sub":"abc","exp":2})";
    // The digest covers a JSON text that says whether a subject or a whole token was used, so the
    // two kinds cannot be confused. With a subject, a later exp changes nothing.
    EXPECT_EQ(auth_identity_digest(token_of(ada), "p1"), sha256_hex(R"([["subject","abc"],"p1"])"));
    EXPECT_EQ(auth_identity_digest(token_of(ada), "p1"), auth_identity_digest(token_of(later), "p1"));
    // Without a subject the token goes in as it is, with its leading space. A blank token or
    // account gives no digest.
    EXPECT_EQ(auth_identity_digest(" plain", "p1"), sha256_hex(R"([["token"," plain"],"p1"])"));
    EXPECT_EQ(auth_identity_digest("plain", " "), std::nullopt);
    EXPECT_EQ(auth_identity_digest(" ", "p1"), std::nullopt);
}

TEST_F(AuthSessionTest, ANewTokenHasNoPrivileges) {
    settings
        .store_setting_value("authSession", parsed(R"({"token":"t0","user":"ada","apiBase":"https://x",
        "role":"admin","tester":true,"authorityVerified":true,"voicePolicy":1})"))
        .value();
    // The user and the address stay, but the admin role, the tester flag and the confirmation were
    // tied to t0 and fall back to their lowest values.
    EXPECT_EQ(session.sync_session_token(" t1 ").value(), parsed(R"({"token":"t1","user":"ada","voicePolicy":null,
        "apiBase":"https://x","role":"user","debugToolsAllowed":false,"betaDebugTools":false,"tester":false,
        "authorityVerified":false,"authoritySource":"unverified","authorityVerifiedAt":null,"savedAt":1000})"));
    EXPECT_EQ(session.read_auth_session()["token"], Json("t1"));
}

TEST_F(AuthSessionTest, TheSameTokenKeepsConfirmedOnes) {
    const Json confirmed = parsed(R"({"token":"t0","user":"ada","apiBase":7,"role":"coach","tester":true,
        "debugToolsAllowed":"yes","authorityVerified":true,"authorityVerifiedAt":5,"voicePolicy":{"a":1}})");
    settings.store_setting_value("authSession", confirmed).value();
    const Json synced = session.sync_session_token("t0").value();
    // Values of the wrong type are not kept even for a confirmed session: "yes" becomes false and
    // the address 7 becomes empty.
    EXPECT_EQ(synced, parsed(R"({"token":"t0","user":"ada","voicePolicy":{"a":1},"apiBase":"","role":"coach",
        "debugToolsAllowed":false,"betaDebugTools":false,"tester":true,"authorityVerified":true,
        "authoritySource":"server_users_me","authorityVerifiedAt":5,"savedAt":1000})"));

    Json unproved = confirmed;
    // The text "true" is no confirmation, so the role coach is lost although the token is the
    // same.
    unproved.set("authorityVerified", "true");
    settings.store_setting_value("authSession", unproved).value();
    EXPECT_EQ(session.sync_session_token("t0").value()["role"], Json("user"));
}

TEST_F(AuthSessionTest, TellsOthersInOrder) {
    session.sync_session_token(token_of(R"({"sub":"ada"})")).value();
    EXPECT_TRUE(stored("authSessionClearedAt").is_null());
    // A blank token signs the user out and notes the time, just as clearing does.
    EXPECT_TRUE(session.sync_session_token(" \n").value().is_null());
    EXPECT_TRUE(stored("authSession").is_null());
    EXPECT_EQ(stored("authSessionClearedAt"), Json(1000));
    // Clearing with nobody signed in still counts and is still announced, which brings the
    // generation to 3.
    session.clear_auth_session().value();
    EXPECT_EQ(session.auth_session_generation(), 3u);
    const std::string token = token_of(R"({"sub":"ada"})");
    // At sign-in the shell hears while the scope is still guest, and changed hears with the user's
    // scope. At sign-out it is the other way round.
    EXPECT_THAT(heard, ElementsAre("shell none->" + token + " guest", "changed none->" + token + " tarni",
                                   "shell " + token + "->none tarni", "changed " + token + "->none guest",
                                   "shell none->none guest", "changed none->none guest"));
}

TEST(RememberedLogin, HasOneForm) {
    struct Case {
        const char* stored;
        const char* normal;
    };
    // The username stands in only if there is no identifier, so a 7 there gives null. A savedAt of
    // 5.5 is not whole and is replaced by the 9 passed in.
    const Case cases[] = {{R"({"username":" ada ","savedAt":5,"more":1})", R"({"identifier":"ada","savedAt":5})"},
                          {R"({"identifier":"ada","savedAt":5.5})", R"({"identifier":"ada","savedAt":9})"},
                          {R"({"identifier":7,"username":"ada"})", "null"},
                          {R"({"identifier":" "})", "null"},
                          {"[]", "null"},
                          {"null", "null"}};
    for (const Case& c : cases) EXPECT_EQ(normalise_remembered_login(parsed(c.stored), 9).to_text(), c.normal);
}

}
}
