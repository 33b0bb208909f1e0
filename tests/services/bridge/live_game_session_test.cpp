/*
 * Checks how a tracker decides whether a match is running, in doubt or over, by weighing the
 * client's phase against the live game's clock, roster and failures. Both sources feed one
 * LiveGameSessionTracker, and each report returns a view that the tests turn into short text. Time
 * is passed in by hand, so the limits are tested to the millisecond. Later tests cover matches
 * lost without a clear end and games whose id isn't known yet.
 */
#include "services/bridge/live_game_session.hpp"
#include <gmock/gmock.h>
#include <functional>
#include "base/core/text.hpp"
#include "services/bridge/lost_match.hpp"

namespace tarnivel::bridge {
namespace {

struct Game {
    LiveGameSessionTracker tracker;
    // Moves only through after(), so reports without it share the same moment.
    std::uint64_t now = 100'000;

    std::string phase(const char* phase, std::int64_t id) {
        return told(observe_live_game_session(tracker, game_phase_named(phase), id, now));
    }
    std::string live(double time, const char* roster = "A|B") {
        return told(observe_live_client_snapshot(tracker, true, time, roster, now));
    }
    std::string failure() { return told(observe_live_client_failure(tracker, now)); }
    // Returns the game itself, so a wait and the report after it can be chained.
    Game& after(std::uint64_t ms) {
        now += ms;
        return *this;
    }

    // Adds the reason only to an ended view, which lets a test check the state and its cause
    // together.
    static std::string told(const LiveGameSessionView& view) {
        using State = LiveGameSessionView::State;
        switch (view.state) {
            case State::idle:
                return "idle";
            case State::active:
                return "active";
            case State::pending:
                return "pending";
            case State::ended:
                return "ended " + view.reason;
        }
        return "";
    }
};

TEST(LiveGameSession, FollowsTheWitnesses) {
    struct Case {
        const char* name;
        std::function<std::string(Game&)> play;
        const char* expected;
    };
    const Case cases[] = {
        {"pending and back",
         [](Game& g) {
             // The order of the two reports is guaranteed because a braced list evaluates its
             // elements from left to right.
             return join({g.phase("GameStart", 7), g.phase("InProgress", 7)}, ",");
         },
         "pending,active"},
        {"another game",
         [](Game& g) {
             // The first report of game 8 only ends game 7; it takes the second one to start the
             // new match.
             return join({g.phase("InProgress", 8), g.phase("InProgress", 8)}, ",");
         },
         "ended game_id_changed,active"},
        {"the same game never restarts",
         [](Game& g) {
             // An ended game stays ended under its own id, so a late InProgress report can't
             // revive it.
             return join({g.phase("EndOfGame", 7), g.phase("InProgress", 7)}, ",");
         },
         "ended authoritative_phase,ended authoritative_phase"},
        {"waits 19,999 ms",
         [](Game& g) {
             g.phase("GameStart", 7);
             return g.after(19'999).phase("GameStart", 7);
         },
         "pending"},
        {"and no longer",
         [](Game& g) {
             g.phase("GameStart", 7);
             // The limit itself counts: 19,999 ms still waits, and 20,000 ms ends it.
             return g.after(20'000).phase("GameStart", 7);
         },
         "ended pending_timeout"},
        {"two failures in a row",
         [](Game& g) {
             g.phase("GameStart", 7);
             g.failure();
             return g.failure();
         },
         "ended live_client_failed_twice"},
        {"a success between them",
         [](Game& g) {
             g.phase("GameStart", 7);
             g.failure();
             // A successful snapshot resets the count, so the failure after it is the first again.
             g.live(1);
             return g.failure();
         },
         "pending"},
        {"clock goes back",
         [](Game& g) {
             g.live(300);
             g.phase("GameStart", 7);
             return g.live(120);
         },
         "ended clock_regressed"},
        {"clock stands still",
         [](Game& g) {
             g.live(300);
             g.phase("GameStart", 7);
             // Only the wall clock moves; the game clock stays at 300 for 6,000 ms, which ends the
             // match well before the pending limit.
             return g.after(6'000).phase("GameStart", 7);
         },
         "ended clock_stalled"},
        {"clock moves on",
         [](Game& g) {
             g.live(300);
             g.phase("GameStart", 7);
             // The game clock goes from 300 to 305 in 5,000 ms. That proves the match is running
             // and makes it active again, even though the phase still says GameStart.
             g.after(5'000).live(305);
             return g.after(5'000).phase("GameStart", 7);
         },
         "active"},
        {"other players while pending",
         [](Game& g) {
             g.live(1);
             g.phase("GameStart", 7);
             return g.live(2, "A|C");
         },
         "ended roster_changed"},
        {"other players while active",
         [](Game& g) {
             g.live(1);
             // While the phase confirms the match, a changed roster is ignored. The same goes for
             // failures, even three in a row.
             return g.live(2, "A|C");
         },
         "active"},
        {"failures while active",
         [](Game& g) {
             g.failure();
             g.failure();
             return g.failure();
         },
         "active"},
    };
    for (const Case& c : cases) {
        Game game;
        // Every case begins with game 7 running at 100,000 ms.
        ASSERT_EQ(game.phase("InProgress", 7), "active");
        EXPECT_EQ(c.play(game), c.expected) << c.name;
    }
}

// Game and client are both down: nobody tells whether the match goes on.
TEST(LiveGameSession, AMatchThatWasLostInSilenceGoesOn) {
    // Here ends is the expected ended_count. A match lost in silence isn't counted at first, so a
    // quick return leaves 0. After 601,000 ms it has been counted, though game 7 may still resume.
    // A phase that shows it is over counts it too, and then Reconnect can't bring it back.
    const struct {
        const char* name;
        std::function<void(Game&)> meanwhile;
        const char* expected;
        std::uint64_t ends;
    } cases[] = {
        {"the client is back", [](Game&) {}, "active", 0},
        {"after a long time", [](Game& g) { g.after(601'000).phase("None", 0); }, "active", 1},
        {"it was over", [](Game& g) { g.phase("WaitingForStats", 7); }, "ended authoritative_phase", 1},
        {"he plays on elsewhere", [](Game& g) { g.phase("Matchmaking", 0); }, "ended authoritative_phase", 1},
    };
    for (const auto& c : cases) {
        Game game;
        game.phase("InProgress", 7);
        game.live(300);
        game.phase("None", 0);
        game.failure();
        ASSERT_EQ(game.failure(), "ended live_client_failed_twice");
        EXPECT_TRUE(is_lost(observe_live_game_session(game.tracker, GamePhase::none, 0, game.now)));
        // Id 0 names no game, so it can't prove that the lost match is the one being rejoined.
        EXPECT_EQ(game.phase("Reconnect", 0), "ended live_client_failed_twice") << "no game is named yet";
        c.meanwhile(game);
        EXPECT_EQ(game.phase("Reconnect", 7), c.expected) << c.name;
        EXPECT_EQ(game.tracker.ended_count, c.ends) << c.name;
    }
    Game game;
    game.phase("InProgress", 7);
    game.phase("None", 0);
    game.after(20'000).phase("None", 0);
    // Game 8 becomes active at its first report, unlike in the case above where game 7 was still
    // active. The lost match is counted as ended at that point.
    EXPECT_EQ(game.phase("InProgress", 8), "active");
    EXPECT_EQ(game.tracker.ended_count, 1u) << "another match ends the one that was lost";
}

TEST(LiveGameSession, StartsWithoutAnIdOnlyAfterADraft) {
    Game game;
    game.phase("InProgress", 0);
    EXPECT_EQ(game.phase("EndOfGame", 0), "ended authoritative_phase");
    // The finished game never had an id, so 9 could be that same game, and it isn't started. The
    // draft in between shows that a new match begins.
    EXPECT_EQ(game.phase("InProgress", 9), "ended authoritative_phase");
    game.phase("ChampSelect", 0);
    EXPECT_EQ(game.phase("InProgress", 9), "active");
}

}
}
