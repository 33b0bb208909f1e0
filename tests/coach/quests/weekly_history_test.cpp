/*
 * Checks the history of recent games that weekly summaries draw on: how it is read, cut to size,
 * limited to two weeks and added to. Besides its entries it holds the time from which it is
 * complete and a mark that something was lost. The tests follow these two closely, since a game
 * that is dropped must not look like a game that was never played.
 */
#include "coach/quests/training_challenge/weekly_history.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

constexpr std::string_view known[] = {"calm", "roam"};
constexpr std::uint64_t hour = 3'600'000, day = 24 * hour;
constexpr std::uint64_t monday = 1'767'542'400'000;  // 2026-01-05 00:00 in UTC+8

// All games differ only in id and time, so a comparison of whole entries shows which copy was
// kept.
WeeklyChallengeEntry game(int match, std::uint64_t at_ms) {
    return {.challenge_id = "calm", .match_id = std::to_string(match), .outcome = "missed", .recorded_at_ms = at_ms};
}
std::vector<std::string> matches(const WeeklyChallengeHistory& history) {
    std::vector<std::string> ids;
    for (const auto& entry : history.entries) ids.push_back(entry.match_id);
    return ids;
}

// An entry that can't be used costs only itself, but the history then no longer claims to be
// complete: the mark is set and the start of 5 is given up.
TEST(WeeklyHistory, ReadsWhatIsSoundAndNotesWhatIsnt) {
    auto read = [](const char* matches) {
        return read_weekly_challenge_history(
            parsed(fmt::format(R"({{"schemaVersion": "training_challenge_weekly_history_v1", "coverageStartedAtMs": 5,
                                    "matches": {}}})",
                               matches)),
            known);
    };
    constexpr const char* good = R"({"challengeId": "calm", "matchId": "12", "outcome": "missed", "recordedAtMs": 9})";
    EXPECT_EQ(read(fmt::format("[{}]", good).c_str()),
              (WeeklyChallengeHistory{.entries = {game(12, 9)}, .coverage_started_at_ms = 5}));
    // Each bad entry has one defect: an id of nothing but zeros, an unknown challenge, an id that
    // is a number, an unknown outcome, and something that is no object.
    for (const char* bad : {R"({"challengeId": "calm", "matchId": "000", "outcome": "missed", "recordedAtMs": 9})",
                            R"({"challengeId": "x", "matchId": "1", "outcome": "missed", "recordedAtMs": 9})",
                            R"({"challengeId": "calm", "matchId": 1, "outcome": "missed", "recordedAtMs": 9})",
                            R"({"challengeId": "calm", "matchId": "1", "outcome": "won", "recordedAtMs": 9})", "7"})
        EXPECT_EQ(read(fmt::format("[{}, {}]", bad, good).c_str()),
                  (WeeklyChallengeHistory{.entries = {game(12, 9)}, .truncated = true}))
            << bad;
    EXPECT_EQ(read("null"), WeeklyChallengeHistory{.truncated = true});
    // Without its schema version a document counts as no history at all, and so nothing is marked
    // as lost.
    EXPECT_EQ(read_weekly_challenge_history(parsed(R"({"matches": []})"), known), WeeklyChallengeHistory());
}

TEST(WeeklyHistory, HoldsTheNewestGames) {
    WeeklyChallengeHistory history{.coverage_started_at_ms = 5};
    for (int i = 1; i <= 300; ++i) history.entries.push_back(game(i, 1000 + i));
    // The same game again, but with an older time. It comes last in the list, so keeping simply
    // the last copy would be noticed.
    history.entries.push_back(game(300, 1));
    normalize_weekly_challenge_history(history);
    EXPECT_EQ(history.entries.size(), 256);
    EXPECT_EQ(history.entries.front(), game(300, 1300));
    // Games 300 down to 45 make 256. The newest one dropped is game 44 at 1044, so the history is
    // complete from 1045 on.
    EXPECT_EQ(history.coverage_started_at_ms, 1000 + 44 + 1);
    EXPECT_TRUE(history.truncated);
}

TEST(WeeklyHistory, CoversThisWeekAndTheLast) {
    // The present is Wednesday noon. Game 1 lies one millisecond before the Monday of last week
    // and game 2 exactly on it, so the limit itself still belongs to the window.
    const std::uint64_t now = monday + 2 * day + 12 * hour, last_monday = monday - 7 * day;
    WeeklyChallengeHistory history{.entries = {game(1, last_monday - 1), game(2, last_monday), game(3, now)},
                                   .coverage_started_at_ms = 5};
    roll_weekly_history(history, now, {}, known);
    EXPECT_THAT(matches(history), testing::ElementsAre("3", "2"));
    // Growing too old is no loss, so the mark stays unset.
    EXPECT_FALSE(history.truncated);

    // A game from the future is a loss: it is dropped, and the history claims to be complete only
    // from the present on.
    history.entries.push_back(game(4, now + 1));
    roll_weekly_history(history, now, {}, known);
    EXPECT_THAT(matches(history), testing::ElementsAre("3", "2"));
    EXPECT_TRUE(history.truncated);
    EXPECT_EQ(history.coverage_started_at_ms, now);

    WeeklyChallengeHistory fresh;
    // Entries in an older list are taken over into the history, and the empty object among them is
    // passed over.
    const Json old = parsed(fmt::format(
        R"([{{"challengeId": "roam", "matchId": "8", "outcome": "completed", "recordedAtMs": {}}}, {{}}])", now - day));
    roll_weekly_history(fresh, now, old.items(), known);
    EXPECT_THAT(matches(fresh), testing::ElementsAre("8"));
    // At time 1 the Monday of last week lies before zero, which unsigned numbers can't express.
    // The start of the window must not wrap around.
    roll_weekly_history(fresh, 1, {}, known);
    EXPECT_THAT(matches(fresh), testing::IsEmpty()) << "a clock that has just begun";
}

TEST(WeeklyHistory, TakesAGameOnce) {
    WeeklyChallengeHistory history{.coverage_started_at_ms = 5};
    record_weekly_challenge_match(history, game(1, 100), known);
    const WeeklyChallengeHistory once = history;
    // The second report has a later time, but the first one stands, and nothing else changes
    // either.
    record_weekly_challenge_match(history, game(1, 200), known);
    EXPECT_EQ(history, once);

    WeeklyChallengeEntry unnamed = game(1, 300);
    unnamed.match_id.clear();
    record_weekly_challenge_match(history, unnamed, known);
    // A game without an id can't be recognised when it comes again, so it isn't stored. It
    // happened at 300, so the history is complete only from 301.
    EXPECT_EQ(history, (WeeklyChallengeHistory{once.entries, 301, true}));
}

}
}
