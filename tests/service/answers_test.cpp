/*
 * Puts requests straight to the service's answers, without a network, and checks status, body and
 * what is left in the accounts file. Signing in gives a token, which the other requests carry in
 * their Authorization header. Each test has a folder of its own, so the accounts of one are never
 * seen by another.
 */
#include "service/answers.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::service {
namespace {

// The order of the members matters: the file lies in the folder, the accounts take the file and
// the answers take the accounts, and members are made in the order of their declaration.
struct ServiceAnswers : testing::Test {
    test::TemporaryFolder folder;
    const fs::path file = folder.path() / "service" / "accounts.json";
    Accounts accounts{file};
    const Answers answers{accounts};

    HttpResponse sign_in(const Json& identifier) const {
        return answers.to({.method = "POST",
                           .target = "/api/auth/login",
                           .body = Json::object({{"identifier", identifier}, {"password", ""}}).to_text()});
    }
    // The target has a query on purpose; it must not keep the path from being recognized.
    HttpResponse ask_who(const std::string& credentials) const {
        return answers.to({.method = "GET",
                           .target = "/api/users/me?scope=client_shell",
                           .headers = {{"Authorization", credentials}}});
    }
};

TEST_F(ServiceAnswers, ANameAloneSignsInAndIsKnownAfterARestart) {
    // The spaces around the name are not part of it: " Ada " becomes "Ada".
    const Json first = parsed(sign_in(" Ada ").body);
    EXPECT_EQ(first["user"], parsed(R"({"role":"user","username":"Ada"})"));
    const std::string token(first["token"].as_text().value());
    EXPECT_GE(token.size(), 43U);
    EXPECT_EQ(parsed(sign_in("Åsa").body)["user"]["username"], Json("Åsa"));

    // A second Accounts on the same file stands for the restart: it can know the token only from
    // what was written. The header's name is in small letters here, which must make no difference.
    Accounts later(file);
    EXPECT_EQ(Answers(later)
                  .to({.method = "GET", .target = "/api/users/me", .headers = {{"authorization", "Bearer " + token}}})
                  .body,
              first["user"].to_text());
    // Only the owner may read and write the file, and the token itself isn't found in it.
    EXPECT_EQ(fs::status(file).permissions(), fs::perms(0600));
    EXPECT_THAT(read_file(file).value(), testing::Not(testing::HasSubstr(token)));

    // "ADA" finds the account of "Ada" and gets back the name as it was first written. Signing in
    // again replaces the token, so the old one is refused from then on.
    EXPECT_EQ(parsed(sign_in("ADA").body)["user"], first["user"]) << "her matches belong to the name in any case";
    EXPECT_EQ(ask_who("Bearer " + token).status, 401) << "there is a new one";
}

TEST_F(ServiceAnswers, RefusesWithACode) {
    // The limit from both sides: 64 characters are accepted, and the 65 of longest + "x" are
    // refused below, like names that are empty, hold a line break or are no text at all.
    const std::string longest(64, 'x');
    EXPECT_EQ(sign_in(longest).status, 200);
    for (const Json& name : {Json(""), Json(" \n"), Json("a\nb"), Json(longest + "x"), Json(7), Json()}) {
        const HttpResponse refused = sign_in(name);
        EXPECT_EQ(refused.status, 401) << name.to_text();
        EXPECT_EQ(refused.body, R"({"error":"invalid_identifier"})");
    }
    const std::string token(parsed(sign_in("Ada").body)["token"].as_text().value());
    // A token with one character too many, the right token under another scheme, and no token at
    // all are all refused alike.
    for (const std::string& credentials : {"Bearer " + token + "x", "Basic " + token, std::string("Bearer ")}) {
        EXPECT_EQ(ask_who(credentials).status, 401);
        EXPECT_EQ(ask_who(credentials).body, R"({"error":"invalid_token"})");
    }
    // Paths are compared whole: one slash more at the end and the path is unknown. That gives 404
    // even without credentials.
    for (const char* target : {"/api/coach/mainline", "/api/users/me/", "/"}) {
        const HttpResponse unknown = answers.to({.method = "GET", .target = target});
        EXPECT_EQ(unknown.status, 404);
        EXPECT_EQ(unknown.body, R"({"error":"not_offered"})");
    }
}

TEST_F(ServiceAnswers, UnderstandsTheWordsOfWhoHasSignedIn) {
    const std::string token(parsed(sign_in("Ada").body)["token"].as_text().value());
    const auto ask = [&](const char* path, const char* body, const std::string& credentials) {
        return answers.to(
            {.method = "POST", .target = path, .headers = {{"Authorization", credentials}}, .body = body});
    };
    const char *question = R"({"requestId": "lq-1", "snapshotId": "7:1", "text": "when is dragon?"})",
               *reminder = R"({"text": "remind me to ward at level six", "mode": "settings"})";
    // Both ids come back as they were sent, so that the asker can match the plan to its question.
    EXPECT_EQ(parsed(ask("/api/coach/live-question", question, "Bearer " + token).body), parsed(R"({
        "schemaVersion": "live_question_plan_v2", "requestId": "lq-1", "snapshotId": "7:1",
        "plan": {"family": "objective_timer", "objective": "dragon", "assassinTargetGuardVersion": 1}})"));
    // The condition is given in Chinese although the reminder is in English: "level six" is read
    // as the number 6.
    EXPECT_EQ(parsed(ask("/api/coach/reminder-parse", reminder, "Bearer " + token).body)["spec"]["conditions"],
              parsed(R"(["我到6级"])"));
    // The same bodies that were understood above are refused once the credentials are empty.
    EXPECT_EQ(ask("/api/coach/live-question", question, "").status, 401);
    EXPECT_EQ(ask("/api/coach/reminder-parse", reminder, "").status, 401);
}

// Half a JSON object is something to start anew from. A folder in the file's place can't be read
// at all, and then signing in fails with 500 instead of going on as if there were no accounts.
TEST_F(ServiceAnswers, ADamagedFileKeepsNobodyOutAndAnUnreadableOneIsLeftAlone) {
    folder.write("service/accounts.json", R"({"ada":)");
    EXPECT_EQ(sign_in("Ada").status, 200);
    fs::remove(file);
    fs::create_directory(file);
    EXPECT_EQ(sign_in("Ada").status, 500);
}

// Browsers add an Origin to such requests, so its presence alone is refused, whatever it says,
// even an address on the same machine. Without the allowing header a page can't read the answer,
// and the OPTIONS asked ahead is refused too.
TEST_F(ServiceAnswers, NoPageMayAsk) {
    for (const char* method : {"OPTIONS", "POST"})
        for (const char* origin : {"https://example.com", "null", "http://127.0.0.1:29160", "tarnivel://localhost"}) {
            const HttpResponse refused = answers.to({.method = method,
                                                     .target = "/api/auth/login",
                                                     .headers = {{"Origin", origin}},
                                                     .body = R"({"identifier":"Ada"})"});
            EXPECT_EQ(refused.status, 403) << origin;
            EXPECT_FALSE(refused.header("access-control-allow-origin"));
        }
}

}
}
