/*
 * Drives the running program by clicking and running script in its "main" window, and checks who
 * counts as signed in and what the pages then allow or show. The tests built on Account start from
 * settings without a session, talk to the fixture's scripted backend and can play a match. The
 * others set up their own profile, either with a stored session or with a stranger's server as the
 * sign-in service. The pages change some time after an action, so nearly every step waits for a
 * condition on the page before the next one relies on it.
 */
#include <gmock/gmock.h>
#include <chrono>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "support/backend/scripted_backend.hpp"
#include "support/client_matches.hpp"
#include "support/net/raw_socket.hpp"
#include "support/ordinary_user.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"
#include "support/stored_reminders.hpp"

// Signing in and out, as a player does it on the program's pages.
namespace tarnivel::test {
namespace {

// Waits until the element exists and isn't disabled, because a click on a disabled button does
// nothing and one on a missing element is a script error. The selector is pasted between single
// quotes, so it may contain double quotes but no bare single ones.
void click(StartedProgram& program, std::string_view element) {
    const std::string found = fmt::format("document.querySelector('{}')", element);
    program.wait_until("main", fmt::format("!!{} && !{}.disabled", found, found));
    program.evaluate("main", found + ".click()");
}
// The text also lands between single quotes in the script, so an apostrophe in it must arrive with
// a backslash before it.
void wait_for_text(StartedProgram& program, std::string_view text) {
    program.wait_until("main", fmt::format("document.querySelector('.page').innerText.includes('{}')", text));
}

struct Account : CoachedMatch {
    ScriptedBackend backend;

    // The session is overwritten with null after the reminder settings are built, so whatever
    // session they bring along doesn't count.
    StartedProgram start_signed_out() {
        Json settings = reminder_settings(stored_rule(), R"({"activeVisualConfig": {"coachVoiceEnabled": true}})");
        settings.set("authSession", nullptr);
        return start(settings);
    }
    // A log that can't be read counts as empty, so this can be polled before the program has
    // written one. It finds the entry anywhere in the log and doesn't tell which line was spoken.
    bool has_spoken() const {
        return read_file(profile.data_folder() / "logs" / "tarnivel.log").value_or("").contains(R"("phase":"started")");
    }
};

TEST_F(Account, WhoSignsInDuringAMatchHearsTheCoach) {
    backend.admit("Lena");
    StartedProgram program = start_signed_out();
    program.wait_for("main_ready");
    begin_match();
    game.show(story_at(290));
    // The page has to give the missing sign-in as the reason for the silence first; otherwise
    // speech later on wouldn't show that signing in made the difference.
    wait_for_text(program, "Silent: nobody is signed in");
    click(program, ".connection .button");
    program.wait_until("main", "document.activeElement.matches('.sign-in .field')");
    // Setting the value by script raises no input event, so one is sent by hand for the page to
    // notice. The name has a space on either side, while the backend admits it without them.
    program.evaluate("main", R"(const field = document.activeElement; field.value = ' Lena ';
                                field.dispatchEvent(new Event('input', {bubbles: true})))");
    click(program, ".sign-in .button");
    program.wait_until("main", "!document.querySelector('.sign-in')");
    // The story goes on from 290 to 300 only once the sign-in form has gone, so this stretch of
    // the match is played for a signed-in player.
    play(story_at(290));
    play(story_at(300));
    EXPECT_TRUE(eventually([&] { return has_spoken(); }));
}

TEST_F(Account, WhoAsksForAReminderIsToldToSignIn) {
    StartedProgram program = start_signed_out();
    program.wait_for("main_ready");
    program.evaluate("main", "location.hash = '/reminders'; true");
    // This selector takes a button that directly follows another one, while the plain one further
    // down takes the first button of the same menu.
    click(program, ".say-reminder menu .button + .button");
    wait_for_text(program, "Sign in first.");
    program.evaluate("main", R"(const field = document.querySelector('.say-reminder textarea');
        field.value = 'when the moon is full'; field.dispatchEvent(new Event('input', {bubbles: true})))");
    click(program, ".say-reminder menu .button");
    wait_for_text(program, "or use the condition editor. Sign in first.");
}

// Whoever else works on this machine may hold the port where a service should be, and answer everything.
TEST_F(Account, NobodyIsSignedInByAnotherUser) {
    if (::getuid() != 0) GTEST_SKIP() << "only root can act as somebody else";
    // A small web server that gives every request the same successful sign-in. It names no port,
    // so the system picks a free one, which is printed as the first line; output is unbuffered, or
    // that line would stay in the pipe's buffer and the test would wait for it. The Access-Control
    // headers let a page of another origin read the answer, so the browser's own rules aren't what
    // stops the sign-in.
    constexpr const char* answers_all = R"(
        $| = 1;
        my $server = IO::Socket::INET->new(LocalAddr => "127.0.0.1", Listen => 9);
        print $server->sockport, "\n";
        while (my $client = $server->accept) {
            while (<$client>) { last if /^\r?$/ }
            my $said = '{"token": "t", "user": {"username": "Mallory"}, "username": "Mallory"}';
            print $client "HTTP/1.1 200 OK\r\nContent-Type: application/json\r\nAccess-Control-Allow-Origin: *\r\n" .
                "Access-Control-Allow-Headers: content-type\r\nContent-Length: " . length($said) .
                "\r\nConnection: close\r\n\r\n$said";
        })";
    ChildProcess stranger =
        ChildProcess::start(as_another_user({.path = "perl", .arguments = {"-MIO::Socket::INET", "-e", answers_all}}))
            .value();
    const std::string port(trim(stranger.read_output(Scope().within(patience)).value()));
    profile.store_settings(parsed(R"({"authSession": null, "clientLocale": "en-US"})"));
    StartedProgram program(profile, display, {.environment = {{"TARN_API_BASE_URL", "http://127.0.0.1:" + port}}});
    program.wait_for("main_ready");
    program.evaluate("main", "location.hash = '/settings/account'; true");
    // While the field is missing the function returns null and the wait goes on. Once it is there,
    // the name is filled in and dispatchEvent returns true, which ends the wait.
    program.wait_until("main", R"((field => field && (field.value = 'Lena',
        field.dispatchEvent(new Event('input', {bubbles: true}))))(document.querySelector('.sign-in .field')))");
    click(program, ".sign-in .button");
    // The stranger did send a success with a token, yet the page must treat the service as silent,
    // and the stored session must still be null afterwards.
    wait_for_text(program, "The sign-in service isn\\'t answering.");
    EXPECT_EQ(program.invoke("main", "auth_read_session"), Json());
}

TEST(AfterASignOut, NothingOfThePlayerIsShown) {
    Profile profile;
    // The remembered name is stored apart from the session; it is what the sign-in field is
    // expected to offer after the sign-out.
    profile.store_settings(parsed(R"({"authSession": {"token": "t", "user": "Lena"}, "clientLocale": "en-US",
                                      "rememberedLogin": {"identifier": "Lena"}})"));
    const Display display;
    // Held by pointer so that the client can be closed in the middle of the test.
    auto client = std::make_unique<ScriptedLeagueClient>();
    client->answer("/lol-match-history/v1/products/lol/current-summoner/matches", client_history({client_match(1)}));
    StartedProgram program(profile, display);
    program.wait_for("main_ready");
    click(program, ".bar a[href=\"#/matches\"]");
    constexpr const char* his_match = "!!document.querySelector('.line .match-row')";
    program.wait_until("main", his_match);
    client.reset();
    program.wait_until("main", "document.querySelector('.client').innerText === 'Client closed'");
    // The matches stay on show when only the client closes. That makes their absence at the end
    // the work of the sign-out.
    program.wait_until("main", his_match);

    program.evaluate("main", "location.hash = '#/settings/account', dispatchEvent(new Event('popstate'))");
    click(program, ".row .button");
    program.wait_until("main", "document.querySelector('.sign-in .field')?.value === 'Lena'");
    // Cuts the selected part out of the focused field. Getting the whole of "Lena" means that the
    // first key typed replaces the name.
    EXPECT_EQ(program.evaluate("main", R"((({value, selectionStart, selectionEnd}) =>
                  value.slice(selectionStart, selectionEnd))(document.activeElement))"),
              Json("Lena"))
        << "another player writes his own name in its place";
    click(program, ".bar a[href=\"#/matches\"]");
    // Waits for a state that isn't the loading one, since a row could also be missing just because
    // the list is still being fetched.
    program.wait_until("main", "!!document.querySelector('.page .state:not(.loading)')");
    EXPECT_EQ(program.evaluate("main", his_match), Json(false));
}

TEST_F(Account, GoogleBringsThePlayerBackFromHisBrowser) {
    StartedProgram program = start_signed_out();
    program.wait_for("main_ready");
    // The script's value is true and not the promise, so the test can go on and play the browser's
    // part; the outcome is left in window.brought.
    program.evaluate("main", R"(tarnivel.invoke('auth_google_sign_in', {clientId: '1-a.apps.googleusercontent.com',
        locale: 'en-US', requestId: 'r1'}).then((value) => (window.brought = value)), true)");
    ASSERT_TRUE(eventually([&] { return !profile.journal().empty(); }));
    // The address that the program wanted opened is taken from the profile's journal. Its
    // redirect_uri holds the local port on which the program waits for the browser, and its state,
    // nonce and code_challenge are needed below.
    const auto opened = Url::parse(text_of(profile.journal().back()["target"])).value().query_values();
    const std::map<std::string, std::string> asked(opened.begin(), opened.end());
    const auto port = static_cast<std::uint16_t>(*Url::parse(asked.at("redirect_uri")).value().port);

    const auto come_back = [&](std::string_view state) {
        RawSocket browser(port);
        browser.send(fmt::format("GET /oauth/google/callback?state={}&code=abc HTTP/1.1\r\nHost: 127.0.0.1:{}\r\n\r\n",
                                 state, port));
        return browser.receive_up_to("\r\n");
    };
    const RawSocket silent(port);  // browsers connect in advance, and say nothing
    // A wrong state is refused without ending the sign-in: the right one still gets its 200
    // afterwards, even with the silent connection open, and within half a second.
    EXPECT_EQ(come_back("wrong"), "HTTP/1.1 400 Bad Request\r\n");
    // An ID token has three parts joined by dots, with the claims in the middle one as unpadded
    // URL-safe Base64. Only the nonce from the opened address is put there; the outer parts are
    // single letters.
    const std::string claims = Json::object({{"nonce", asked.at("nonce")}}).to_text();
    const std::string id_token = fmt::format("a.{}.c", to_base64(claims, Base64::url_safe, false));
    backend.answer("POST https://oauth2.googleapis.com/token", Json::object({{"id_token", id_token}}));
    const auto began = std::chrono::steady_clock::now();
    EXPECT_EQ(come_back(asked.at("state")), "HTTP/1.1 200 OK\r\n");
    EXPECT_LT(std::chrono::steady_clock::now() - began, 500ms);

    EXPECT_EQ(program.wait_until("main", "window.brought"), Json::object({{"credential", id_token}}));
    // The body is a form, written like the query of an address, so it is put behind a made-up
    // address for the URL parser to split.
    const auto fields = Url::parse("x://x/?" + backend.seen().back().body).value().query_values();
    const std::map<std::string, std::string> sent(fields.begin(), fields.end());
    // This is PKCE: the verifier sent with the token request must hash to the challenge in the
    // address opened earlier, as unpadded URL-safe Base64 of its SHA-256.
    EXPECT_EQ(to_base64(digest(Digest::sha256, sent.at("code_verifier")), Base64::url_safe, false),
              asked.at("code_challenge"));
}

}
}
