/*
 * Takes statuses from the authority to the overlay and back off it, on a running coach with a
 * clock that the tests move. choose() makes the authority pick a status, show() displays it and
 * clear() queues its end; the last two return the cards that this sent. A status has to be chosen
 * before it is shown, because the display compares it with the authority's present choice.
 */
#include "coach/runtime/status_lights.hpp"
#include <gmock/gmock.h>
#include "coach/runtime/running_coach.hpp"
#include "services/bridge/match_documents.hpp"

namespace tarnivel::coach {
namespace {

using testing::IsEmpty;
using testing::SizeIs;

struct StatusLights : testing::Test {
    explicit StatusLights(std::string_view settings = "{}") : coach(settings) { coach.role = "JUNGLE"; }

    // A status as the authority chooses it, seen so long ago
    Json choose(std::uint64_t seen_ms_ago = 0, std::string_view key = "gank_window_go_top") {
        const std::uint64_t now = coach.clock.unix_ms_u64();
        // Each call counts as a new observation. It holds for 3000 ms from when it was seen, so a
        // greater age leaves less time for display.
        return decide_status_authority(
            coach.live.lock()->status_authority,
            parsed(fmt::format(R"({{"statusBubble": {{"tone": "go", "label": "L", "short": "S", "stateKey": "{}"}}}})",
                               key)),
            {.role = coach.role,
             .epoch = "7",
             .observation_key = std::to_string(++observation),
             .observed_at_ms = now - seen_ms_ago,
             .fresh_for_ms = 3000,
             .now_ms = now,
             .game_time = 600,
             .skip_stabilization = true});
    }
    // Reading the news uses it up, so a second call returns only the cards sent since the first.
    std::vector<Json> shown() {
        std::vector<Json> cards;
        for (const std::string& line : coach.news())
            if (line.starts_with("live-guidance-update ")) cards.push_back(parsed(line.substr(line.find(' ') + 1)));
        return cards;
    }
    std::vector<Json> show(const Json& status) {
        display_status_lights(coach.services, coach.live, status);
        return shown();
    }
    std::vector<Json> clear(std::string_view reason = "no_status_candidate") {
        StatusClear clear{.role = "JUNGLE", .reason = reason};
        // The clear carries the authority's version at this moment, which ties it to the status
        // that is being ended.
        clear.status_version = status_authority_epoch_json(coach.live.lock()->status_authority);
        queue_status_clear(coach.services, coach.live, std::move(clear));
        return shown();
    }
    std::size_t notes() { return coach.live.lock()->shown.notes.size(); }

    RunningCoach coach;
    int observation = 0;
};

TEST_F(StatusLights, AreShownWhileTheyHold) {
    const Json status = choose(800);
    const std::vector<Json> cards = show(status);
    ASSERT_THAT(cards, SizeIs(1));
    // 3000 ms of freshness less the 800 ms that have already passed.
    EXPECT_EQ(cards[0]["displayDurationMs"], Json(2200));
    EXPECT_EQ(cards[0]["statusBubble"]["label"], Json("L"));
    EXPECT_EQ(cards[0]["speech"]["enabled"], Json(false));
    EXPECT_EQ(notes(), 1u);
    EXPECT_EQ(coach.live.lock()->shown.last_light->lane, "top");
    EXPECT_THAT(coach.bridge.area<bridge::MatchDocuments>().lock()->coach_notes, SizeIs(1));

    // Showing the same status again renews the card but adds no second note.
    EXPECT_THAT(show(status), SizeIs(1));
    EXPECT_EQ(notes(), 1u) << "the same again";
    const Json other = choose(0, "gank_window_go_bot");
    EXPECT_THAT(show(status), IsEmpty()) << "another has taken its place";
    // After exactly 3000 ms the status has run out, though no other has replaced it.
    coach.clock.advance(3s);
    EXPECT_THAT(show(other), IsEmpty());
}

TEST_F(StatusLights, EndOnceForEachStatus) {
    EXPECT_THAT(clear(), SizeIs(1)) << "the overlay may still show one of before";
    EXPECT_THAT(clear(), IsEmpty());
    // The card of this status is taken out of the news here, so the next result holds the clear
    // alone.
    show(choose());
    // A key left from a shown gank would delay the next one, so the clear has to empty it.
    coach.live.lock()->status.gank_display.key = "shown";
    const std::vector<Json> cards = clear();
    ASSERT_THAT(cards, SizeIs(1));
    EXPECT_EQ(cards[0]["priorityKey"], Json("status_clear:JUNGLE:no_status_candidate"));
    EXPECT_EQ(coach.live.lock()->status.gank_display.key, "") << "the next one may come at once";
    EXPECT_THAT(clear(), IsEmpty());
}

struct UnwantedStatusLights : StatusLights {
    UnwantedStatusLights() : StatusLights(R"({"betaCoachFeatures": {"JUNGLE": {"statusLights": false}}})") {}
};

// With the lights switched off for the role, the status leaves no trace in the notes either.
TEST_F(UnwantedStatusLights, AreNeitherShownNorNoted) {
    EXPECT_THAT(show(choose()), IsEmpty());
    EXPECT_EQ(notes(), 0u);
}

}
}
