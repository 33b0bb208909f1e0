#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/lcu/lcu_sgp_circuit.hpp"
#include "services/match_history/lcu_sgp_detail.hpp"
#include "services/match_history/lcu_timeline_source.hpp"
#include "support/client_link/scripted_player.hpp"
#include "support/parsed.hpp"

namespace tarnivel::match_history {
namespace {

const std::string sgp_timeline = test::ScriptedPlayer::sgp("EUW_7/DETAILS");
const std::string sgp_summary = test::ScriptedPlayer::sgp("EUW_7/SUMMARY");
const char* const client_timeline = "/lol-match-history/v1/game-timelines/7";
const char* const token = "/entitlements/v1/token";
const char* const two_frames = R"({"frames":[{"timestamp":0},{"timestamp":60000}]})";

struct Player : test::ScriptedPlayer {
    void answer_sgp(std::string_view body, int status = 200) {
        http.answer(sgp_timeline, {.status = status, .body = std::string(body)});
    }

    // "source cached failure", or the error
    std::string fetch() {
        const auto fetched = fetch_timeline_from_sources(link, scope, 7);
        if (!fetched) return fetched.error().text();
        EXPECT_FALSE(fetched->timeline["frames"].items().empty());
        return fmt::format("{}{} {}", fetched->source, fetched->from_cache ? " cached" : "",
                           fetched->first_failure.value_or("-"));
    }
};

TEST(TimelineSource, AnEmptyTimelineIsNone) {
    Player player;
    player.answer_sgp(R"({"json":{"frames":[]}})");
    player.answer(client_timeline, two_frames);
    EXPECT_EQ(player.fetch(), "lcu sgp_timeline_frames_unavailable");
    const std::size_t sent = player.http.seen().size();
    EXPECT_EQ(player.fetch(), "lcu cached -");
    EXPECT_EQ(player.http.seen().size(), sent) << "it is stored";
}

TEST(TimelineSource, TellsTheFirstFailure) {
    struct Case {
        const char* name;
        std::function<void(Player&)> arrange;
        const char* expected;
    };
    const Case cases[] = {
        {"the service comes first",
         [](Player& player) { player.answer_sgp(R"({"json":{"frames":[{"timestamp":5}]}})"); }, "sgp -"},
        {"nobody to ask",
         [](Player& player) {
             player.use_token({});
             player.without_client();
         },
         "match_timeline_unavailable"},
        {"the client without frames",
         [](Player& player) {
             player.use_token({});
             player.answer(client_timeline, "{}");
         },
         "lcu_timeline_frames_unavailable"},
        {"both fail",
         [](Player& player) {
             player.answer_sgp("down", 500);
             player.answer(client_timeline, "gone", 404);
         },
         "HTTP 500: down"},
        {"refused, and no client to give a new token",
         [](Player& player) {
             player.answer_sgp("", 401);
             player.without_client();
         },
         "sgp_timeline_unauthorized_without_lcu_credentials"},
        {"refused, and the client gives none",
         [](Player& player) {
             player.answer_sgp("", 403);
             player.answer(token, "{}");
             player.answer(client_timeline, two_frames);
         },
         "lcu sgp_entitlements_token_unavailable_after_refresh"},
        {"the service is given a rest",
         [](Player& player) {
             for (int i = 0; i < 3; ++i) lcu::record_sgp_failure(player.link, "detail", "down");
             player.answer(client_timeline, two_frames);
         },
         "lcu sgp_circuit_open"},
    };
    for (const Case& c : cases) {
        Player player;
        c.arrange(player);
        EXPECT_EQ(player.fetch(), c.expected) << c.name;
        EXPECT_EQ(player.log.count("session") + player.log.count("old"), 0) << c.name;
    }
    Player player;
    EXPECT_EQ(fetch_timeline_from_sources(player.link, player.scope, 0).error().text(), "invalid_game_id");
    EXPECT_TRUE(player.http.seen().empty());
}

TEST(TimelineSource, OneNewTokenIsEnoughForAll) {
    Player player;
    player.answer_sgp("", 401);
    player.http.hold(player.address(token));
    std::vector<std::string> told(2);
    std::vector<Task> fetches;
    for (std::string& each : told)
        fetches.push_back(player.tasks.start("fetch", [&](const Scope&) { each = player.fetch(); }));
    ASSERT_TRUE(player.http.wait_for(sgp_timeline, 2));
    ASSERT_TRUE(player.http.wait_for(player.address(token)));
    player.answer_sgp(R"({"json":{"frames":[{"timestamp":5}]}})");
    player.answer(token, R"({"accessToken":"new"})");
    for (const Task& fetch : fetches) fetch.join();

    EXPECT_THAT(told, testing::Each("sgp -"));
    EXPECT_EQ(player.http.times_seen(player.address(token)), 1);
    EXPECT_EQ(player.bridge.inner.lock()->sgp.entitlements_token, "new");
}

TEST(TimelineSource, ATokenStaysWithTheClientThatGaveIt) {
    Player player;
    player.answer_sgp("", 401);
    player.http.hold(player.address(token));
    const Task fetch = player.tasks.start("fetch", [&](const Scope&) { player.fetch(); });
    ASSERT_TRUE(player.http.wait_for(player.address(token)));

    lcu::LcuConnection other = player.connection;
    other.port += 1;
    bridge::set_current_lcu_connection(player.bridge, other);
    player.bridge.inner.lock()->sgp = {"theirs", "their session", "KR"};
    player.answer(token, R"({"accessToken":"new"})");
    fetch.join();
    EXPECT_EQ(player.bridge.inner.lock()->sgp.entitlements_token, "theirs");
    EXPECT_EQ(player.bridge.inner.lock()->sgp.server_key, "KR");
}

TEST(TimelineSource, TakesOverOlderFiles) {
    struct Case {
        const char *name, *content, *expected;
    };
    const Case cases[] = {
        {"as it was", two_frames, "tarnivel-timeline-cache cached -"},
        {"with its source", R"({"source":" sgp ","data":{"frames":[1]}})", "sgp cached -"},
        {"a blank source", R"({"source":"  ","data":{"frames":[1]}})", "tarnivel-timeline-cache cached -"},
        {"empty", R"({"source":"sgp","data":{"frames":[]}})", "match_timeline_unavailable"},
        {"damaged", R"({"source":"sg)", "match_timeline_unavailable"},
    };
    for (const Case& c : cases) {
        Player player;
        player.use_token({});
        player.without_client();
        const fs::path file = app_data_dir().value() / "match_timeline_cache" / "7.json";
        ASSERT_TRUE(replace_file(file, c.content));
        EXPECT_EQ(player.fetch(), c.expected) << c.name;
        fs::remove(file);
        EXPECT_EQ(player.fetch(), c.expected) << c.name << ", from the database";
    }
}

TEST(TimelineSource, KeepsAFileWhereTheDatabaseFails) {
    Player player;
    fs::create_directories(app_data_dir().value() / "match_data_hub_v1.sqlite3");  // no place for a database
    player.answer_sgp(R"({"json":{"frames":[{"timestamp":5}]}})");
    EXPECT_EQ(player.fetch(), "sgp -");
    EXPECT_EQ(player.log.count("using legacy JSON fallback"), 1);
    EXPECT_EQ(player.fetch(), "sgp cached -");
    const Json file = read_json(app_data_dir().value() / "match_timeline_cache" / "7.json").value();
    EXPECT_EQ(file["cachedAt"], player.clock.unix_ms());
}

TEST(TimelineSource, TellsTheMatchListWhatTheTimelineSays) {
    Player player;
    const Json entry = parsed(R"({"gameId":"7","participantId":1})");
    const Json detail =
        parsed(R"({"participants":[{"participantId":1,"teamId":100},{"participantId":2,"teamId":200}]})");
    const auto analysed = [&] {
        return fetch_timeline_with_sgp_refresh(player.link, player.scope, entry, detail, "p-1");
    };
    EXPECT_EQ(analysed(), parsed(R"({"gameId":"7","participantId":1,"combatTimelineAvailable":false,
        "combatTimelineSource":null,"combatBreakdown":{"available":false,"source":null,
        "reason":"network error: connect"}})"));

    player.answer(client_timeline, two_frames);
    const Json after = analysed();
    EXPECT_EQ(after["combatTimelineSource"], "lcu");
    EXPECT_EQ(after["combatBreakdown"]["available"], true);
    EXPECT_EQ(after["gpiTimelineDerived"]["timelineFrames"], 2);

    bridge::set_gameflow_phase(player.bridge, "InProgress", "http");
    EXPECT_EQ(analysed(), entry) << "nothing happens during a game";
}

TEST(SgpDetail, CountsFailuresOfTheServiceAlone) {
    Player player;
    const lcu::SgpAccess access{.server_key = "EUW", .entitlements_token = "old"};
    const auto ask = [&](int status, std::string_view body) {
        player.http.answer(sgp_summary, {.status = status, .body = std::string(body)});
        return fetch_sgp_game_detail(player.link, player.scope, access, 7);
    };
    for (int i = 0; i < 3; ++i) EXPECT_EQ(ask(401, "").error().kind, lcu::SgpError::Kind::Unauthorized);
    ASSERT_FALSE(lcu::sgp_circuit_open(player.link));
    EXPECT_FALSE(ask(500, "down"));
    EXPECT_FALSE(ask(200, "<html>"));
    EXPECT_EQ(ask(200, R"({"json":1})"), parsed(R"({"json":1})"));
    for (int i = 0; i < 3; ++i) {
        ASSERT_FALSE(lcu::sgp_circuit_open(player.link)) << i;
        EXPECT_FALSE(ask(500, "down"));
    }
    const int sent = player.http.times_seen(sgp_summary);
    EXPECT_EQ(lcu::describe_sgp_error(ask(200, "{}").error()), "HTTP 503: sgp_circuit_open");
    EXPECT_EQ(player.http.times_seen(sgp_summary), sent);
}

}
}
