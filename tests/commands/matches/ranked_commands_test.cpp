/*
 * Runs the commands for ranks, builds, challenges, live history and the live snapshot against a
 * scripted HTTP client in place of the game client and the backend. A test puts the bridge state
 * into the wanted condition, scripts answers by method and address, calls a command by name and
 * compares its JSON or error text. Most commands refuse until connect or sign_in has run, and the
 * order of those refusals is part of what is checked. One test changes the player while a request
 * is still open, so that a late answer is seen to be dropped.
 */
#include <gmock/gmock.h>
#include <thread>
#include "commands/matches/build_plan_commands.hpp"
#include "commands/matches/client_snapshot.hpp"
#include "commands/matches/lcu_runtime.hpp"
#include "commands/matches/live_history_commands.hpp"
#include "commands/matches/ranked_build.hpp"
#include "commands/matches/ranked_stats.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/champion_catalog.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/player_inspector.hpp"
#include "services/draft/selected_player.hpp"
#include "services/lcu/client_data.hpp"
#include "services/lcu/client_http.hpp"
#include "services/lcu/client_link.hpp"
#include "services/live_client/recording_live_client.hpp"
#include "services/match_store/connected_accounts.hpp"
#include "services/recording/recording.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/release_channel.hpp"
#include "support/commands/command_test.hpp"
#include "support/match_data.hpp"
#include "support/net/match_story.hpp"
#include "support/net/scripted_http.hpp"
#include "support/parsed.hpp"
#include "support/silent_sound_server.hpp"

namespace tarnivel::commands {
namespace {

struct RankedCommands : test::CommandTest {
    RankedCommands() {
        auto client = std::make_unique<test::ScriptedHttp>();
        // The client link takes ownership in the next line, so the plain pointer has to be fetched
        // first. It stays valid as long as the application keeps the link, and the backend service
        // uses the same client through it.
        http = client.get();
        application.managed().manage(std::make_shared<lcu::ClientLink>(context, std::move(client)));
        application.managed().manage(std::make_shared<backend::Service>(*http, settings));
        add_build_plan_commands(registry, context);
        add_lcu_runtime_commands(registry);
        add_client_snapshot_commands(registry, context);
        add_ranked_build_commands(registry);
        add_ranked_stats_commands(registry);
    }
    // Gives the bridge a connection and makes p-1 the current player. It doesn't set the
    // lcu_connected flag, which the snapshot tests set themselves.
    void connect() {
        bridge::set_current_lcu_connection(state, connection);
        lcu::set_current_summoner(state, parsed(R"({"puuid":"p-1"})"));
    }
    void sign_in() { settings.commit_setting_value("authSession", parsed(R"({"token":"t"})")).value(); }
    // Scripted answers are found by method and full address, so the base has to come from the same
    // connection that connect hands to the bridge.
    std::string address(std::string_view path) const {
        return fmt::format("GET {}{}", lcu::lcu_base_url(connection), path);
    }

    test::MatchDataFolder data;
    const lcu::LcuConnection connection{.password = "s", .protocol = "https", .region = "EUW", .pid = 7, .port = 50123};
    test::ScriptedHttp* http = nullptr;
};

TEST_F(RankedCommands, ARankIsThatOfThePlayerWhoWasAskedFor) {
    const char* const own = R"({"expectedPuuid":" p-1 "})";
    const std::string stats = address(lcu::resource::ranked_stats_of("p-1"));
    const Json gold = parsed(R"({"queues":[],"queueMap":{"RANKED_SOLO_5x5":{"tier":"gold"}}})");
    EXPECT_EQ(call("player_profile_get_ranked_stats", own), "lcu_not_connected");
    connect();
    // No rank has been scripted yet: a player other than the current one is turned away without an
    // answer from the client.
    EXPECT_EQ(call("player_profile_get_ranked_stats", R"({"expectedPuuid":"p-2"})"), "ranked_account_changed");
    http->answer(stats, gold);
    EXPECT_EQ(parsed(call("player_profile_get_ranked_stats", own))["success"], true);
    // The request's puuid has blanks around it and still matches p-1. The gold tier under queueMap
    // is enough for a bracket, although queues is empty.
    EXPECT_EQ(state.inner.lock()->rank_bracket, "gold_and_below");
    http->answer(stats, Json::object());
    // An answer without queues is an error, and it also clears the bracket that the gold answer
    // had set, so no outdated rank stays behind.
    EXPECT_EQ(call("player_profile_get_ranked_stats", own), "ranked_read_unavailable");
    EXPECT_FALSE(state.inner.lock()->rank_bracket);

    // The answer is held back so that the player can change between the request and its reply.
    // This is the third request to the address, after the gold and the empty one, which is why the
    // thread waits for a count of 3.
    http->hold(stats);
    std::jthread other([&] {
        EXPECT_TRUE(http->wait_for(stats, 3));
        lcu::set_current_summoner(state, parsed(R"({"puuid":"p-2"})"));
        http->answer(stats, gold);
    });
    // The identity is checked again after the reply, so the gold rank of p-1 is neither returned
    // nor kept as the bracket of p-2.
    EXPECT_EQ(call("player_profile_get_ranked_stats", own), "ranked_account_changed");
    EXPECT_FALSE(state.inner.lock()->rank_bracket);
    for (const char* puuid : {"p-1", "p-2"})
        EXPECT_FALSE(match_store::read_last_connected_ranked(settings::current_user_scope_key(), puuid)) << puuid;
}

TEST(SoloRankBand, NeedsACertainRank) {
    // An empty tier gives way to ratedTier, but a padded " GOLD" is not recognised. Provisional
    // ranks and open placement games give no band. The text "-0" counts as no games left, while
    // the fractional number 0.0 is not accepted as a count.
    for (const auto& [entry, band] : {std::pair(R"("tier":"emerald")", "platinum_emerald"),
                                      {R"("tier":"","ratedTier":"MASTER")", "diamond_plus"},
                                      {R"("tier":" GOLD")", ""},
                                      {R"("tier":"GOLD","isProvisional":true)", ""},
                                      {R"("tier":"GOLD","placementGamesRemaining":"3")", ""},
                                      {R"("tier":"GOLD","placementGamesRemaining":"-0")", "gold_and_below"},
                                      {R"("tier":"GOLD","placementGamesRemaining":0.0)", ""}}) {
        const std::string solo = fmt::format(R"({{"queueType":"RANKED_SOLO_5x5",{}}})", entry);
        EXPECT_EQ(solo_rank_band(parsed(fmt::format(R"({{"queues":[{}]}})", solo))).value_or(""), band) << entry;
        // Two solo entries are ambiguous even when they are identical, so there is no band, not
        // even for rows that have one alone.
        EXPECT_FALSE(solo_rank_band(parsed(fmt::format(R"({{"queues":[{0},{0}]}})", solo))));
    }
}

TEST_F(RankedCommands, ABuildIsAskedForByChampionAndRole) {
    // The empty role isn't filled in from the lane, so the request is refused before a build is
    // looked up.
    EXPECT_EQ(parsed(call("ranked_get_build_by_hero", R"({"payload":{"heroKey":"Ahri","role":"","lane":"mid"}})")),
              parsed(R"({"success":false,"error":"missing_hero_or_role"})"));
    const std::string base = settings::candidate_api_bases(Json(), settings).front();
    // The address shows how the request is rewritten: the space in the name is escaped, " jg"
    // becomes JUNGLE, GOLD becomes gold, and the region is kr although the request names none.
    http->answer(fmt::format("GET {}/api/champions/ranked/by-hero/Lee%20Sin?role=JUNGLE&region=kr&tier=gold&source=auto"
                             "&build_only=true&enemy=Vi",
                             base),
                 parsed(R"({"data":{"builds":[]}})"));
    EXPECT_EQ(parsed(call("ranked_get_build_by_hero",
                          R"({"payload":{"heroKey":"Lee Sin","role":" jg","tier":"GOLD","enemyHero":"Vi"}})")),
              parsed(R"({"success":true,"entry":{"builds":[]}})"));
    // The champion may also be given as key: the request gets past the check for a missing
    // champion and fails just because no build is found.
    EXPECT_EQ(parsed(call("ranked_get_build_by_hero", R"({"payload":{"key":"Vi","role":"top"}})"))["error"],
              "ranked_build_not_found");
}

TEST_F(RankedCommands, AWholeBuildNeedsTheChampionThatThePlayerHas) {
    auto apply = [&](std::string_view payload) {
        return parsed(call("lcu_apply_bp_recommendation_config", fmt::format(R"({{"payload":{}}})", payload)));
    };
    // A payload that isn't an object is refused before the connection is looked at, while an empty
    // object gets as far as the connection.
    EXPECT_EQ(apply("[]")["error"], "bp_config_identity_missing");
    EXPECT_EQ(apply("{}")["error"], "lcu_not_connected");
    connect();
    // Waiving the check of the selected champion doesn't waive naming a champion.
    EXPECT_EQ(apply(R"({"requireSelectedChampion":false})")["error"], "bp_config_identity_missing");
    http->answer(address(lcu::resource::gameflow_phase), Json("ChampSelect"));
    http->answer(address(lcu::resource::champ_select_session),
                 parsed(R"({"localPlayerCellId":0,"myTeam":[{"cellId":0,"championId":103}]})"));
    // The session says that cell 0, the local player, has champion 103, so a build for champion 1
    // must not be applied.
    EXPECT_EQ(apply(R"({"championId":1})")["error"], "bp_champion_mismatch");
    http->answer(fmt::format("PATCH {}/lol-champ-select/v1/session/my-selection", lcu::lcu_base_url(connection)),
                 Json());
    const Json result = apply(R"({"championId":103,"summoner_spells":{"ids":[14,4]},
                                  "apply":{"perks":true,"itemSet":"true","summonerSpells":true}})");
    // Each part is applied on its own. The runes fail for want of data and the spells succeed,
    // which makes the whole a partial success. The item set is asked for with the text "true"
    // instead of a boolean, so it isn't attempted and there are two results.
    EXPECT_EQ(result["success"], true);
    EXPECT_EQ(result["partial"], true);
    EXPECT_EQ(result["results"]["perks"]["error"], "rune_page_missing_import_data");
    EXPECT_EQ(result["results"]["summonerSpells"]["success"], true);
    EXPECT_EQ(result["results"].size(), 2u);
}

TEST_F(RankedCommands, ChallengesAreShownOnlyOfPlayersWhoAreInspected) {
    auto profile = [&](std::string_view puuid) {
        return parsed(call("lcu_runtime_get_visible_challenge_profile", fmt::format(R"({{"puuid":"{}"}})", puuid)));
    };
    connect();
    bridge::set_player_inspector_holder(state, "main", true);
    // The roster holds "Friend-2", while the request says " friend-2 " and the scripted address is
    // in lower case: names are compared without regard to blanks and case.
    ASSERT_TRUE(bridge::begin_inspector_refresh(state, "roster", Json::object(), {"Friend-2"}));
    http->answer(address("/lol-challenges/v1/summary-player-data/player/friend-2"), parsed(R"({"level":3})"));
    EXPECT_EQ(profile(" friend-2 ")["data"]["level"], 3);
    // A name has to match as a whole, so "friend-22" isn't let in by its beginning, and an empty
    // name matches nobody.
    for (const char* stranger : {"", "friend-22"})
        EXPECT_EQ(profile(stranger)["error"], "player_not_visible_in_current_roster");
}

TEST_F(RankedCommands, RecordedGamesAreForTheirPlayerAlone) {
    add_live_history_commands(registry, settings);
    // Nobody is signed in yet, so this answer shows that the window is checked before the sign-in.
    EXPECT_EQ(call("client_live_get_history", "{}", "overlay-main"), "history_main_window_only");
    EXPECT_EQ(call("client_live_get_history"), "auth_required");
    sign_in();
    // The user is signed in but connect was not called, so there is no player whose history could
    // be shown.
    EXPECT_EQ(call("client_live_get_history_window", R"({"payload":{}})"), "history_account_unavailable");
}

TEST_F(RankedCommands, TheSnapshotNamesTheChosenChampionAndItsOpponent) {
    // Without a sign-in the whole answer is these three fields. The comparison is exact, so any
    // further field that leaked out would fail it.
    EXPECT_EQ(parsed(call("client_live_get_snapshot")),
              parsed(R"({"schemaVersion":"client_live_snapshot_v1","authRequired":true,"connected":false})"));
    sign_in();
    connect();
    state.inner.lock()->lcu_connected = true;
    bridge::set_gameflow_phase(state, "ChampSelect", "ws");
    lcu::store_champ_select_session(state, parsed(R"({"localPlayerCellId":0,
        "myTeam":[{"cellId":0,"championId":103,"championKey":"Ahri","assignedPosition":"middle"}],
        "theirTeam":[{"cellId":5,"championId":1,"championKey":"Annie","assignedPosition":"middle"}]})"));
    const Json snapshot = parsed(call("client_live_get_snapshot"));
    EXPECT_EQ(snapshot["authRequired"], false);
    EXPECT_EQ(snapshot["owner"].as_text().value_or("").size(), 40u);
    // The champion comes from the team member whose cell is localPlayerCellId. The client's
    // "middle" is answered as "mid", and the opponent is the enemy with the same position.
    EXPECT_EQ(snapshot["bpSelection"]["championId"], 103) << snapshot.to_text();
    EXPECT_EQ(snapshot["bpSelection"]["role"], "mid");
    EXPECT_EQ(snapshot["bpSelection"]["enemyKey"], "Annie");
}

TEST_F(RankedCommands, TheSnapshotNamesThemDuringTheMatchToo) {
    sign_in();
    connect();
    bridge::store_champion_catalog(state, {});
    bridge::set_lcu_transport_available(state, connection, true);
    state.inner.lock()->lcu_connected = true;
    bridge::set_gameflow_phase(state, "InProgress", "ws");
    bridge::set_gameflow_session(state, test::story_session());
    // The context is taken from the phase and session set above, so it must come after them.
    // Advice stored with it counts as belonging to this very match.
    const auto played = draft::selected_player_context(context);
    ASSERT_TRUE(played);
    // Stores a line-up in which just the player's own position varies, then returns the selection
    // that the snapshot makes of it. The time is taken anew at each call, so the advice is fresh.
    const auto selection = [&](std::string_view own_position) {
        Json line_up = parsed(R"({"selectedAssessmentOnly":true,"localPlayerCellId":0,
            "myTeam":[{"cellId":0,"championKey":"103"},{"cellId":1,"championKey":"11","assignedPosition":"TOP"}],
            "enemyTeam":[{"cellId":5,"championKey":"Vi","assignedPosition":"JUNGLE"},
                         {"cellId":6,"championKey":"1","assignedPosition":"MID"}]})");
        line_up.member("myTeam").item(0).set("assignedPosition", own_position);
        *state.area<draft::SelectedPlayerAdvice>().lock() = {*played, state.clock().now(), line_up};
        return parsed(call("client_live_get_snapshot"))["bpSelection"];
    };
    // Champion 103 is answered as Ahri and enemy 1 as Annie, although the line-up gives numbers
    // for both. The display name is merely checked to be text and removed, so that the rest can be
    // compared exactly.
    Json middle = selection("MID");
    EXPECT_TRUE(middle["championName"].is_text());
    middle.erase("championName");
    EXPECT_EQ(middle, parsed(R"({"championId":103,"championKey":"Ahri","role":"mid","enemyKey":"Annie",
                                 "authority":"official_in_game"})"));
    EXPECT_EQ(selection("JUNGLE")["enemyKey"], "Vi");
    // No enemy has this position, so the opponent is empty while the player's own champion is
    // still named. With no position at all, as below, the whole selection is null.
    EXPECT_EQ(selection("SUPPORT")["enemyKey"], "");
    EXPECT_EQ(selection(""), Json()) << "a lane isn't guessed";
    EXPECT_EQ(parsed(call("client_live_get_snapshot"))["bp"]["status"], "active") << "the draft that is being played";
}

TEST_F(RankedCommands, TheSnapshotWaitsForNoSoundServer) {
    const test::SilentSoundServer silent;
    // The poll and the recorder live on the test's stack and are lent to the application, not
    // given to it. The recorder refers to the poll, so the poll is declared first and destroyed
    // after it.
    live_client::LiveClientPoll game(*http, state, settings);
    recording::RecordingRuntime recorder(context, game);
    application.managed().lend(recorder);
    sign_in();
    EXPECT_EQ(parsed(call("client_live_get_snapshot"))["recording"]["active"], false);
    // The sound server doesn't answer, so a snapshot that asked it for the state of the recording
    // would use up this limit.
    EXPECT_LT(windows_waited, 500ms);
}

}
}
