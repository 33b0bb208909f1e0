/*
 * Checks when RuntimeLoadPolicy keeps smooth mode on, what it remembers and what it reports. Each
 * evaluation asks a callback for the current match, combines the stored switch with what already
 * held for that match, and records an identified match in the settings. This history lets a new
 * policy object carry on in the same match. The timeline of changes is separate, and takes its
 * game time from earlier evaluations.
 */
#include "services/settings/runtime_load_policy.hpp"
#include <gmock/gmock.h>
#include <thread>
#include "support/captured.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::settings {
namespace {

class LoadPolicy : public testing::Test {
protected:
    test::TemporaryFolder folder;
    Settings settings{folder.path() / "settings.json", {}};
    ManualClock clock{1000};
    // Declared before the policy, whose callback reads it afresh on each call; a test changes the
    // match by assigning here.
    std::optional<RuntimeLoadPolicy::Match> match;
    RuntimeLoadPolicy policy{settings, [this] { return match; }, clock};

    void play(std::optional<std::int64_t> game_id) { match = {.game_id = game_id, .account_key = "riot:me"}; }
    void choose(bool on) {
        ASSERT_TRUE(settings.commit_setting_value("activeVisualConfig", Json::object({{"smoothModeEnabled", on}})));
    }
    std::size_t history() const { return settings.document()["smoothModeMatchHistory"].size(); }
};

TEST_F(LoadPolicy, StaysOnUntilTheMatchEnds) {
    choose(true);
    EXPECT_FALSE(policy.evaluate_smooth_mode()) << "no match";
    // A match without an id: smooth mode can hold for it, but there is nothing to record it under.
    play({});
    EXPECT_TRUE(policy.evaluate_smooth_mode()) << "not yet identified";
    EXPECT_EQ(history(), 0u);
    choose(false);
    play(7);
    // The id 7 is taken as belonging to the match already running, so the earlier "on" outlasts
    // the switch, and the match is now recorded.
    EXPECT_TRUE(policy.evaluate_smooth_mode()) << "switched off, identified by now";
    EXPECT_EQ(history(), 1u);
    play(8);
    EXPECT_FALSE(policy.evaluate_smooth_mode()) << "the next match";
    choose(true);
    // Switching on works in the middle of a match, while switching off waits for the next one.
    EXPECT_TRUE(policy.evaluate_smooth_mode()) << "switched on meanwhile";
    match.reset();
    EXPECT_FALSE(policy.evaluate_smooth_mode());
}

TEST_F(LoadPolicy, SurvivesARestartThroughAHistoryThatNamesNobody) {
    choose(true);
    play(7);
    ASSERT_TRUE(policy.evaluate_smooth_mode());
    choose(false);
    RuntimeLoadPolicy restarted(
        settings, [this] { return match; }, clock);
    // The switch is off and this object has seen no evaluation, so the answer can only come from
    // the stored history.
    EXPECT_TRUE(restarted.evaluate_smooth_mode());
    EXPECT_TRUE(smooth_mode_recorded_for_match(settings, "riot:me", 7));
    EXPECT_FALSE(smooth_mode_recorded_for_match(settings, "riot:other", 7));
    EXPECT_FALSE(smooth_mode_recorded_for_match(settings, "riot:me", 0));
    // The account can be checked against the history but must not be readable in it.
    EXPECT_THAT(settings.document().to_pretty_text(), testing::Not(testing::HasSubstr("riot:me")));
}

TEST_F(LoadPolicy, MatchesThatAreRememberedAtOnceAllStay) {
    choose(true);
    // One id for each thread. The callback runs in the thread that evaluates, so it sees that
    // thread's match without a lock.
    static thread_local std::int64_t game = 0;
    RuntimeLoadPolicy shared(
        settings, [] { return RuntimeLoadPolicy::Match{.game_id = game, .account_key = "riot:me"}; }, clock);
    constexpr std::int64_t threads = 8, matches = 4;
    {
        std::vector<std::jthread> players;
        for (std::int64_t player = 0; player < threads; ++player)
            players.emplace_back([&, player] {
                // Integer division pairs the players: 0 and 1 both play games 1 to 4, 6 and 7 both
                // play 13 to 16. That makes 16 different matches, each reported twice.
                for (game = player / 2 * matches + 1; game <= player / 2 * matches + matches; ++game)
                    shared.evaluate_smooth_mode();
            });
    }
    EXPECT_EQ(history(), threads / 2 * matches) << "each of them once, though two report it";
}

TEST_F(LoadPolicy, TheHistoryKeepsTheLastSixtyFourMatches) {
    choose(true);
    for (std::int64_t game = 1; game <= 66; ++game) {
        play(game);
        // Evaluated twice, to show that a repeated match takes no second place in the history.
        policy.evaluate_smooth_mode();
        policy.evaluate_smooth_mode();
    }
    EXPECT_EQ(history(), 64u);
    // Of 66 matches the oldest two are dropped, so 2 is the last one forgotten and 3 the first one
    // kept.
    EXPECT_FALSE(smooth_mode_recorded_for_match(settings, "riot:me", 2));
    EXPECT_TRUE(smooth_mode_recorded_for_match(settings, "riot:me", 3));
}

TEST_F(LoadPolicy, AHistoryThatCannotBeWrittenIsReportedOnceAndChangesNothing) {
    choose(true);
    std::filesystem::remove(settings.path());
    // A folder that isn't empty can't be replaced by the settings file, so every later write
    // fails.
    std::filesystem::create_directories(settings.path() / "in the way");
    test::CapturedLog log;
    play(7);
    EXPECT_TRUE(policy.evaluate_smooth_mode());
    // The second evaluation still answers true though nothing was stored, and adds no further
    // warning.
    EXPECT_TRUE(policy.evaluate_smooth_mode());
    EXPECT_EQ(
        log.count("tarnivel_app_lib::runtime_load_policy WARN smooth mode match history could not be persisted error="),
        1);
}

TEST_F(LoadPolicy, TheTimelineKeepsTheLastHundredChangesWithTheirGameTime) {
    const auto last = [&] {
        const Json timeline = policy.smooth_mode_timeline_snapshot();
        EXPECT_EQ(timeline["schemaVersion"].as_text(), "smooth_mode_timeline_v1");
        return timeline["recent"][timeline["recent"].size() - 1].to_text();
    };
    play(7);
    // No evaluation has given a game time yet, so it is null.
    policy.record_smooth_mode_change(true, "settings");
    EXPECT_EQ(last(), R"({"enabled":true,"gameTimeSec":null,"observedAtUnixMs":1000,"source":"settings"})");
    policy.evaluate_smooth_mode(12.5);
    // Negative and infinite times are ignored, and 12.5 remains the last known one.
    policy.evaluate_smooth_mode(-1);
    policy.evaluate_smooth_mode(std::numeric_limits<double>::infinity());
    clock.advance(5ms);
    policy.record_smooth_mode_change(false, "shortcut");
    EXPECT_EQ(last(), R"({"enabled":false,"gameTimeSec":12.5,"observedAtUnixMs":1005,"source":"shortcut"})");
    match.reset();
    // With the two changes above these make 102, so the first two fall out and the entry with
    // source "0" becomes the oldest.
    for (int i = 0; i < 100; ++i) policy.record_smooth_mode_change(true, std::to_string(i));
    EXPECT_THAT(last(), testing::HasSubstr(R"("gameTimeSec":null)"));
    const Json timeline = policy.smooth_mode_timeline_snapshot();
    EXPECT_EQ(timeline["recent"].size(), 100u);
    EXPECT_EQ(timeline["recent"][0]["source"].as_text(), "0");
}

}
}
