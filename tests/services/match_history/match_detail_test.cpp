#include "services/match_history/match_detail.hpp"
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "base/core/text.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/lcu/client_http.hpp"
#include "services/match_history/local_history.hpp"
#include "services/match_store/match_index.hpp"
#include "support/client_link/scripted_player.hpp"
#include "support/client_matches.hpp"
#include "support/parsed.hpp"

namespace tarnivel::match_history {
namespace {

using test::client_match;

const char* const token = "/entitlements/v1/token";
const char* const client_error =
    "LCU GET https://127.0.0.1:50123/lol-match-history/v1/games/7 responded 404 Not Found: gone: status 404";

struct Player : test::ScriptedPlayer {
    void has_stored(std::string_view source) {
        ASSERT_TRUE(match_store::store_canonical_match("riot:p-1", 7, source, client_match(7)));
    }
    void client_answers() { answer(game, client_match(7).to_text()); }
    void service_answers(std::string_view body = "", int status = 200) {
        answer_sgp("EUW_7/SUMMARY", body.empty() ? client_match(7).to_text() : std::string(body), status);
    }

    // "source cached warning", or the error
    std::string fetch() {
        const auto match = fetch_match_detail(link, scope, 7);
        if (!match) return match.error().text();
        EXPECT_EQ(match->detail["participants"].size(), 10U);
        return fmt::format("{}{} {}", match->source, match->from_cache ? " cached" : "", match->warning.value_or("-"));
    }

    const std::string game = lcu::resource::game_detail(7);
};

TEST(MatchDetail, ComesFromTheBestSourceAndSaysWhatFailed) {
    struct Case {
        const char* name;
        std::function<void(Player&)> arrange;
        const char* expected;
    };
    const Case cases[] = {
        {"a copy from the service is final",
         [](Player& player) {
             player.has_stored("sgp-detail");
             player.service_answers("down", 500);
         },
         "sgp-detail cached -"},
        {"the service is better than another copy",
         [](Player& player) {
             player.has_stored("lcu-detail");
             player.service_answers();
         },
         "sgp -"},
        {"a copy is as good as the client",
         [](Player& player) {
             player.has_stored("lcu-detail");
             player.service_answers("down", 500);
             player.client_answers();
         },
         "lcu-detail cached SGP unavailable; reused cached official detail"},
        {"the client stands in for the service",
         [](Player& player) {
             player.service_answers("down", 500);
             player.client_answers();
         },
         "lcu -"},
        {"both fail",
         [](Player& player) {
             player.service_answers("down", 500);
             player.answer(player.game, "gone", 404);
         },
         "LCU detail fetch failed: gone; SGP fallback failed: HTTP 500: down"},
        {"the client fails, and the service can't be asked",
         [](Player& player) {
             player.use_token({});
             player.answer(player.game, "gone", 404);
         },
         "LCU detail fetch failed: gone; SGP entitlements token or server id not available"},
        {"refused, and no new token",
         [](Player& player) {
             player.service_answers("", 401);
             player.answer(player.game, "gone", 404);
         },
         "LCU detail fetch failed: gone; SGP entitlements token refresh failed"},
        {"refused with the new token too",
         [](Player& player) {
             player.service_answers("", 401);
             player.answer(token, R"({"accessToken":"new"})");
             player.answer(player.game, "gone", 404);
         },
         "LCU detail fetch failed: gone; SGP fallback after token refresh failed: unauthorized (401/403) — token may "
         "be "
         "stale"},
        {"no client, and the service answers",
         [](Player& player) {
             player.service_answers();
             player.without_client();
         },
         "sgp -"},
        {"no client, and refused",
         [](Player& player) {
             player.service_answers("", 401);
             player.without_client();
         },
         "LCU credentials unavailable; SGP token expired and no LCU credentials are available for refresh"},
        {"no client, and the service fails",
         [](Player& player) {
             player.service_answers("down", 500);
             player.without_client();
         },
         "LCU credentials unavailable; SGP fallback failed: HTTP 500: down"},
        {"nobody to ask",
         [](Player& player) {
             player.use_token({});
             player.without_client();
         },
         "match detail source unavailable"},
    };
    for (const Case& c : cases) {
        Player player;
        c.arrange(player);
        EXPECT_EQ(replace_all(player.fetch(), client_error, "gone"), c.expected) << c.name;
        EXPECT_EQ(player.log.count("session") + player.log.count("old"), 0) << c.name;
    }
}

TEST(MatchDetail, ARefusedTokenIsRenewedForTheSameAccountAlone) {
    Player player;
    player.service_answers("", 401);
    player.http.hold(player.address(token));
    std::string told;
    const Task fetch = player.tasks.start("fetch", [&](const Scope&) { told = player.fetch(); });
    ASSERT_TRUE(player.http.wait_for(player.address(token)));
    lcu::set_current_summoner(player.bridge, Json::object({{"puuid", "p-2"}}));
    player.client_answers();
    player.answer(token, R"({"accessToken":"new"})");
    fetch.join();
    EXPECT_EQ(told, "lcu -");
    EXPECT_EQ(player.http.times_seen(player.sgp("EUW_7/SUMMARY")), 1);
}

TEST(MatchDetail, ARowOfTheHistoryIsNone) {
    Player player;
    const Json row = test::history_row(client_match(7));
    ASSERT_TRUE(match_store::store_canonical_match("riot:p-1", 7, "lcu-history", row));
    EXPECT_FALSE(lookup_match_detail_cache(7, "p-1"));
    persist_match_details_batch({&row, 1}, "p-1", "sgp-history");
    EXPECT_FALSE(lookup_match_detail_cache(7, "p-1"));
    player.service_answers("down", 500);
    player.client_answers();
    EXPECT_EQ(player.fetch(), "lcu -");
    EXPECT_EQ(player.fetch(), "lcu-detail cached SGP unavailable; reused cached official detail");
}

TEST(MatchDetail, OnlyThePlayersOwnMatchesJoinTheList) {
    const test::ScriptedPlayer player;
    persist_match_detail(8, client_match(8, "p-9"), "p-1", "lcu-detail", "");
    EXPECT_FALSE(load_stored_history("p-1"));

    // What only the row knew stays, and the list still has to be synced.
    ASSERT_TRUE(
        match_store::store_match_summary("riot:p-1", "sgp", parsed(R"({"gameId":7,"combatBreakdown":"known"})")));
    persist_match_detail(7, client_match(7), "p-1", "sgp-detail", "");
    const LocalMatchHistory list = load_stored_history("p-1").value();
    ASSERT_EQ(list.matches.size(), 1U);
    EXPECT_EQ(list.matches[0]["combatBreakdown"], "known");
    EXPECT_EQ(list.matches[0]["killParticipation"], 0.75);
    EXPECT_EQ(list.last_sync_time, 0);
}

TEST(MatchDetail, IsFoundInFilesToo) {
    const test::ScriptedPlayer player;
    const fs::path file = app_data_dir().value() / "match_detail_cache" / "7.json";
    const Json whole = Json::object({{"schemaVersion", "match_detail_cache_v2"},
                                     {"matchContext", parsed(R"({"schemaVersion":"match_context_v1"})")},
                                     {"accountKey", "P-1"},
                                     {"source", "lcu-detail"},
                                     {"data", client_match(7)}});
    struct Case {
        const char *name, *changes, *puuid, *expected;
    };
    const Case cases[] = {
        {"in other letters", "{}", "p-1", "lcu-detail"},
        {"another account's", "{}", "p-2", "none"},
        {"for nobody in particular", "{}", "", "lcu-detail"},
        {"no source", R"({"source":" "})", "p-1", "tarnivel-detail-cache"},
        {"another schema", R"({"schemaVersion":"match_detail_cache_v1"})", "p-1", "none"},
        {"another context", R"({"matchContext":{}})", "p-1", "none"},
    };
    for (const Case& c : cases) {
        ASSERT_TRUE(replace_json(file, changed(whole, c.changes)));
        const auto found = lookup_match_detail_cache(7, c.puuid);
        EXPECT_EQ(found ? found->source : "none", c.expected) << c.name;
    }
}

TEST(MatchDetail, IsKeptInAFileWhereTheDatabaseFails) {
    Player player;
    fs::create_directories(app_data_dir().value() / "match_data_hub_v1.sqlite3");  // no place for a database
    player.service_answers();
    EXPECT_EQ(player.fetch(), "sgp -");
    EXPECT_EQ(player.fetch(), "sgp-detail cached -");
    EXPECT_EQ(load_stored_history("p-1").value().matches.size(), 1U);
}

TEST(MatchDetail, PagesGetItWithContextAndScores) {
    const test::ScriptedPlayer player;
    const Json answer = attach_match_impact({.detail = client_match(7), .source = "lcu", .puuid = "p-1"});
    EXPECT_EQ(answer["success"], true);
    EXPECT_EQ(answer["game"], answer["data"]);
    EXPECT_EQ(answer["matchContext"]["focus"]["championId"], 101);
    EXPECT_EQ(answer["matchImpactScorecard"]["schemaVersion"], "match_impact_scorecard_v1");
    EXPECT_TRUE(answer["warning"].is_null());
}

}
}
