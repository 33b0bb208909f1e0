#include "services/lcu/replays.hpp"
#include <gtest/gtest.h>
#include "services/bridge/gameflow.hpp"
#include "support/client_link/running_link.hpp"
#include "support/client_matches.hpp"
#include "support/parsed.hpp"

namespace tarnivel::lcu {
namespace {

constexpr const char* enabled =
    R"({"isReplaysEnabled":true,"isReplaysForMatchHistoryEnabled":true,"gameVersion":"16.1"})";

std::string shown(const Json& state) {
    return fmt::format("{} {} {}{}", state["state"].as_text().value_or(""), state["reason"].as_text().value_or("-"),
                       state["canDownload"] == Json(true) ? "download" : "",
                       state["canWatch"] == Json(true) ? "watch" : "");
}

TEST(ReplayState, SaysWhatCanBeDoneNow) {
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"", "", "download - download"},
        {"", "null", "download - download"},
        {"", R"({"state":"watch"})", "watch - watch"},
        {"", R"({"state":"incompatible"})", "incompatible - "},
        {R"("isPlayingGame":true)", R"({"state":"watch"})", "watch game_in_progress "},
        {R"("isPatching":true)", R"({"state":"watch"})", "unavailable client_patching "},
        {R"("isReplaysEnabled":"true","isPatching":true)", "", "unavailable replays_disabled "},
    };
    for (const auto& [differs, metadata, expected] : cases) {
        Json configuration = parsed(enabled);
        const Json changes = parsed(fmt::format("{{{}}}", differs));
        for (const auto& [key, value] : changes.members()) configuration.set(key, value);
        const std::string_view known = metadata;
        EXPECT_EQ(
            shown(build_replay_state(configuration, 7, known.empty() ? std::nullopt : std::optional(parsed(known)))),
            expected)
            << differs << " " << metadata;
    }
    const auto progress = [](const char* value) {
        return build_replay_state(Json(), 7,
                                  parsed(fmt::format(R"({{"downloadProgress":{}}})", value)))["downloadProgress"];
    };
    EXPECT_EQ(progress("150"), 100.0);
    EXPECT_EQ(progress("-3"), 0.0);
    EXPECT_TRUE(progress("\"50\"").is_null());
}

struct Replays : ScriptedLink, testing::Test {
    Replays() {
        answer("/lol-replays/v1/configuration", enabled);
        answer(metadata, "{}", 404);
    }
    ReplayOf replay() { return find_replay(link, 7).value(); }
    int ordered(const char* what) const { return http.times_seen("POST " + address(what).substr(4)); }
    void answer_order(const char* path) {
        http.answer("POST " + address(path).substr(4), {.status = 200, .body = "{}"});
    }

    static constexpr const char* metadata = "/lol-replays/v1/metadata/7";
    static constexpr const char* create = "/lol-replays/v2/metadata/7/create";
    static constexpr const char* download = "/lol-replays/v1/rofls/7/download";
};

TEST_F(Replays, AreOfThePlayersOwnMatches) {
    answer("/lol-summoner/v1/current-summoner", R"({"puuid":" P-1 "})");
    answer("/lol-match-history/v1/games/7", test::client_match(7).to_text());
    EXPECT_EQ(verify_replay_match_owned(scope, replay()).value().puuid, "P-1");
    answer("/lol-match-history/v1/games/7", test::client_match(7, "p-2").to_text());
    EXPECT_EQ(verify_replay_match_owned(scope, replay()).error().text(), "replay_match_not_owned");
    answer("/lol-match-history/v1/games/7", "{}", 500);
    EXPECT_EQ(verify_replay_match_owned(scope, replay()).error().text(), "replay_match_unavailable");
    answer("/lol-summoner/v1/current-summoner", R"({"puuid":" "})", 200);
    EXPECT_EQ(find_replay(link, 0).error().text(), "invalid_game_id");
    bridge::set_current_lcu_connection(bridge, {});
    EXPECT_EQ(find_replay(link, 7).error().text(), "lcu_unavailable");
}

// The client knows nothing of the replay until it is asked to look for it.
TEST_F(Replays, ArePreparedBeforeTheyAreDownloaded) {
    answer_order(create);
    answer_order(download);
    const Json match = test::client_match(7);
    Result<Json> state = fail("");
    std::atomic<bool> ended = false;
    std::jthread asking([&] {
        state = download_replay(scope, replay(), match);
        ended = true;
    });
    ASSERT_TRUE(wait_until([&] { return ended.load(); }));
    asking.join();
    EXPECT_EQ(shown(state.value()), "download - download");
    EXPECT_EQ(ordered(download), 1);
    EXPECT_EQ(http.times_seen(address(metadata)), 1 + 21 + 1);
    const auto requests = http.seen();
    const auto description =
        std::ranges::find_if(requests, [](const auto& each) { return each.url.ends_with(create); });
    ASSERT_NE(description, requests.end());
    EXPECT_EQ(parsed(description->body), Json::object({{"gameVersion", "16.1"},
                                                       {"gameType", "MATCHED_GAME"},
                                                       {"queueId", 420},
                                                       {"gameEnd", *match["gameCreation"].as_i64() + 1'800'000}}));

    answer(metadata, R"({"state":"watch"})");
    EXPECT_EQ(shown(download_replay(scope, replay(), match).value()), "watch - watch");
    EXPECT_EQ(ordered(download), 1) << "it is there";
    answer(metadata, R"({"state":"download"})");
    EXPECT_EQ(watch_replay(scope, replay()).error().text(), "replay_not_ready");
}

}
}
