/*
 * Checks how recorded game samples become a context for each chosen scene of a match: who stood
 * where, what had just happened and how fresh the knowledge is. build_decision_context takes
 * scenes from a manifest and matches them with samples by game time, turning player names into
 * neutral references on the way. The other tests go to the parts directly: recent objectives,
 * player states, recording state, visual evidence and the cleaning of values. Nearly all game
 * samples come from named_sample, whose names must not turn up in the result.
 */
#include "services/recording/decision_context/decision_context.hpp"
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
#include "services/recording/decision_context/evidence_values.hpp"
#include "services/recording/decision_context/player_states.hpp"
#include "services/recording/decision_context/recorded_events.hpp"
#include "services/recording/decision_context/recording_state.hpp"
#include "services/recording/decision_context/visual_evidence.hpp"
#include "support/disturbed.hpp"
#include "support/parsed.hpp"

namespace tarnivel::recording {
namespace {

using testing::HasSubstr;
using testing::Not;
using testing::SizeIs;

// A sample of ten players, each with names of his own that nobody may learn
Json named_sample(int index, double time) {
    // Players 0 to 4 are on one side and 5 to 9 on the other, so a killer's index tells the side
    // the tests expect.
    Json players = Json::array();
    for (int i = 0; i < 10; ++i)
        players.push(Json::object(
            {{"summonerName", fmt::format("Secret{} Name", i)},
             {"riotId", fmt::format("Secret{} Name#TAG{}", i, i)},
             {"riotIdGameName", fmt::format("Secret{} Name", i)},
             {"riotIdTagLine", fmt::format("TAG{}", i)},
             {"championName", "Ahri"},
             {"team", i < 5 ? "ORDER" : "CHAOS"},
             {"position", "MIDDLE"},
             {"level", 7},
             {"isDead", false},
             {"respawnTimer", 0.0},
             {"items", parsed(R"([{"itemID": 1056, "count": 1, "slot": 0}, {"itemID": 0}])")},
             {"scores", parsed(R"({"kills": 1, "deaths": 0, "assists": 2, "creepScore": 50, "wardScore": 3.5})")},
             {"summonerSpells", parsed(R"({"summonerSpellOne": {"displayName": "Flash"}})")}}));
    // The active player's riotId is in lower case and has no blank, yet must match "Secret2
    // Name#TAG2". That makes index 2 the player himself and ORDER his team. References count from
    // one, hence "self:ahri:3". In the list of assisters, 5 and "Nobody" match no player.
    Json sample = parsed(R"({"allGameData": {"activePlayer": {"riotId": "secret2name#tag2", "level": 7,
        "championStats": {"currentHealth": 600, "maxHealth": 1800, "resourceType": "MANA"}, "abilities": {"Q": {"abilityLevel": 3}}},
        "events": {"Events": [{"EventID": 4, "EventName": "ChampionKill", "EventTime": 100.5, "KillerName": "Secret2 Name",
                               "VictimName": "Secret7 Name", "Assisters": ["Secret3 Name", 5, "Nobody"]}]}}})");
    sample.member("allGameData").set("allPlayers", std::move(players));
    sample.set("sampleIndex", index);
    sample.set("gameTime", time);
    return sample;
}

TEST(RecordedEvents, TellWhichSideTookWhatFell) {
    Json sample = named_sample(1, 700);
    // Seen from 700 s, the dragon is 100 s old and left out, while the baron at 690 s stays. A
    // champion kill is no objective. For minion kills the side is in the names: T100 is the
    // player's own team and T200 the other one.
    const Json events = parsed(R"([
        {"EventID": 1, "EventName": "DragonKill", "EventTime": 600, "KillerName": "Secret2 Name"},
        {"EventID": 2, "EventName": "BaronKill", "EventTime": 690, "KillerName": "Secret2 Name"},
        {"EventID": 3, "EventName": "HeraldKill", "EventTime": 691, "KillerName": "Secret7 Name"},
        {"EventID": 4, "EventName": "TurretKilled", "EventTime": 692, "KillerName": "Minion_T100L1S2N3", "TurretKilled": "Turret_T2_L_03_A"},
        {"EventID": 5, "EventName": "InhibKilled", "EventTime": 693, "KillerName": "Minion_T200L1S2N3", "InhibKilled": "Barracks_T1_L1"},
        {"EventID": 6, "EventName": "ChampionKill", "EventTime": 694, "KillerName": "Secret2 Name", "VictimName": "Secret7 Name"}])");
    sample.member("allGameData").member("events").set("Events", events);
    std::vector<std::string> taken;
    const Json fallen = recently_taken(sample, 700'000);
    for (const Json& event : fallen.items())
        taken.push_back(fmt::format("{} {}", text_of(event["event_name"]), text_of(event["taken_by"])));
    EXPECT_THAT(taken, testing::ElementsAre("BaronKill team", "HeraldKill opponent", "TurretKilled team",
                                            "InhibKilled opponent"));
}

TEST(DecisionContext, NamesChampionsAlikeInEveryLanguage) {
    Json sample = named_sample(1, 700);
    sample.member("allGameData").member("allPlayers").item(2).set("championName", "暗黑元首");
    // The reference is built from the English name in lower case, so recordings from clients in
    // different languages agree.
    const Json player = snapshot_player_states(sample).states[2];
    EXPECT_EQ(player["champion"], "Syndra");
    EXPECT_EQ(player["player_ref"], "self:syndra:3");
}

TEST(DecisionContext, TellsWhatWasKnownAndNobodysName) {
    Json::Items samples;
    for (int i = 0; i < 20; ++i) samples.push_back(named_sample(i, 60 + 4 * i));
    // Samples run from 60 s to 136 s in steps of 4 s, so index 10 falls exactly on the scene's 100
    // s. The blanks around the id must go, and the second scene has no game_time to anchor it.
    const Json manifest =
        parsed(R"({"scenes": [{"scene_id": " s1 ", "game_time": 100, "start": 95, "end": 101, "type": "kill"},
                                                {"scene_id": "s2", "game_time": null, "start": 95}]})");
    const Json context = build_decision_context(7001, manifest, samples);
    // Without its first letter the word matches both "Secret" and the active player's "secret".
    EXPECT_THAT(context.to_text(), Not(HasSubstr("ecret")));
    EXPECT_EQ(context["available"], Json(true));
    ASSERT_THAT(context["contexts"].items(), SizeIs(1)) << "a scene without a moment";
    const Json& scene = context["contexts"][0];
    EXPECT_EQ(scene["context_id"], Json("decision_context:s1"));
    EXPECT_EQ(scene["confidence"], Json("high"));
    EXPECT_EQ(scene["snapshots"]["at"]["self_state"]["health"]["ratio"], Json(0.3333));
    EXPECT_EQ(scene["snapshots"]["at"]["players"][2]["player_ref"], Json("self:ahri:3"));
    // Samples 9 and 10, at 96 s and 100 s, lie between 95 s and 101 s. The first still points back
    // to sample 8 at 92 s, outside the window.
    EXPECT_THAT(scene["observations"].items(), SizeIs(2));
    EXPECT_EQ(scene["observations"][0]["previous_sample_ref"], Json("recording_sample:8:92000"));
    // All twenty samples repeat the kill at 100.5 s, but it may be told once only.
    ASSERT_THAT(scene["local_events"].items(), SizeIs(1));
    EXPECT_EQ(scene["local_events"][0]["victim_ref"], Json("opponent:ahri:8"));
    EXPECT_EQ(scene["local_events"][0]["assister_refs"], parsed(R"(["team:ahri:4"])"));
    EXPECT_EQ(context["coverage"]["medianCadenceMs"], Json(4000));

    EXPECT_EQ(build_decision_context(7, manifest, {})["reason"], Json("recording_samples_unavailable"));
    EXPECT_EQ(build_decision_context(7, Json(), samples)["reason"], Json("decision_anchors_unavailable"));
}

TEST(DecisionContext, SpreadsOverALongMatch) {
    const auto selected = [](int scenes, const char* recommended) {
        // The scenes get ids s0, s1 and so on, so the number after the first letter is the
        // position in the manifest. No samples are needed, as the contexts are chosen without
        // them.
        Json manifest = Json::object({{"scenes", Json::array()}, {"recommended_scene_ids", parsed(recommended)}});
        for (int i = 0; i < scenes; ++i)
            manifest.member("scenes").push(Json::object({{"scene_id", fmt::format("s{}", i)}, {"game_time", i + 1}}));
        std::vector<int> found;
        const Json context = build_decision_context(7, manifest, {});
        for (const Json& each : context["contexts"].items())
            found.push_back(std::stoi(std::string(each["anchor"]["scene_id"].as_text()->substr(1))));
        return found;
    };
    // Eight places are spread with the division rounded down: with 9 scenes, place i takes i * 8 /
    // 7, so place 6 takes 6 and place 7 takes 8. The first and last scenes are thus both kept.
    EXPECT_THAT(selected(9, "[]"), testing::ElementsAre(0, 1, 2, 3, 4, 5, 6, 8));
    EXPECT_THAT(selected(20, "[]"), testing::ElementsAre(0, 2, 5, 8, 10, 13, 16, 19));
    // The recommended s4 takes one place, once, and "x" and 7 name no scene. The other seven
    // places spread over all twenty scenes as i * 19 / 6, giving 0, 3, 6, 9, 12, 15 and 19.
    EXPECT_THAT(selected(20, R"(["x", 7, "s4", "s4"])"), testing::ElementsAre(0, 3, 4, 6, 9, 12, 15, 19));
}

TEST(RecordingState, SaysHowFreshItIs) {
    const Json sample = named_sample(3, 61);
    // The sample is at 61'000 ms and the distance counts in both directions. The edges belong to
    // the better grade: 2'500 is fresh and 2'501 nearby, 15'000 is stale and 15'001 unavailable.
    const std::pair<std::int64_t, const char*> cases[] = {
        {58'500, "fresh"}, {63'501, "nearby"}, {67'000, "nearby"}, {46'000, "stale"}, {76'001, "unavailable"}};
    for (const auto& [target, freshness] : cases)
        EXPECT_EQ(build_recording_state(&sample, target)["freshness"], Json(freshness)) << target;
    // Freshness "unavailable" does not mean that the state is withheld: that happens only beyond
    // 30'000 ms, here at 91'001.
    EXPECT_EQ(build_recording_state(&sample, 91'000)["available"], Json(true));
    EXPECT_EQ(build_recording_state(&sample, 91'001)["reason"], Json("nearest_recording_sample_too_far"));
    EXPECT_EQ(build_recording_state(nullptr, 0)["reason"], Json("recording_sample_missing"));
    // A negative or non-numeric gameTimeMs is passed over in favour of gameTime in seconds, and
    // the value inside timeV2 is not taken in its place.
    EXPECT_EQ(state_time_ms(parsed(R"({"gameTimeMs": -5, "gameTime": 12.5})")), 12'500);
    EXPECT_EQ(state_time_ms(parsed(R"({"gameTimeMs": "x", "timeV2": {"gameTimeMs": 5}, "gameTime": 1})")), 1000);
}

TEST(VisualEvidence, IsTrustedOnlyWhenItIsRecentAndNamed) {
    // The outer visualEvidence is no object, so the one under runtimeEvidence has to be found. It
    // was observed 1500 ms before the capture, which is the oldest that still counts.
    const Json sample =
        parsed(R"({"capturedAtUnixMs": 5000, "visualEvidence": "x", "runtimeEvidence": {"visualEvidence": {
        "availability": {"usable": true}, "observedAtMs": 3500, "sourceFrameId": "f1", "sourceInstanceId": "a",
        "sourceGeneration": 3, "observationSeq": 9}}})");
    EXPECT_EQ(visual_observation_summary(sample)["usable"], Json(true));
    // One field is spoilt at a time: 1 ms too old, later than the capture, a blank in the id, a
    // generation that is no whole number, a missing sequence.
    const std::pair<const char*, Json> faults[] = {{"observedAtMs", 3499},
                                                   {"observedAtMs", 5001},
                                                   {"sourceFrameId", "a b"},
                                                   {"sourceGeneration", 3.5},
                                                   {"observationSeq", nullptr}};
    for (const auto& [key, value] : faults) {
        const Json seen = visual_observation_summary(
            changed_at(sample, fmt::format("/runtimeEvidence/visualEvidence/{}", key), value));
        EXPECT_EQ(seen["usable"], Json(false)) << key;
        // The frame id is withheld whichever field was at fault, so nobody can cite a frame that
        // did not pass.
        EXPECT_TRUE(seen["source_frame_id"].is_null());
    }
    const Json model =
        parsed(R"({"minimap_positions": [{"game_coord": {"x": 10}, "y": 20, "semantic": {"zone_id": "Top Lane"}},
        {"game_coord": {"x": 10}, "y": 20, "semantic": {"zone_id": "Top Lane"}}, {"x": 1, "y": 2, "xy_valid": false}],
        "hero_health_estimates": [{"team": "opponent", "hp_ratio": 1.4}, {"team": "blue"}],
        "champion_state": {"ally": {"top": {"dead": true}, "mid": {}, "jungle": 1, "support": {}, "bottom": {}}}})");
    const Json positions = player_perspective_positions(model), allies = teammate_hud_state(model);
    // Two equal positions count as one, and the one marked xy_valid false is dropped.
    ASSERT_THAT(positions.items(), SizeIs(1));
    EXPECT_EQ(positions[0]["semantic"], parsed(R"({"zone_id": "toplane"})"));
    EXPECT_EQ(observed_health(model)[0]["scope"], Json("opponent"));
    // The jungle entry is a number and no object, so four of five roles remain. Bottom comes first
    // although the model names top first.
    EXPECT_THAT(allies.items(), SizeIs(4));
    EXPECT_EQ(allies[0]["role"], Json("bottom"));
}

TEST(EvidenceValues, ComeInOneForm) {
    EXPECT_EQ(team_label(" blue "), "ORDER");
    EXPECT_EQ(team_label("Allies"), "UNKNOWN");
    EXPECT_EQ(semantic_token("Mid-Lane"), "midlane");
    EXPECT_EQ(semantic_token("--"), "unknown");
    // Converting a double beyond the integer's range is undefined in C++, so values are held at
    // the ends: 1e30 gives the maximum and -1 gives 0.
    EXPECT_EQ(rounded_count(1e30), std::numeric_limits<std::uint64_t>::max());
    EXPECT_EQ(rounded_count(-1), 0u);
    // Secrets, names and paths are dropped by key, but "pathway" must survive. The limit of three
    // list items counts the null before it is removed, which leaves 1 and 2. At three levels deep
    // an object is kept but emptied.
    EXPECT_EQ(sanitize_evidence_json(
                  parsed(R"({"accessToken": 1, "riotIdGameName": "x", "thumbnail_path": 2, "pathway": " a ",
                                                "list": [null, 1, 2, 3], "deep": {"deeper": {"deepest": 1}}})"),
                  3, 3),
              parsed(R"({"pathway": "a", "list": [1, 2], "deep": {"deeper": {}}})"));
}

// There is nothing to compare: the test passes when no input crashes or throws. The fixed seed
// starts the same run of numbers each time, so a failure can be repeated, and 1e300 tries times
// that fit no integer.
TEST(DecisionContext, AnythingCanBeRead) {
    std::minstd_rand chance(11);
    for (int i = 0; i < 1000; ++i) {
        Json samples = Json::array({named_sample(1, 90), named_sample(2, 1e300)});
        Json manifest = parsed(R"({"scenes": [{"scene_id": "a", "game_time": 95, "start": 90, "end": 1e300}]})");
        for (int changes = 0; changes < 5; ++changes) disturb(samples, chance);
        disturb(manifest, chance);
        build_decision_context(7, manifest, std::as_const(samples).items());
    }
}

}
}
