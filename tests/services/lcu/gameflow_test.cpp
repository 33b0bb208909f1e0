#include "services/lcu/gameflow.hpp"
#include <gmock/gmock.h>
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/champ_select_probe.hpp"
#include "services/lcu/client_data.hpp"
#include "services/lcu/client_http.hpp"
#include "services/lcu/game_activity.hpp"
#include "support/client_link/running_link.hpp"

namespace tarnivel::lcu {
namespace {

using testing::ElementsAre;

const std::string draft = R"({"gameId":7,"queueId":420})";

TEST(Gameflow, ATransitionEndsADraftThatIsOver) {
    struct Case {
        const char* from;
        const char* to;
        bool cleared;
    };
    const Case cases[] = {
        {"ChampSelect", "InProgress", true}, {"ChampSelect", "GameStart", true}, {"ChampSelect", "Lobby", true},
        {"EndOfGame", "ChampSelect", false}, {"Lobby", "ChampSelect", false},    {"Lobby", "InProgress", true},
        {"Lobby", "Matchmaking", false},     {"ChampSelect", "Strange", false},  {"InProgress", " InProgress ", false},
        {"Matchmaking", "EndOfGame", true},
    };
    for (const Case& c : cases) {
        ScriptedLink client;
        bridge::set_gameflow_phase(client.bridge, c.from, "http");
        store_champ_select_session(client.bridge, *parse_json(draft));
        client.bridge.inner.lock()->champ_select_miss_count = 3;
        observe_gameflow_phase_ws(client.link, c.to);
        EXPECT_EQ(!bridge::has_champ_select_session(client.bridge), c.cleared) << c.from << " to " << c.to;
        EXPECT_EQ(client.bridge.inner.lock()->champ_select_miss_count, c.cleared ? 0u : 3u) << c.from;
    }
}

TEST(Gameflow, PollsTellChangesAndEventsTellAll) {
    ScriptedLink client;
    std::vector<std::string> heard;
    client.link.observers.phase_changing.add([&](const PhaseChange& change) {
        heard.push_back(fmt::format("{} to {} while {}", change.old_phase, change.phase,
                                    bridge::current_raw_gameflow_phase(client.bridge)));
    });
    client.link.observers.phase_reported.add([&](const PhaseReport& report) {
        heard.push_back(fmt::format("{} {}{}", report.effective_phase, report.in_game ? "playing" : "idle",
                                    report.changed ? " now" : ""));
    });
    client.link.observers.phase_announced.add([&](GamePhase phase) { heard.push_back(fmt::format("told {}", phase)); });
    EXPECT_TRUE(observe_gameflow_phase_http(client.link, "InProgress", "test"));
    client.news();
    EXPECT_FALSE(observe_gameflow_phase_http(client.link, "InProgress", "test"));
    EXPECT_THAT(client.news(), ElementsAre(R"(GAMEFLOW_PHASE "InProgress")"));
    observe_gameflow_phase_ws(client.link, "InProgress");
    EXPECT_THAT(heard, ElementsAre("Unknown to InProgress while Unknown", "InProgress playing now", "told InProgress",
                                   "InProgress playing", "InProgress playing", "told InProgress"));
}

TEST(Gameflow, AFullscreenNoticeHoldsForOneMatch) {
    struct Case {
        const char* from;
        const char* to;
        std::optional<std::int64_t> noted, current;
        bool ends;
    };
    const Case cases[] = {
        {"ChampSelect", "GameStart", 1, 1, true},  {"Lobby", "InProgress", 1, 1, false},
        {"Lobby", "InProgress", 1, 2, true},       {"Lobby", "InProgress", {}, 2, true},
        {"None", "Reconnect", 1, 1, false},        {"None", "Reconnect", 1, 2, true},
        {"ChampSelect", "Reconnect", 1, 1, false}, {"None", "Reconnect", 1, 0, false},
        {"None", "Reconnect", {}, 2, false},       {"InProgress", "EndOfGame", 1, 2, false},
    };
    for (const Case& c : cases)
        EXPECT_EQ(ends_fullscreen_notice({game_phase_named(c.from), game_phase_named(c.to)}, c.noted, c.current),
                  c.ends)
            << c.from << " to " << c.to << ", " << c.noted.value_or(-1) << " and " << c.current.value_or(-1);
}

TEST(ChampSelectProbe, EndsADraftThatTheClientHasNoMore) {
    ScriptedLink client;
    bridge::set_gameflow_phase(client.bridge, "Lobby", "http");
    auto probe = [&] { probe_champ_select_http(client.link, Scope(), client.connection, "test"); };
    auto stored = [&] { return bridge::has_champ_select_session(client.bridge); };
    const std::string path(resource::champ_select_session);

    for (int i = 0; i < 5; ++i) probe();
    client.send_event(path, draft);
    for (int i = 0; i < 3; ++i) probe();
    EXPECT_TRUE(stored()) << "what was missed before the draft doesn't count";

    client.answer(path, draft);
    client.news();
    probe();
    EXPECT_THAT(client.news(), testing::IsEmpty()) << "the same session again";

    client.answer(path, "{}");
    for (int i = 0; i < 3; ++i) probe();
    client.http.fail(client.address(path), http_failure::timeout);
    for (int i = 0; i < 5; ++i) probe();
    client.answer(path, "{}", 500);
    probe();
    EXPECT_TRUE(stored()) << "a client that doesn't answer says nothing";

    client.answer(path, "{}", 400);
    probe();
    EXPECT_FALSE(stored());
    EXPECT_THAT(client.news(), testing::IsSupersetOf({"CHAMP_SELECT null", "tarn:champ-select null",
                                                      "tarn:draft-session-update null", "tarn:algo-result null"}));
}

TEST(GameActivity, FollowsTheClientAndItsPhases) {
    GamePresence presence;
    const GameActivity& activity = presence.gameActivity;
    const auto connect = [&](bool connected, ConnectionGeneration generation) {
        set_presence_game_connection(presence, league_client_activity, connected, generation, 5);
    };
    connect(true, ConnectionGeneration::kept);
    connect(true, ConnectionGeneration::kept);
    EXPECT_EQ(activity.connectionGeneration, 1u);
    set_presence_game_phase(presence, {" league_of_legends", "league_lcu_v1", "lcu_gameflow "},
                            {GamePhase::in_progress, game_activity_stage(GamePhase::in_progress), true}, 6);
    EXPECT_EQ(activity.connectionGeneration, 1u);
    EXPECT_EQ(activity.rawPhase, "InProgress");
    EXPECT_EQ(game_activity_stage_text(activity.stage), "live");

    connect(false, ConnectionGeneration::kept);
    EXPECT_EQ(activity.connectionGeneration, 1u);
    EXPECT_EQ(activity.gameKey, "league_of_legends");
    EXPECT_FALSE(activity.phaseObserved);
    EXPECT_EQ(activity.rawPhase, "");
    connect(true, ConnectionGeneration::renewed);
    EXPECT_EQ(activity.connectionGeneration, 2u);
    EXPECT_EQ(game_activity_stage(GamePhase::unknown), GameActivityStage::transition);
}

}
}
