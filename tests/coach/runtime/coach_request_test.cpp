/*
 * Checks how a request to the coach's backend is sent, retried and given up. The fixture works out
 * the addresses for two paths in the order in which they are tried, and the tests script an
 * answer, a failure or a wait for them. A failed attempt leads to the next address. A successful
 * status ends the request unless a judge passes it on, and so does a withdrawn ticket or a session
 * without a token.
 */
#include "coach/backend/coach_request.hpp"
#include <gmock/gmock.h>
#include "coach/runtime/running_coach.hpp"
#include "services/settings/release_channel.hpp"

namespace tarnivel::coach {
namespace {

struct Asking : RunningCoach {
    Asking() : RunningCoach(R"({"clientLocale": "en-US"})") {
        for (const std::string& url : coach_backend_urls(settings, {"/first", "/second"}))
            addresses.push_back("POST " + url);
    }
    // The French locale in the payload is there to be replaced by the en-US of the settings.
    CoachRequest request() const {
        return {
            .name = "plan", .paths = {"/first", "/second"}, .limit = 5s, .payload = parsed(R"({"locale": "fr-FR"})")};
    }
    // Gives the answer's text or the error's cause, so that a test compares one string either way.
    std::string result(CoachRequest request) {
        const auto answer = send_coach_request(services, Scope(clock), std::move(request));
        return answer ? answer->to_text() : answer.error().cause();
    }

    std::vector<std::string> addresses;
};

TEST(CoachRequest, GoesWithTheTokenAndTheLanguage) {
    Asking coach;
    coach.http.answer(coach.addresses[0], parsed("[1]"));
    EXPECT_EQ(coach.result(coach.request()), "[1]");

    const HttpRequest sent = coach.http.seen().at(0);
    EXPECT_EQ(sent.body, R"({"locale":"en-US"})");
    EXPECT_EQ(find_header(sent.headers, "Authorization"), "Bearer t");
    EXPECT_EQ(find_header(sent.headers, "Accept-Language"), "en-US");
    EXPECT_EQ(find_header(sent.headers, "Content-Type"), "application/json");
    EXPECT_LE(sent.limits.total, 5s);

    coach.settings.store_setting_value("authSession", Json()).value();
    EXPECT_EQ(coach.result(coach.request()), "missing_auth_token");
    EXPECT_EQ(coach.http.seen().size(), 1u);
}

TEST(CoachRequest, TriesTheNextAddressAfterAFailure) {
    Asking coach;
    coach.settings.store_setting_value("authSession", parsed(R"({"token": "secret-token"})")).value();
    // Nothing has been scripted to answer, so both addresses fail to connect, with one log line
    // apiece.
    EXPECT_EQ(coach.result(coach.request()), "backend_unavailable");
    EXPECT_EQ(coach.log.count("plan request failed err=connect"), 2);

    // The body starts with the session's token; the log may quote the text after it, but not the
    // token.
    std::string text = "secret-token";
    for (int i = 0; i < 1000; ++i) text += "错";
    coach.http.answer(coach.addresses[0], HttpResponse{.status = 503, .body = text});
    coach.http.answer(coach.addresses[1], parsed("2"));
    EXPECT_EQ(coach.result(coach.request()), "2");
    EXPECT_EQ(coach.log.count("plan returned non-success status=503"), 1);
    EXPECT_EQ(coach.log.count("错"), 1);
    EXPECT_EQ(coach.log.count("secret"), 0);

    // The second address would still answer 2, so the error shows that it wasn't tried.
    CoachRequest once = coach.request();
    once.only_first_address = true;
    EXPECT_EQ(coach.result(std::move(once)), "backend_unavailable");
}

TEST(CoachRequest, ASuccessfulAnswerEndsItEvenWhenItCannotBeRead) {
    Asking coach;
    coach.http.answer(coach.addresses[0], HttpResponse{.status = 200, .body = "{"});
    coach.http.answer(coach.addresses[1], parsed("2"));
    EXPECT_NE(coach.result(coach.request()), "2");
    EXPECT_EQ(coach.http.seen().size(), 1u);

    CoachRequest picky = coach.request();
    picky.judge = [](const CoachAttempt& attempt) -> std::optional<Result<Json>> {
        // An empty optional passes on to the next address, while a value ends the request with
        // that result.
        if (attempt.body == "{") return {};
        return Json(attempt.url);
    };
    EXPECT_THAT(coach.result(std::move(picky)), testing::HasSubstr("/second"));
}

TEST(CoachRequest, EndsWhenItsTicketIsTakenBack) {
    Asking coach;
    coach.http.hold(coach.addresses[0]);
    std::stop_source ticket;
    CoachRequest request = coach.request();
    request.cancelled = ticket.get_token();
    // Declared after `ticket` and `coach`, so it is joined before they are destroyed.
    const std::jthread leaver([&] {
        coach.http.wait_for(coach.addresses[0]);
        ticket.request_stop();
    });
    EXPECT_EQ(coach.result(request), cancelled);
    EXPECT_EQ(coach.result(request), cancelled) << "from the start";
    EXPECT_EQ(coach.http.seen().size(), 1u);
    EXPECT_EQ(coach.log.count("plan request failed"), 0) << "nothing is wrong with the backend";
}

}
}
