/*
 * Checks when the coach asks the backend for common runes against the enemy line-up, and what it
 * does with the answer. A tick of run_rune_reference_runtime may start a request as a task, whose
 * result ends up in the `runes` part of the live state. The tests answer for the server, move the
 * clock by hand and wait for the tasks, so the number of requests seen is exact.
 */
#include "coach/runtime/rune_reference_runtime.hpp"
#include <gmock/gmock.h>
#include "coach/runtime/running_coach.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/settings/release_channel.hpp"

namespace tarnivel::coach {
namespace {

constexpr const char* lanes = R"({"TOP": "Aatrox", "JUNGLE": "Vi", "MID": "Ahri", "ADC": "Jinx", "SUPPORT": "Lulu"})";

struct Asking : RunningCoach {
    Asking() { client_context.set("enemyLaneAssignments", parsed(lanes)); }

    // The base address comes from the same settings the coach uses, so the prepared answer and the
    // count fit the request it really sends.
    std::string address() const {
        return "POST " + settings::candidate_api_bases(Json(), settings).front() + "/api/champions/rune-reference";
    }
    void answer(std::string_view members, int status = 200) {
        http.answer(address(),
                    parsed(fmt::format(R"({{"schemaVersion": "champion_rune_reference_v1",
            "source": "ranked_most_picked_rune_page", {}}})",
                                       members)),
                    status);
    }
    // The requests after so many ticks, half a minute apart
    int after_ticks(int count) {
        // The task has to end before the clock moves on, or the next tick would find a request
        // still in flight. The count returned covers the coach's whole life, not this call alone.
        for (int i = 0; i < count; ++i) {
            run_rune_reference_runtime(services, live, tick());
            finish_tasks();
            clock.advance(30s);
        }
        return http.times_seen(address());
    }
    // Needs a fresh coach, since it expects the reason exactly once in the log after a single
    // tick.
    bool failed_with(std::string_view reason) {
        after_ticks(1);
        return log.count(fmt::format("common rune reference unavailable reason={}", reason)) == 1;
    }
};

TEST(RuneReference, FailedRequestsAreRepeatedTwice) {
    Asking coach;
    coach.answer(R"("references": [])", 500);
    // Five ticks give three requests, the first and two repeats.
    EXPECT_EQ(coach.after_ticks(5), 3);
    const HttpRequest request = coach.http.seen().front();
    EXPECT_EQ(request.body, Json::object({{"assignments", parsed(lanes)}}).to_text());
    EXPECT_EQ(request.headers.front(), std::pair(std::string("Authorization"), std::string("Bearer t")));

    // Changing one champion starts the count afresh, so three more requests make 6.
    coach.client_context.member("enemyLaneAssignments").set("MID", "Zed");
    EXPECT_EQ(coach.after_ticks(5), 6) << "another line-up";
}

TEST(RuneReference, HalfAMinuteLiesBetweenRequests) {
    Asking coach;
    coach.answer(R"("references": [])", 500);
    // The waits add up: nothing yet, then 29,999 ms, still too early, and with one more
    // millisecond the full 30 seconds, when the second request goes out.
    for (const auto& [wait, expected] : {std::pair<Duration, int>{0ms, 1}, {29'999ms, 1}, {1ms, 2}}) {
        coach.clock.advance(wait);
        run_rune_reference_runtime(coach.services, coach.live, coach.tick());
        coach.finish_tasks();
        EXPECT_EQ(coach.http.times_seen(coach.address()), expected);
    }
}

TEST(RuneReference, AnAnswerThatIsntReadyIsAskedForAgain) {
    Asking coach;
    coach.answer(R"("references": [], "ready": false)");
    // "Not ready" uses up the same three requests as a failure, but leaves nothing in the log.
    EXPECT_EQ(coach.after_ticks(5), 3);
    EXPECT_EQ(coach.log.count("unavailable"), 0) << "that is no failure";
}

TEST(RuneReference, OnlyCompleteLineupsInClassicMatchesAreAskedFor) {
    const std::function<void(Asking&)> changes[] = {
        [](auto& c) { c.client_context.member("enemyLaneAssignments").set("JUNGLE", ""); },
        [](auto& c) { c.client_context.member("enemyLaneAssignments").erase("TOP"); },
        [](auto& c) { c.snapshot.member("gameData").set("gameMode", "ARAM"); },
        [](auto& c) { c.settings.store_setting_value("authSession", {}).value(); },
        [](auto& c) { c.game_key = ""; },
    };
    for (const auto& change : changes) {
        Asking coach;
        change(coach);
        // The difference of the pointers is the index of the change, which tells a failing case
        // from the others.
        EXPECT_EQ(coach.after_ticks(1), 0) << &change - changes;
    }
}

TEST(RuneReference, AnswersThatCantBeUsedHaveAReason) {
    Asking six;
    six.answer(R"("references": [1, 2, 3, 4, 5, 6], "ready": true)");
    EXPECT_TRUE(six.failed_with("rune_reference_shape"));
    Asking no_json;
    no_json.http.answer(no_json.address(), HttpResponse{.status = 200, .body = "<html>"});
    EXPECT_TRUE(no_json.failed_with("rune_reference_shape"));
    Asking large;
    // One byte more than 16 KiB. Spaces aren't JSON either, so the reason shows that the size is
    // checked before the content.
    large.http.answer(large.address(), HttpResponse{.status = 200, .body = std::string(16'385, ' ')});
    EXPECT_TRUE(large.failed_with("rune_reference_too_large"));
    Asking silent;
    EXPECT_TRUE(silent.failed_with("rune_reference_backend_unavailable"));
}

TEST(RuneReference, AnAnswerAfterTheMatchIsTooLate) {
    Asking coach;
    coach.http.hold(coach.address());
    run_rune_reference_runtime(coach.services, coach.live, coach.tick());
    // Waits until the request is really on its way; otherwise the phase could change before it was
    // sent, and the answer wouldn't be late.
    ASSERT_TRUE(coach.http.wait_for(coach.address()));
    EXPECT_TRUE(coach.live.lock()->runes.in_flight);
    coach.bridge.inner.lock()->raw_gameflow_phase = "EndOfGame";
    coach.answer(R"("references": [], "ready": false)");
    coach.finish_tasks();
    EXPECT_EQ(coach.log.count("stale_rune_reference"), 1);
    EXPECT_FALSE(coach.live.lock()->runes.in_flight);
    // A late answer ends the request without settling the matter: `done` stays false.
    EXPECT_FALSE(coach.live.lock()->runes.done);
}

TEST(RuneReference, AnAnswerForAnotherLineupChangesNothing) {
    Asking coach;
    coach.http.hold(coach.address());
    run_rune_reference_runtime(coach.services, coach.live, coach.tick());
    ASSERT_TRUE(coach.http.wait_for(coach.address()));
    {
        // The block gives the lock back before the answer arrives, because the finishing task
        // needs the live state as well.
        const auto state = coach.live.lock();
        reset_rune_reference_state(state->runes);
        state->runes.in_flight = true;  // the next match's own request
    }
    coach.answer(R"("references": [], "ready": true)");
    coach.finish_tasks();
    // Only the request that set the flag may clear it. The old one comes back after the reset and
    // has to leave it alone.
    EXPECT_TRUE(coach.live.lock()->runes.in_flight);
}

}
}
