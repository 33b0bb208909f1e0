/*
 * Runs the player inspector against a scripted client link and checks what it shows, what it asks
 * for and what it keeps. The tests prepare HTTP and client answers, start a refresh or reload for
 * a roster, then read the bridge snapshot, the published events or the log of requests. Held
 * requests freeze a load halfway, so that rosters can change or a second load can begin meanwhile.
 * Background tasks go on after a call returns, so tests wait for them before they count requests
 * or read late results. Two tests at the end cover the shared loads and claims on their own.
 */
#include "services/lcu/inspector.hpp"
#include <gmock/gmock.h>
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_http.hpp"
#include "services/lcu/inspector/page_requests.hpp"
#include "support/client_link/running_link.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"

namespace tarnivel::lcu {
namespace {

// Scripted answers are filed under the method and address together, so this text must match the
// request exactly. The "kr" in it goes with the server key "KR" that the fixture sets.
constexpr std::string_view profiles = "POST https://kr.sgp.invalid/summoner-ledge/v1/regions/kr/summoners/puuids";
constexpr const char* document_event = "tarn:player-inspector-update";

std::string ranks(std::string_view puuid) {
    return fmt::format("GET https://kr.sgp.invalid/leagues-ledge/v2/rankedStats/puuid/{}", puuid);
}
// Without a query this names the history as a whole, and know() files its usual answer there. With
// a query it names a single page, which lets a test answer or count that page alone.
std::string history(std::string_view puuid, std::string_view query = "") {
    return fmt::format("GET https://asia.sgp.invalid/match-history-query/v1/products/lol/player/{}/SUMMARY{}", puuid,
                       query);
}

Json champ_select(std::vector<std::string> allies) {
    Json team = Json::array();
    for (const std::string& puuid : allies)
        team.push(Json::object({{"puuid", puuid}, {"championId", 103}, {"nameVisibilityType", "VISIBLE"}}));
    return Json::object({{"queueId", 420}, {"myTeam", team}});
}

// Somebody looks at the inspector, and the match history services know everybody.
struct Inspected : ScriptedLink {
    Inspected() {
        // Without a holder the refresh functions return null and ask for nothing, so the fixture
        // registers one before any test begins.
        bridge::set_player_inspector_holder(bridge, "main", true);
        // The token is a recognisable word because a test later searches the events and the log
        // for it.
        bridge.inner.lock()->sgp = {.entitlements_token = "secret3", .league_session_token = {}, .server_key = "KR"};
        http.answer(profiles, parsed(R"([{"gameName":"Faker","tagLine":"KR1"}])"));
        for (const char* puuid : {"a-1", "b-2"}) know(puuid);
    }

    // In a season that began a second ago, with one game won on champion 103
    void know(std::string_view puuid) {
        // Both documents take their times from one reading of the clock: the season starts at now
        // - 1000 and the game at now - 500, so the game falls inside the season.
        const std::int64_t now = clock.unix_ms();
        // One win and no losses promise exactly one ranked game, which matches the single game in
        // the history below. The season result depends on that agreement.
        http.answer(ranks(puuid), parsed(fmt::format(R"({{"queueMap":{{"RANKED_SOLO_5x5":{{"wins":1,"losses":0}}}},
            "seasons":{{"RANKED_SOLO_5x5":{{"currentSeasonId":9,"currentSeasonStart":{},"currentSeasonEnd":{}}}}}}})",
                                                     now - 1000, now + 1'000'000'000)));
        const Json games = parsed(fmt::format(R"({{"games":[{{"gameId":1,"queueId":420,"gameCreation":{},
            "participants":[{{"puuid":"{}","championId":103,"win":true,"kills":4,"deaths":2,"assists":6}}]}}]}})",
                                              now - 500, puuid));
        http.answer(history(puuid), games);
        // The season is read page by page. After one game the next page starts at index 1, and
        // this empty answer ends the reading.
        http.answer(history(puuid, "?startIndex=1&count=50&tag=q_420"), parsed(R"({"games":[]})"));
    }

    // Reads the bridge's current snapshot and not an event, so it shows what the latest
    // publication left there.
    Json player(int index = 0) const {
        return bridge::player_inspector_snapshot(bridge)["players"][fmt::format("ally-{}", index)];
    }
    // ASSERT_TRUE leaves just this helper when it fails. The calling test is marked as failed but
    // runs on.
    void wait_for_tasks() {
        ASSERT_TRUE(wait_until([&] { return tasks.running().empty(); }));
    }
    // Counts whatever the HTTP script has seen since the fixture was built, so tests compare it
    // with an earlier reading or a known total.
    int requests() const { return static_cast<int>(http.seen().size()); }
};

TEST(PlayerInspector, ShowsThePlayersAtOnceAndThenWhatIsKnownOfThem) {
    Inspected program;
    // "0-0" has nothing but zeros in it and counts as no identity. That player is shown as hidden
    // although the session calls the name VISIBLE.
    start_inspector_refresh_pregame(program.link, champ_select({"a-1", "0-0"}));

    const Json first = program.next(document_event);
    EXPECT_EQ(first["players"]["ally-0"]["status"], "visible");
    EXPECT_EQ(first["players"]["ally-1"]["status"], "hidden");
    EXPECT_EQ(first["queryStage"]["phase"], "champ-select");
    // Champion select loads 10 games, which is where count=10 in the history request further down
    // comes from.
    EXPECT_EQ(first["settings"]["matchHistoryLoadCount"], 10);

    const Json second = program.next(document_event);
    const Json& player = second["players"]["ally-0"];
    EXPECT_EQ(player["status"], "loaded");
    EXPECT_EQ(player["source"], "sgp");
    EXPECT_EQ(player["identity"]["gameName"], "Faker");
    // 4 kills and 6 assists over 2 deaths: (4 + 6) / 2 = 5.0.
    EXPECT_EQ(player["aggregate"]["kda"], 5.0);
    EXPECT_EQ(second["summary"]["loadedPlayers"], 1);
    EXPECT_EQ(second["summary"]["hiddenPlayers"], 1);
    EXPECT_EQ(program.http.times_seen(history("a-1", "?startIndex=0&count=10")), 1);

    // The season champion needs further history pages, so it follows in an event of its own after
    // the player is already "loaded".
    const Json third = program.next(document_event);
    EXPECT_EQ(third["players"]["ally-0"]["seasonChampion"],
              parsed(R"({"championId":103,"queueType":"RANKED_SOLO_5x5","seasonId":9,"games":1,"wins":1,"kda":5.0})"));
    program.wait_for_tasks();

    // The same players again: what is known is shown at once, and nobody is asked.
    const int before = program.requests();
    start_inspector_refresh_pregame(program.link, champ_select({"a-1", "0-0"}));
    EXPECT_EQ(program.next(document_event)["players"]["ally-0"], third["players"]["ally-0"]);
    // A needless request could still come from a background task, so the count is compared after
    // the tasks have ended.
    program.wait_for_tasks();
    EXPECT_EQ(program.requests(), before);

    // A reload passes over the stored result. The ranks are therefore seen twice: once for the
    // first refresh, once here, and not at all for the refresh in between.
    reload_player_inspector_pregame(program.link, program.scope, champ_select({"a-1", "0-0"}));
    EXPECT_EQ(program.http.times_seen(ranks("a-1")), 2);
    // Neither count can be negative, so a sum of 0 means that the token is in neither the events
    // nor the log.
    EXPECT_EQ(program.count("secret3") + program.log.count("secret3"), 0);
}

// The source is "lcu" when the client gave everything, "mixed" when the services gave a part, and
// "unavailable" when neither could be asked. The status tells separately whether the parts are
// complete.
TEST(PlayerInspector, TakesFromTheClientWhatTheServicesDontGive) {
    struct Case {
        const char* name;
        // Runs after the usual answers are in place, so a case states just its difference from
        // them.
        std::function<void(Inspected&)> change;
        const char *source, *status;
    };
    const Case cases[] = {
        {"no credentials", [](Inspected& p) { p.bridge.inner.lock()->sgp = {}; }, "lcu", "loaded"},
        {"late history", [](Inspected& p) { p.http.fail(history("a-1"), http_failure::timeout); }, "mixed", "loaded"},
        {"unknown player", [](Inspected& p) { p.http.answer(profiles, Json::array()); }, "mixed", "loaded"},
        {"player without a name", [](Inspected& p) { p.http.answer(profiles, parsed("[{}]")); }, "mixed", "loaded"},
        {"client without ranks",
         [](Inspected& p) {
             // Without credentials the client is the one source left. With its ranks missing,
             // profile and matches still arrive, which makes the player "partial" and not
             // "unavailable".
             p.bridge.inner.lock()->sgp = {};
             p.answer(resource::ranked_stats_of("a-1"), "{}", 404);
         },
         "lcu", "partial"},
        {"neither",
         [](Inspected& p) {
             p.bridge.inner.lock()->sgp = {};
             // An empty connection takes away the client as well, so there is nobody left to ask.
             bridge::set_current_lcu_connection(p.bridge, {});
         },
         "unavailable", "unavailable"},
    };
    for (const Case& c : cases) {
        Inspected program;
        program.answer(resource::summoner_of("a-1"), R"({"displayName":"Local"})");
        program.answer(resource::ranked_stats_of("a-1"), "{}");
        // The last index is included: 0 to 9 are the 10 games that champion select asks for.
        program.answer(resource::matches_of("a-1", 0, 9), R"({"games":{"games":[]}})");
        c.change(program);
        // This variant returns after the player data is in, so the snapshot can be read at once.
        // The season may still be loading, hence the wait at the end of the loop.
        refresh_player_inspector_pregame(program.link, program.scope, champ_select({"a-1"}));
        EXPECT_EQ(program.player()["source"], c.source) << c.name;
        EXPECT_EQ(program.player()["status"], c.status) << c.name;
        program.wait_for_tasks();
    }
}

// Five players need at least ten requests for ranks and histories. As nothing is answered at
// first, the requests that got through stay open and can be counted.
TEST(PlayerInspector, AsksForFourThingsAtMostAtOnce) {
    Inspected program;
    std::vector<std::string> puuids;
    for (int i = 0; i < 5; ++i) {
        puuids.push_back(fmt::format("p-{}", i));
        program.http.hold(ranks(puuids.back()));
        program.http.hold(history(puuids.back()));
    }
    program.http.hold(profiles);
    // Has to be the variant that starts in the background, since one that waits for its data would
    // never get past the held requests.
    start_inspector_refresh_pregame(program.link, champ_select(puuids));
    ASSERT_TRUE(program.wait_until([&] { return program.requests() == 4; }));
    // A count of 4 could also mean that the fifth request is just late. That no further permit can
    // be had shows that the limit itself holds it back.
    EXPECT_FALSE(program.link.inspector.requests.try_acquire());
    EXPECT_EQ(program.requests(), 4);

    // Answers release the held requests. As they finish, their permits go to the waiting ones,
    // until all five players are loaded.
    program.http.answer(profiles, parsed(R"([{"gameName":"Faker"}])"));
    for (const std::string& puuid : puuids) program.know(puuid);
    program.wait_for_tasks();
    for (int i = 0; i < 5; ++i) EXPECT_EQ(program.player(i)["status"], "loaded") << i;
}

TEST(PlayerInspector, DropsWhatComesForPlayersNoLongerShown) {
    Inspected program;
    // Keeps the load of a-1 open while the roster changes to b-2, so that its result arrives too
    // late.
    program.http.hold(ranks("a-1"));
    start_inspector_refresh_pregame(program.link, champ_select({"a-1"}));
    ASSERT_TRUE(program.http.wait_for(ranks("a-1")));
    refresh_player_inspector_pregame(program.link, program.scope, champ_select({"b-2"}));
    const Json shown = program.player();

    // Moves the clock so that a late publication would carry a different fetchedAt. With the clock
    // standing still, the comparison below would prove nothing.
    program.clock.advance(1s);
    program.know("a-1");
    program.wait_for_tasks();
    EXPECT_EQ(program.player()["fetchedAt"], shown["fetchedAt"]);
    // Results are stored under server key, puuid and number of games. The late result for a-1 must
    // not be stored either, while b-2 stays.
    EXPECT_FALSE(program.link.inspector.results.lock()->get("KR:a-1:10", program.clock.unix_ms_u64()));
    EXPECT_TRUE(program.link.inspector.results.lock()->get("KR:b-2:10", program.clock.unix_ms_u64()));
}

// A reload normally asks again, but here the same roster is still being loaded. It returns the
// snapshot as it stands, with the player merely "visible", and leaves the work to the first load.
TEST(PlayerInspector, LooksUpTheSamePlayersOnceAtATime) {
    Inspected program;
    program.http.hold(ranks("a-1"));
    start_inspector_refresh_pregame(program.link, champ_select({"a-1"}));
    ASSERT_TRUE(program.http.wait_for(ranks("a-1")));
    EXPECT_EQ(reload_player_inspector_pregame(program.link, program.scope,
                                              champ_select({"a-1"}))["players"]["ally-0"]["status"],
              "visible");
    program.know("a-1");
    program.wait_for_tasks();
    EXPECT_EQ(program.http.times_seen(ranks("a-1")), 1);
    EXPECT_EQ(program.player()["status"], "loaded");
}

TEST(PlayerInspector, SleepsWhileNobodyLooks) {
    Inspected program;
    const Json game = parsed(R"({"phase":"InProgress","gameData":{"teamOne":[{"puuid":"a-1"}]}})");
    // "Reconnect" belongs to the game and not to champion select: the pregame refresh gives null,
    // while the ingame one works and loads 20 games instead of 10.
    bridge::set_gameflow_phase(program.bridge, "Reconnect", "ws");
    EXPECT_TRUE(refresh_player_inspector_pregame(program.link, program.scope, champ_select({"a-1"})).is_null());
    EXPECT_EQ(refresh_player_inspector_ingame(program.link, program.scope, game)["settings"]["matchHistoryLoadCount"],
              20);

    const int before = program.requests();
    // Holder names are trimmed, so " main " releases the "main" that the fixture registered.
    bridge::set_player_inspector_holder(program.bridge, " main ", false);
    EXPECT_TRUE(refresh_player_inspector_ingame(program.link, program.scope, game).is_null());
    EXPECT_EQ(program.requests(), before);
    // The stage is worked out from the phase alone and stays right while nobody looks.
    EXPECT_EQ(resolve_inspector_query_stage(program.bridge)["queryStage"]["phase"], "in-game");
}

TEST(PlayerInspector, ShowsNoSeasonThatDoesntAddUp) {
    Inspected program;
    // The ranks promise one game but the first season page has none. The totals disagree, so no
    // champion is shown.
    program.http.answer(history("a-1", "?startIndex=0&count=50&tag=q_420"), parsed(R"({"games":[]})"));
    refresh_player_inspector_pregame(program.link, program.scope, champ_select({"a-1"}));
    program.wait_for_tasks();
    // The key has to be there with null as its value, which differs from a key that is absent.
    EXPECT_TRUE(program.player().contains("seasonChampion"));
    EXPECT_TRUE(program.player()["seasonChampion"].is_null());
}

TEST(PlayerInspector, DoesWhatPagesAsk) {
    Inspected program;
    ClientLink& link = program.link;
    const Scope& scope = program.scope;
    auto reload = [&](std::string_view puuid) { return reload_inspected_player(link, scope, puuid); };
    constexpr std::string_view not_visible = "player-inspector player is not visible in the current roster";

    bridge::set_gameflow_phase(program.bridge, "Lobby", "ws");
    EXPECT_EQ(reload_player_inspector(link, scope)["queryStage"]["phase"], "lobby");
    EXPECT_EQ(reload("a-1").error().text(), not_visible);

    // Activation builds its roster from the session kept in the bridge, so session and phase are
    // set before a page switches the inspector on.
    program.bridge.inner.lock()->champ_select_session = champ_select({"a-1"});
    bridge::set_gameflow_phase(program.bridge, "ChampSelect", "ws");
    EXPECT_EQ(set_player_inspector_active(link, scope, "overlay-main", true)["players"]["ally-0"]["status"], "loaded");
    program.wait_for_tasks();
    // The puuid is trimmed and compared without regard to case, so " A-1 " finds a-1. The reload
    // asks for the ranks a second time, after the activation did so once.
    EXPECT_EQ(reload(" A-1 ").value()["players"]["ally-0"]["status"], "loaded");
    EXPECT_EQ(program.http.times_seen(ranks("a-1")), 2);
    // The services know b-2, but a page may reload just the players in the current roster.
    EXPECT_EQ(reload("b-2").error().text(), not_visible);
    program.wait_for_tasks();

    // It stays on for the others.
    EXPECT_EQ(set_player_inspector_active(link, scope, "main", false)["players"].size(), 1u);
    // Takes out the events so far, so that the list below holds those of switching off alone.
    program.news();
    const Json off = set_player_inspector_active(link, scope, "overlay-main", false);
    EXPECT_EQ(off["settings"]["enabled"], false);
    EXPECT_TRUE(off["players"].empty());
    EXPECT_THAT(program.news(), testing::ElementsAre(document_event, "tarn:player-inspector:analysis-updated",
                                                     "tarn:player-inspector:clear"));
    // The inspector is already off here, yet a blank puuid gets its own error: the argument is
    // checked before the activity.
    EXPECT_EQ(reload(" ").error().text(), "player-inspector:reload-player: missing puuid");
    EXPECT_EQ(reload("a-1").error().text(), "player-inspector is inactive");
}

// The second task asks for a key whose load is about to fail. It must neither receive the first
// one's exception nor wait forever, but run its own load and get 7.
TEST(SharedLoads, FailedLoadsLeaveOthersToLoadThemselves) {
    SharedLoads<int> loads;
    Signal loading, asks, go_on;
    std::optional<int> found;
    TaskPool tasks;
    const Task first = tasks.start("first", [&](const Scope& scope) {
        auto load = [&]() -> Result<int> {
            loading.raise();
            // The result doesn't matter, because the load throws whether the signal came or the
            // scope ended.
            static_cast<void>(go_on.wait(scope));
            throw std::runtime_error("defect");
        };
        EXPECT_THROW(static_cast<void>(loads.get(scope, "key", load)), std::runtime_error);
    });
    ASSERT_TRUE(loading.wait(Scope().within(test::patience)));
    const Task second = tasks.start("second", [&](const Scope& scope) {
        // Raised just before the call, so the second task may join the running load or arrive
        // after its failure. Both ways must lead to 7.
        asks.raise();
        found = loads.get(scope, "key", [] { return Result<int>(7); }).value();
    });
    ASSERT_TRUE(asks.wait(Scope().within(test::patience)));
    go_on.raise();
    // Both joins come before found is read, since the second task writes it without a lock.
    first.join();
    second.join();
    EXPECT_EQ(found, 7);
}

TEST(Claims, EndWithTheirHolder) {
    Claims claims;
    try {
        // The claim lasts as long as this object. The throw below unwinds the block and destroys
        // it, which frees "a" without an explicit release.
        const auto claim = claims.take("a");
        EXPECT_TRUE(claim);
        EXPECT_FALSE(claims.take("a"));
        EXPECT_TRUE(claims.take("b"));
        throw std::runtime_error("defect");
    } catch (const std::runtime_error&) {
    }
    EXPECT_TRUE(claims.take("a"));
}

}
}
