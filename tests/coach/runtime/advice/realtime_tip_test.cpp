/*
 * Puts a real-time tip request to two scripted addresses and checks which answer becomes the tip.
 * The fixture's ask() folds the ends of a request into one string: the error's cause, "nothing"
 * for a null tip, or the tip's text. The table also counts requests, which shows whether the
 * second address was tried.
 */
#include "coach/advice/realtime_tip.hpp"
#include <gmock/gmock.h>
#include "coach/runtime/running_coach.hpp"

namespace tarnivel::coach {
namespace {

struct RealtimeTip : testing::Test {
    RunningCoach coach;
    const std::string addresses[2] = {coach.question("/api/coach/realtime-tip"), coach.question("/coach/realtime-tip")};

    std::string ask() {
        const Json payload = parsed(R"({"game_time": 300, "context": {"lanePressure": 1, "gold": 500}})");
        const auto tip = request_realtime_tip(coach.services, Scope(coach.clock), payload, "supply", {});
        return !tip ? tip.error().cause() : tip->is_null() ? "nothing" : std::string(text_of((*tip)["text"]));
    }
};

TEST_F(RealtimeTip, ComesFromTheFirstAddressThatHasOne) {
    struct Case {
        const char *first, *second, *told;
        int asked;
    };
    // A blank text falls through to the second address, but a suppressed tip ends the search:
    // "Ward." is waiting there and still one request is made. A boolean shouldDisplay outranks
    // should_display, while the string "no" neither hides the tip nor lets the false beside it do
    // so.
    const Case cases[] = {
        {R"({"text": "Buy boots."})", "{}", "Buy boots.", 1},
        {R"({"text": " ", "primaryTip": ""})", R"({"tip": {"text": "Ward."}})", "Ward.", 2},
        {R"({"text": "Fight", "suppressed": true})", R"({"text": "Ward."})", "nothing", 1},
        {R"({"text": "Fight", "shouldDisplay": false, "should_display": true})", R"({"text": "Ward."})", "nothing", 1},
        {R"({"text": "Go", "shouldDisplay": "no", "should_display": false})", "{}", "Go", 1},
        {R"({"text": "Go", "liveDecision": {"shouldDisplay": false}})", "{}", "Go", 1},
        {"{}", "[]", "backend_unavailable", 2},
    };
    for (const Case& c : cases) {
        // seen() keeps growing from case to case, so the difference counts this case alone.
        const std::size_t before = coach.http.seen().size();
        coach.http.answer(addresses[0], parsed(c.first));
        coach.http.answer(addresses[1], parsed(c.second));
        EXPECT_EQ(ask(), c.told) << c.first;
        EXPECT_EQ(coach.http.seen().size() - before, static_cast<std::size_t>(c.asked)) << c.first;
    }
    coach.http.answer(addresses[0], Json::object(), 503);
    coach.http.answer(addresses[1], HttpResponse{.status = 200, .body = "Ward the river."});
    EXPECT_EQ(ask(), "Ward the river.");
}

TEST_F(RealtimeTip, TellsNothingOfTheScreenWhileNobodyWatchesIt) {
    coach.http.answer(addresses[0], parsed(R"({"text": "Ward."})"));
    ask();
    EXPECT_EQ(parsed(coach.http.seen().back().body)["context"], parsed(R"({"gold": 500})"));
}

}
}
