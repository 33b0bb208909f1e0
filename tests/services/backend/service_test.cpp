/*
 * Exercises a Service against scripted HTTP answers, real settings in a temporary folder and a
 * clock moved by hand. A test scripts what an address returns, sends a Question through result(),
 * and then looks at the returned text, the requests that reached http and the captured log. Two
 * addresses take part, "/api/plan" and "/plan" under the first configured API base, so a test can
 * tell an answer that ends the question from one that leads on to the next address.
 */
#include "services/backend/service.hpp"
#include <gmock/gmock.h>
#include "services/settings/release_channel.hpp"
#include "support/captured.hpp"
#include "support/net/scripted_http.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::backend {
namespace {

constexpr Endpoint plan{"plan", "POST", "/api/plan", 1024, true};
constexpr Endpoint detail{"detail", "GET", "/api/of/{champion}/full", 1024};

// The member order matters, since members are built in declaration order: settings needs folder,
// service needs http and settings, and first and second call address(), which reads settings.
struct ServiceTest : testing::Test {
    std::string address(std::string_view name) const {
        return fmt::format("POST {}{}", settings::runtime_api_bases(settings).front(), name);
    }
    Question question() const { return {.endpoint = plan, .body = parsed(R"({"locale": "fr-FR"})")}; }
    // Flattens success and failure into one string, so a test compares either with a plain
    // EXPECT_EQ. The question is taken by value, which lets a test send the same one twice.
    std::string result(Question question) {
        const auto answer = service.ask(Scope(clock), std::move(question));
        return answer ? answer->to_text() : answer.error().cause();
    }
    // Counts requests, not questions: one question that tries both addresses adds two.
    int times_asked() const { return static_cast<int>(http.seen().size()); }

    ManualClock clock;
    test::CapturedLog log;
    test::TemporaryFolder folder;
    settings::Settings settings{
        folder.path() / "settings.json",
        settings::SettingsDocument(parsed(R"({"clientLocale": "en-US", "authSession": {"token": "secret-token"}})"))};
    test::ScriptedHttp http;
    Service service{http, settings};
    const std::string first = address("/api/plan"), second = address("/plan");
};

TEST_F(ServiceTest, AsksOnThePlayersBehalfInHisLanguage) {
    http.answer(first, parsed("[1]"));
    Question telling = question();
    telling.tells_language = true;
    EXPECT_EQ(result(telling), "[1]");
    const HttpRequest sent = http.seen().at(0);
    // The question's body said fr-FR. With tells_language set, the clientLocale from the settings
    // replaces it.
    EXPECT_EQ(sent.body, R"({"locale":"en-US"})");
    EXPECT_EQ(find_header(sent.headers, "Authorization"), "Bearer secret-token");
    EXPECT_EQ(find_header(sent.headers, "Accept-Language"), "en-US");
    EXPECT_EQ(find_header(sent.headers, "Content-Type"), "application/json");

    // With the session stored as null, a plan question fails before anything is sent, so the count
    // stays at 1. Token::if_signed_in lets the same question go out without an Authorization
    // header.
    settings.store_setting_value("authSession", Json()).value();
    EXPECT_EQ(result(question()), missing_token);
    EXPECT_EQ(times_asked(), 1);
    Question anybody = question();
    anybody.token = Token::if_signed_in;
    EXPECT_EQ(result(anybody), "[1]");
    EXPECT_FALSE(find_header(http.seen().at(1).headers, "Authorization"));
}

TEST_F(ServiceTest, FillsInWhatDiffersInAPath) {
    const Attempt attempt = service.ask_once(
        Scope(clock), {.endpoint = detail, .parts = {"K'Sante/.."}, .query = {{"server", "a&b"}, {"x", "1"}}});
    // The slash inside the champion part becomes %2F, so the ".." after it stays within one path
    // segment. The "&" in the server value becomes %26 and doesn't start another parameter.
    EXPECT_THAT(attempt.url, testing::EndsWith("/api/of/K%27Sante%2F../full?server=a%26b&x=1"));
}

TEST_F(ServiceTest, TriesTheNextAddressAfterAFailure) {
    // The body starts with the session token, so the later check for "secret" also covers text
    // that the service echoes back. The 300 characters take three bytes each in UTF-8, which makes
    // 912 bytes in all.
    std::string text = "secret-token";
    for (int i = 0; i < 300; ++i) text += "错";
    http.answer(first, HttpResponse{.status = 503, .body = text});
    http.answer(second, parsed("2"));
    EXPECT_EQ(result(question()), "2");
    EXPECT_EQ(log.count("plan returned non-success status=503"), 1);
    EXPECT_EQ(log.count("secret"), 0);

    Question once = question();
    // The second address would still answer "2", so unavailable shows that it isn't tried.
    once.only_first_address = true;
    EXPECT_EQ(result(once), unavailable);
}

TEST_F(ServiceTest, ASuccessfulAnswerEndsItEvenWhenItCannotBeRead) {
    // Only the second address gives "2", so that result would mean the question had moved on.
    http.answer(second, parsed("2"));
    for (const char* body : {"{", "oversized"}) {
        http.answer(first,
                    HttpResponse{.status = 200, .body = body == std::string_view("{") ? "{" : std::string(2000, '1')});
        EXPECT_NE(result(question()), "2") << body;
    }
    // Two questions with one request each: a 200 with broken JSON or 2000 digits is final.
    EXPECT_EQ(times_asked(), 2);

    Question picky = question();
    picky.judge = [](const Attempt& attempt) -> std::optional<Result<Json>> {
        if (attempt.error) return {};
        return Json(attempt.url);
    };
    // The closing quote is there because to_text() writes the URL as a JSON string.
    EXPECT_THAT(result(std::move(picky)), testing::EndsWith("/plan\""));
}

TEST_F(ServiceTest, EndsWhenItIsNotWantedAnyMore) {
    // The held address keeps the request open. The other thread waits until it has arrived and
    // only then stops the token, so the first question is cancelled in flight.
    http.hold(first);
    std::stop_source ticket;
    Question question = this->question();
    question.cancelled = ticket.get_token();
    const std::jthread leaver([&] {
        http.wait_for(first);
        ticket.request_stop();
    });
    EXPECT_EQ(result(question), cancelled);
    // The token is already stopped here, so this question ends without a request and the count
    // stays at 1.
    EXPECT_EQ(result(question), cancelled) << "from the start";
    EXPECT_EQ(times_asked(), 1);
    EXPECT_EQ(log.count("plan request failed"), 0) << "nothing is wrong with the service";
}

TEST_F(ServiceTest, WhatIsNotOfferedIsAskedForOnceInAMatch) {
    http.answer(first, parsed(R"({"error": "not_offered"})"), 404);
    http.answer(second, parsed("2"));
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(result(question()), not_offered);
        // The refusal outlives 30 minutes on the clock; time alone doesn't bring a new request.
        clock.advance(10min);
    }
    EXPECT_EQ(times_asked(), 1) << "no other address either";
    EXPECT_EQ(log.count("the service doesn't have this"), 1);
    EXPECT_EQ(log.count("WARN"), 0);
    EXPECT_TRUE(service.lacks(plan));
    EXPECT_FALSE(service.lacks(detail));

    Question click = question();
    // Insisting gets past the remembered refusal and sends a second request, but the log line
    // isn't written again.
    click.insists = true;
    EXPECT_EQ(result(click), not_offered);
    EXPECT_EQ(times_asked(), 2);
    EXPECT_EQ(log.count("the service doesn't have this"), 1);

    // Forgets the refusal. Without this the next question would get not_offered from memory and
    // never see the new 404.
    service.start_afresh();
    http.answer(first, HttpResponse{.status = 404, .body = "not here"});
    EXPECT_EQ(result(question()), "2") << "any other 404 leads to the next address";
}

TEST_F(ServiceTest, WhoDidNotAnswerIsAskedAgainAsSoonAsSomebodyAsks) {
    for (int times = 1; times <= 3; ++times) {
        EXPECT_EQ(result(question()), unavailable);
        // The clock stands still between the rounds, so a failure sets no waiting time: three
        // questions make 2, 4 and then 6 requests.
        EXPECT_EQ(times_asked(), 2 * times) << "at both addresses";
    }
    http.answer(first, parsed("1"));
    EXPECT_EQ(result(question()), "1");
}

}
}
