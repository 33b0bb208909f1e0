/*
 * Checks how a player's recent matches are gathered from the SGP service and the game client,
 * stored, and later completed with timelines. Player scripts both sources and boils a result down
 * to one line, the source followed by the game ids, so that a case checks both the choice and the
 * order. Tests about storage read the rows back with load_stored_history, since what is told and
 * what is kept follow separate rules. Taking the token away leaves the client as the one source,
 * which keeps those tests short.
 */
#include "services/match_history/live_history.hpp"
#include <gmock/gmock.h>
#include "services/lcu/client_http.hpp"
#include "services/match_history/history_sources.hpp"
#include "services/match_store/canonical_matches.hpp"
#include "services/match_store/match_index.hpp"
#include "support/client_link/scripted_player.hpp"
#include "support/client_matches.hpp"
#include "support/parsed.hpp"

namespace tarnivel::match_history {
namespace {

using test::client_match;

struct Player : test::ScriptedPlayer {
    // The client's history, newest first, and the details of each
    void client_has(const Json::Items& matches) {
        http.answer(address("/lol-match-history/v1/products/lol/current-summoner/matches"),
                    test::client_history(matches));
        // The details are scripted too, because reading the list leads to a request for each
        // match.
        for (const Json& match : matches)
            http.answer(address(lcu::resource::game_detail(*match["gameId"].as_i64())), match);
    }
    // Of one queue, "q_420", or without a tag of all
    void service_has(std::string_view tag, const Json::Items& matches) {
        http.answer(page(tag), Json::object({{"games", matches}}));
    }
    void service_fails(std::string_view tag) { http.answer(page(tag), {.status = 500, .body = "down"}); }
    // Answers are found by the exact URL, so these counts, 200 without a tag and 80 with one, have
    // to match what the collecting code asks for.
    static std::string page(std::string_view tag) {
        return sgp(tag.empty() ? "player/p-1/SUMMARY?startIndex=0&count=200"
                               : fmt::format("player/p-1/SUMMARY?startIndex=0&count=80&tag={}", tag));
    }
    // Gives every usual queue and the untagged page an empty answer, so that a test scripts just
    // what differs. A page without an answer would count as a failure, not as empty.
    void service_is_empty() {
        for (const std::string& tag : sgp_history_tags({})) service_has(tag, {});
        service_has("", {});
    }

    // "source 3 2 1"
    std::string collect(const LiveHistorySettings& how = thorough_read) {
        const auto list = collect_live_history(link, scope, account, how);
        if (!list) return "nothing";
        std::string line = list->source;
        for (const Json& match : list->matches) line += " " + match["gameId"].to_text();
        return line;
    }

    const BoundAccount account{"p-1", connection};
};

TEST(LiveHistory, PrefersTheServiceUnlessItHasHoles) {
    struct Case {
        const char* name;
        std::function<void(Player&)> arrange;
        const char* expected;
    };
    const Case cases[] = {
        {"queues and the rest", [](Player& player) { player.service_has("", {client_match(4)}); }, "sgp 5 4"},
        {"a failing queue: the rest stands in for all",
         [](Player& player) {
             // Match 5 was found in q_420, but it is dropped: once a queue fails, the untagged
             // page is taken instead of the queues and not along with them.
             player.service_fails("q_430");
             player.service_has("", {client_match(4)});
         },
         "sgp 4"},
        {"a failing queue, and no rest: the client",
         [](Player& player) {
             player.service_fails("q_430");
             player.service_fails("");
         },
         "lcu 3"},
        {"what the service doesn't know yet",
         [](Player& player) {
             // The service knows 5 but not 9, so the client's list is merged in. Match 5 is in
             // both and is told once.
             player.client_has({client_match(9, "p-1", 2400), client_match(5)});
         },
         "sgp+lcu-current-mode 9 5"},
        {"the client already plays for somebody else",
         [](Player& player) {
             // Without a token the client is the one source left, and its match belongs to p-2,
             // not to the bound account p-1.
             player.use_token({});
             player.client_has({client_match(6, "p-2")});
         },
         "nothing"},
        {"no credentials", [](Player& player) { player.use_token({}); }, "lcu 3"},
    };
    for (const Case& c : cases) {
        Player player;
        // The usual answers come first, so that arrange can replace them.
        player.service_is_empty();
        player.service_has("q_420", {client_match(5)});
        player.client_has({client_match(3)});
        c.arrange(player);
        EXPECT_EQ(player.collect(), c.expected) << c.name;
    }
}

TEST(LiveHistory, AsksForTheQueueThatIsBeingPlayedToo) {
    EXPECT_EQ(sgp_history_tags({2400, 3270}).size(), 6U);
    EXPECT_EQ(sgp_history_tags({2400, 450}).back(), "q_450");
    bridge::BridgeState state;
    // The queue being played is added when it isn't covered yet: 420 and 3270 leave the two extra
    // ones as they are, and 450 comes as a third.
    for (const auto& [queue, extra] : {std::pair(420, 2), std::pair(3270, 2), std::pair(450, 3)}) {
        // The lock is given back at the end of this statement, so it is free when the state is
        // read below.
        state.inner.lock()->queue_id = queue;
        EXPECT_EQ(extra_history_queue_ids(state).size(), extra) << queue;
    }
}

TEST(LiveHistory, GivesUpWhenTheAccountChanges) {
    Player player;
    player.use_token({});
    player.client_has({client_match(3)});
    const std::string detail = player.address(lcu::resource::game_detail(3));
    // Holding back the detail stops the collecting halfway, which leaves time to change the
    // account.
    player.http.hold(detail);
    std::string told;
    const Task collecting = player.tasks.start("collect", [&](const Scope&) { told = player.collect(light_read); });
    // The account must change after the collecting has begun, or the test would merely show a
    // wrong account at the start.
    ASSERT_TRUE(player.http.wait_for(detail));
    lcu::set_current_summoner(player.bridge, Json::object({{"puuid", "p-2"}}));
    player.http.answer(detail, client_match(3));
    // The task writes to told, so it may be read only after the join.
    collecting.join();
    EXPECT_EQ(told, "nothing");
    // Giving up covers the store as well: the match read for p-1 must not have been written.
    EXPECT_FALSE(load_stored_history("p-1"));
}

TEST(LiveHistory, KeepsWhatWasKnownBetter) {
    Player player;
    player.use_token({});
    player.client_has({client_match(3)});
    ASSERT_TRUE(match_store::store_match_summary("riot:p-1", "lcu",
                                                 parsed(R"({"gameId":3,"teamKills":9.0,"combatBreakdown":"known"})")));
    // The client doesn't tell match 2, so it can come into the list from the store alone.
    ASSERT_TRUE(match_store::store_match_summary("riot:p-1", "lcu", parsed(R"({"gameId":2,"queueId":2400})")));
    player.answer(lcu::resource::game_detail(3), "gone", 404);
    EXPECT_EQ(player.collect(light_read), "lcu-light 3 2");
    EXPECT_EQ(load_stored_history("p-1")->matches[0]["teamKills"], 9.0) << "the row alone doesn't tell";

    // With the detail there, teamKills goes from 9 to 20. The detail has no combatBreakdown, so
    // the stored one stays.
    player.http.answer(player.address(lcu::resource::game_detail(3)), client_match(3));
    EXPECT_EQ(player.collect(light_read), "lcu-light 3 2");
    const Json match = load_stored_history("p-1")->matches[0];
    EXPECT_EQ(match["teamKills"], 20.0);
    EXPECT_EQ(match["combatBreakdown"], "known");

    const int asked = player.http.times_seen(player.address(lcu::resource::game_detail(3)));
    player.collect(light_read);
    EXPECT_EQ(player.http.times_seen(player.address(lcu::resource::game_detail(3))), asked) << "it is known";
}

TEST(LiveHistory, CountsAsSyncedOnceItWasToldWhole) {
    Player player;
    player.use_token({});
    player.client_has({client_match(3)});
    // The page after the first 200 matches. While it fails, the matches found are still told, but
    // the sync time stays 0, since the history may go on.
    const std::string next_page = player.address(lcu::resource::own_matches(200, 399));
    player.http.answer(next_page, {.status = 500, .body = "down"});
    EXPECT_EQ(player.collect(), "lcu 3");
    EXPECT_EQ(load_stored_history("p-1")->last_sync_time, 0);
    // An empty page shows where the history ends, so the read is whole and gets the current time.
    player.http.answer(next_page, test::client_history({}));
    player.collect();
    EXPECT_EQ(load_stored_history("p-1")->last_sync_time, player.clock.unix_ms());
}

// Remakes and Mayhem matches among the newest don't keep others from being completed, and neither does the source that
// the row came from.
TEST(LiveHistory, CompletesTheMatchesThatCount) {
    Player player;
    player.use_token({});
    player.client_has({client_match(3), client_match(1)});
    const test::Variable limit("TARNIVEL_GPI_BACKGROUND_TIMELINE_ENRICH_LIMIT", "2");
    // Newest first the rows are 4, 3, 2 and 1. With a limit of 2, match 4 (queue 2400) and match 2
    // (200 seconds long) must not use up a place, which leaves 3 and 1.
    for (const char* row :
         {R"({"gameId":4,"gameCreation":4,"queueId":2400})", R"({"gameId":3,"gameCreation":3,"queueId":420})",
          R"({"gameId":2,"gameCreation":2,"queueId":420,"gameDuration":200})",
          R"({"gameId":1,"gameCreation":1,"queueId":420})"})
        ASSERT_TRUE(match_store::store_match_summary("riot:p-1", "sgp", parsed(row)));
    // Just these two have a timeline to give. The client answers for them although the rows are
    // stored as "sgp".
    for (int id : {1, 3})
        player.answer(fmt::format("/lol-match-history/v1/game-timelines/{}", id),
                      R"({"frames":[{"timestamp":0},{"timestamp":60000}]})");
    LocalMatchHistory list = load_stored_history("p-1").value();
    ASSERT_TRUE(complete_timelines(player.link, player.scope, player.account, list));
    // The list passed in is changed in place. Index 1 is match 3, and its two frames are counted.
    EXPECT_EQ(list.matches[1]["gpiTimelineDerived"]["timelineFrames"], 2);
    // Read from the store again, so the timelines must have been written there too. Matches 4 and
    // 2 still have none, but they don't make the history need another round.
    EXPECT_FALSE(history_needs_timeline_enrichment(load_stored_history("p-1").value()));
}

}
}
