/*
 * Checks the Google sign-in from its small pieces up to the whole: first the reading of the
 * redirect, the nonce in an ID token and the form of a client ID, then the commands that build on
 * them. For the commands the test plays both other parties. It learns from a journal which address
 * the browser was opened with, comes back to the local port as a browser would, and has a scripted
 * HTTP client answer for the token endpoint. A sign-in blocks until it's answered or cancelled, so
 * it runs on its own thread while the test goes on.
 */
#include "commands/account/google_sign_in.hpp"
#include <gmock/gmock.h>
#include <future>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "commands/account/google_redirect.hpp"
#include "commands/account/google_tokens.hpp"
#include "support/commands/command_test.hpp"
#include "support/net/raw_socket.hpp"
#include "support/net/scripted_http.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"

namespace tarnivel::commands {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

// Only the middle part has content, JSON in unpadded base64url. The parts around it are filler, so
// has_nonce takes a token without a real signature.
std::string id_token_for(std::string_view nonce) {
    return "head." + to_base64(Json::object({{"nonce", nonce}}).to_text(), Base64::url_safe, false) + ".sig";
}

TEST(GoogleCallback, TellsTheWayBackFromEverythingElse) {
    // outcome is the code if there is one, otherwise the error's text, or "refused" if the request
    // isn't genuine. The default header is spelled HOST, so a row that keeps it and succeeds also
    // shows that the case of the name doesn't matter.
    struct Case {
        const char* target;
        const char* outcome;
        const char* method = "GET";
        HttpHeaders headers = {{"HOST", "127.0.0.1:5"}};
    };
    const char* good = "/oauth/google/callback?state=s&code=abc";
    // A wrong state outweighs the rest: with error=access_denied it's refused and not taken for a
    // cancellation. state and code may stand only once, while scope may repeat. In the second row
    // %2B gives a plus and + a space, hence "a+b c".
    const Case cases[] = {
        {good, "abc"},
        {"/oauth/google/callback?code=a%2Bb+c&scope=x&scope=y&state=s", "a+b c"},
        {"/oauth/google/callback?state=s&error=access_denied", "google_sign_in_cancelled"},
        {"/oauth/google/callback?state=s&error=other", "google_sign_in_failed"},
        {"/oauth/google/callback?state=s", "google_sign_in_failed"},
        {"/oauth/google/callback?state=s&code=abc&error=access_denied", "google_sign_in_failed"},
        {"/oauth/google/callback?state=s&code=", "google_sign_in_failed"},
        {"/oauth/google/callback?state=other&error=access_denied", "refused"},
        {"/oauth/google/callback?code=abc", "refused"},
        {"/oauth/google/callback?state=s&state=s&code=abc", "refused"},
        {"/oauth/google/callback?state=s&code=abc&code=abc", "refused"},
        {"/oauth/google/callback/?state=s&code=abc", "refused"},
        {"/oauth/google/callback?state=s&code=abc#x", "refused"},
        {"/favicon.ico", "refused"},
        {good, "refused", "get"},
        {good, "refused", "POST"},
        {good, "refused", "GET", {{"Host", "localhost:5"}}},
        {good, "refused", "GET", {{"Host", "127.0.0.1:5"}, {"host", "127.0.0.1:5"}}},
        {good, "refused", "GET", {}},
    };
    for (const Case& c : cases) {
        const auto read =
            parse_google_callback({.method = c.method, .target = c.target, .headers = c.headers}, "127.0.0.1:5", "s");
        const std::string outcome = !read.genuine ? "refused" : read.code ? *read.code : read.code.error().text();
        EXPECT_EQ(outcome, c.outcome) << c.method << " " << c.target;
    }
}

TEST(GoogleTokens, AreForThisAttemptAlone) {
    const std::string good = id_token_for("n");
    EXPECT_TRUE(has_nonce(good, "n"));
    EXPECT_FALSE(has_nonce(good, "m"));
    // The nonce is right and only the padding is wrong: 14 bytes of JSON end in one "=" here,
    // which a token's parts don't carry.
    const std::string padded = "a." + to_base64(R"({"nonce":"n"} )", Base64::url_safe, true) + ".c";
    // In order: a fourth part, only two parts, an empty first part (substr(5) drops "head."), the
    // padding, a payload without the nonce, and a last part longer by 65,536 characters. That last
    // one is why the message is cut to 80.
    for (const std::string& bad : {good + ".x", good.substr(0, good.rfind('.')), "." + good.substr(5), padded,
                                   std::string("a.e30.c"), good + std::string(64 << 10, 'c')})
        EXPECT_FALSE(has_nonce(bad, "n")) << bad.substr(0, 80);
}

TEST(GoogleClientId, HasItsForm) {
    const std::string domain = ".apps.googleusercontent.com";
    EXPECT_TRUE(is_valid_google_client_id("123-ab-C9" + domain));
    // The last one has the right form and fails by its length alone: 2 + 230 + 27 = 259
    // characters.
    for (const std::string& bad : {"123-ab" + domain + ".x", "123" + domain, "-ab" + domain, "123-" + domain,
                                   "12a-ab" + domain, "123-a.b" + domain, "1-" + std::string(230, 'a') + domain})
        EXPECT_FALSE(is_valid_google_client_id(bad)) << bad;
}

struct GoogleSignIn : test::CommandTest {
    const test::Variable journal{"TARNIVEL_SYSTEM_JOURNAL", (folder.path() / "journal").string()};
    std::shared_ptr<test::ScriptedHttp> google = std::make_shared<test::ScriptedHttp>();

    GoogleSignIn() {
        add_google_sign_in_commands(registry);
        application.managed().manage(std::shared_ptr<HttpClient>(google));
    }

    static std::string request(std::string_view id) {
        return Json::object({{"clientId", "1-a.apps.googleusercontent.com"}, {"locale", "en-US"}, {"requestId", id}})
            .to_text();
    }
    // id is copied into the lambda because the caller's string may be gone when the thread reads
    // it. A future from std::async waits in its destructor, so a test must bring its sign-in to an
    // end or it hangs there.
    std::future<std::string> sign_in(std::string id) {
        return std::async(std::launch::async, [this, id] { return call("auth_google_sign_in", request(id)); });
    }
    // What the browser was opened with
    std::map<std::string, std::string> opened() {
        std::string text;
        // The sign-in writes the journal while this reads it, so only the closing newline tells
        // that the line is whole. The first line is the one used, which makes this fit for the
        // first sign-in of a test and no later one.
        EXPECT_TRUE(test::eventually([&] {
            text = read_file(folder.path() / "journal").value_or("");
            return text.ends_with('\n');
        }));
        const auto url = Url::parse(text_of(parsed(split(text, '\n').front())["target"])).value();
        EXPECT_EQ(url.origin() + url.path, "https://accounts.google.com/o/oauth2/v2/auth");
        const auto values = url.query_values();
        return {values.begin(), values.end()};
    }
    static std::string come_back(std::uint16_t port, std::string_view query) {
        test::RawSocket browser(port);
        // Host has to name the very port listened on, since the callback is compared with that
        // address.
        browser.send(fmt::format("GET /oauth/google/callback?{} HTTP/1.1\r\nHost: 127.0.0.1:{}\r\n\r\n", query, port));
        return browser.receive_up_to("</html>");
    }
};

TEST_F(GoogleSignIn, BringsWhatGoogleSaysOfTheUser) {
    auto signed_in = sign_in("r1");
    const auto asked = opened();
    const auto port = static_cast<std::uint16_t>(*Url::parse(asked.at("redirect_uri")).value().port);
    // While r1 waits, a second request is turned away at once, so it needs no thread. Cancelling
    // under r2 answers null but leaves r1 alone, as its success below shows.
    EXPECT_EQ(call("auth_google_sign_in", request("r2")), "google_sign_in_busy");
    EXPECT_EQ(call("auth_google_cancel_sign_in", R"({"requestId":"r2"})"), "null");

    test::RawSocket silent(port);  // browsers connect in advance
    // A wrong state gets an error page and nothing more; the sign-in goes on waiting for the right
    // one.
    EXPECT_THAT(come_back(port, "state=x&code=abc"), StartsWith("HTTP/1.1 400 Bad Request\r\n"));
    const std::string id_token = id_token_for(asked.at("nonce"));
    // Has to be scripted after opened(), which yields the nonce, and before the code is delivered,
    // which sets off the token request.
    google->answer("POST https://oauth2.googleapis.com/token", Json::object({{"id_token", id_token}}));
    EXPECT_THAT(come_back(port, "code=a%2Bb&state=" + asked.at("state")),
                testing::AllOf(StartsWith("HTTP/1.1 200 OK\r\n"), HasSubstr("<html lang=\"en\">"),
                               HasSubstr("<h1>Return to Tarnivel</h1>")));
    EXPECT_EQ(signed_in.get(), Json::object({{"credential", id_token}}).to_text());

    // The body is a form, written like a query, so a made-up address in front lets Url take it
    // apart. The plus in the code must have been encoded again on its way out, or it would be read
    // here as a space.
    const auto fields = Url::parse("x://x/?" + google->seen().back().body).value().query_values();
    const std::map<std::string, std::string> sent(fields.begin(), fields.end());
    EXPECT_EQ(sent.at("code"), "a+b");
    // PKCE: the opened address carried only the SHA-256 of the verifier, and the verifier itself
    // goes out with the token request, so the two must fit together.
    EXPECT_EQ(to_base64(digest(Digest::sha256, sent.at("code_verifier")), Base64::url_safe, false),
              asked.at("code_challenge"));
    EXPECT_FALSE(sent.contains("client_secret"));
}

TEST_F(GoogleSignIn, EndsWhenTheUserWantsIt) {
    auto signed_in = sign_in("r1");
    // Waiting for the browser makes sure that r1 is under way when it's cancelled.
    const auto asked = opened();
    EXPECT_EQ(call("auth_google_cancel_sign_in", R"({"requestId":"r1"})"), "null");
    EXPECT_EQ(signed_in.get(), "google_sign_in_cancelled");
    const auto port = static_cast<std::uint16_t>(*Url::parse(asked.at("redirect_uri")).value().port);
    // The port is closed along with the sign-in, so connecting has to fail.
    EXPECT_ANY_THROW(test::RawSocket{port});

    auto another = sign_in("r2");
    // A cancel that comes before r2 has begun has nothing to end, so it's repeated until the
    // sign-in is over.
    while (another.wait_for(1ms) != std::future_status::ready)
        call("auth_google_cancel_sign_in", R"({"requestId":"r2"})");
    EXPECT_EQ(another.get(), "google_sign_in_cancelled") << "it isn't kept busy by the one before";
}

TEST_F(GoogleSignIn, RefusesWhatItCantUse) {
    // Refusals come back at once, so call() can run on the test's own thread. An underscore or an
    // 81st character is enough to spoil a request ID, and with "overlay-main" as the last argument
    // even a good request is refused.
    EXPECT_EQ(call("auth_google_sign_in", request("a_b")), "google_sign_in_invalid_request");
    EXPECT_EQ(call("auth_google_sign_in", request(std::string(81, 'a'))), "google_sign_in_invalid_request");
    EXPECT_EQ(call("auth_google_sign_in", R"({"clientId":"x","locale":"en-US","requestId":"r"})"),
              "google_sign_in_invalid_client");
    EXPECT_EQ(call("auth_google_sign_in", request("r1"), "overlay-main"), "google_sign_in_requires_main");
    EXPECT_EQ(call("auth_google_cancel_sign_in", R"({"requestId":"r"})", "overlay-main"),
              "google_sign_in_requires_main");
}

}
}
