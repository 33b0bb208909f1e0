/*
 * Follows samples of a recorded match on their way to a compact block. build_match_state_samples
 * binds the players of a sample to the roster and decides whether its picture may be used.
 * project_match_state_samples then thins the samples and stores changes only, to meet limits of
 * count and bytes, and attach_situation_track adds places on the minimap if they fit. Whatever is
 * ambiguous or out of range is left out, not guessed, and the last test runs the first two steps
 * on damaged records.
 */
#include <gmock/gmock.h>
#include "services/recording/match_state/compact_samples.hpp"
#include "services/recording/match_state/match_state_samples.hpp"
#include "services/recording/match_state/sample_readers.hpp"
#include "services/recording/match_state/situation_track.hpp"
#include "support/disturbed.hpp"
#include "support/parsed.hpp"

namespace tarnivel::recording {
namespace {

using testing::SizeIs;

constexpr std::string_view champions[] = {"Garen",  "Vi",     "Ahri",   "Jinx",    "Thresh",
                                          "Darius", "LeeSin", "Syndra", "Caitlyn", "Nautilus"};
constexpr std::string_view positions[] = {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "UTILITY"};

// The player is the third of ten, in the middle lane. The game names nobody of the other team.
struct RecordedMatchState : testing::Test {
    // The roster and the game describe the same ten in different words: ALLY is ORDER and ENEMY is
    // CHAOS. The item with number 0 mustn't be reported.
    RecordedMatchState() {
        for (std::size_t i = 0; i < 10; ++i) {
            const std::string name = fmt::format("P{}", i + 1);
            roster.push(Json::object({{"participantId", i + 1},
                                      {"champion", champions[i]},
                                      {"role", positions[i % 5]},
                                      {"team", i < 5 ? "ALLY" : "ENEMY"},
                                      {"riotId", name + "#EUW"},
                                      {"is_focus_player", i == 2}}));
            Json player = Json::object(
                {{"championName", champions[i]},
                 {"rawChampionName", fmt::format("game_character_displayname_{}", champions[i])},
                 {"team", i < 5 ? "ORDER" : "CHAOS"},
                 {"position", positions[i % 5]},
                 {"isDead", false},
                 {"respawnTimer", 0.0},
                 {"level", 6},
                 {"items", parsed(R"([{"itemID": 1056, "count": 1, "slot": 0, "price": 400}, {"itemID": 0}])")},
                 {"scores", parsed(R"({"kills": 1, "deaths": 0, "assists": 2, "creepScore": 48, "wardScore": 3.5})")}});
            // Only allies have an id to go by; enemies have to be bound by side and champion.
            if (i < 5) player.set("riotId", name + "#EUW");
            players.push(std::move(player));
        }
    }
    // The picture is good: observed at 99'500, generated at 99'800, and the sample captured at
    // 100'000. Vi's y of -3 and the SUPPORT without a champion are what the tests of the picture
    // need.
    Json record(int index, double seconds) const {
        Json sample = parsed(R"({"gameId": 7001, "timeV2": {"segmentId": "s1"}, "capturedAtUnixMs": 100000,
            "visualEvidence": {"availability": {"usable": true}, "observedAtMs": 99500, "generatedAtMs": 99800,
                "sourceFrameId": "12", "sourceInstanceId": "a", "sourceGeneration": 1, "observationSeq": 5,
                "minimap_positions": [{"champion": "Ahri", "participantId": 3, "game_coord": {"x": 7000.5, "y": 7100}},
                                      {"champion": "Vi", "x": 1, "y": -3}],
                "champion_state": {"ally": {"MID": {"champion": "Ahri", "healthPct": 0.5},
                                            "SUPPORT": {"healthPct": 0.25, "ultimateReady": true}}},
                "visionZones": {"schemaVersion": "vision_zones_observation_v1", "qualityAccepted": true,
                    "sourceFrameId": "12", "zones": [{"code": "pit", "status": "covered"}, {"code": "x", "status": "Lit"}]}},
            "allGameData": {"activePlayer": {"riotId": "P3#EUW", "currentGold": 300.25,
                "championStats": {"currentHealth": 500, "maxHealth": 900, "resourceType": "MANA"}}}})");
        sample.set("sampleIndex", index);
        sample.set("gameTime", seconds);
        sample.member("allGameData").set("allPlayers", players);
        return sample;
    }
    Json build(const Json& records, MinimapIdentity identity = MinimapIdentity::plain) const {
        return build_match_state_samples({7001, roster.items(), 3, records.items(), identity});
    }

    Json roster = Json::array(), players = Json::array();
};

// A sample_ref joins the index and the time in milliseconds. A sample points back only to the
// index right before its own: 5 follows 4, but 7 finds no 6.
TEST_F(RecordedMatchState, EachMomentNamesWhoIsWho) {
    const Json block = build(Json::array({record(4, 61.5), record(5, 62.5), record(7, 64.5)}));
    EXPECT_EQ(block["available"], Json(true));
    const Json& first = block["samples"][0];
    EXPECT_EQ(first["time_ms"], Json(61'500));
    EXPECT_EQ(first["sample_ref"], Json("recording_sample:4:61500"));
    ASSERT_THAT(first["players"].items(), SizeIs(10)) << "the others are known by side and champion";
    EXPECT_EQ(first["players"][7]["participant_id"], Json(8));
    EXPECT_EQ(first["players"][7]["items"], parsed(R"([{"item_id": 1056, "count": 1, "slot": 0}])"));
    EXPECT_EQ(first["unbound_players"], Json(0));
    EXPECT_EQ(first["self_state"]["current_gold"], Json(300.25));
    EXPECT_EQ(first["segment"], Json(1));
    EXPECT_EQ(block["samples"][1]["previous_sample_ref"], first["sample_ref"]);
    EXPECT_TRUE(block["samples"][2]["previous_sample_ref"].is_null()) << "one is missing in between";
}

// The cases spoil only participant 8, yet the first costs two players: as a second Darius he can't
// be told from participant 6, so both are left out.
TEST_F(RecordedMatchState, WhoCanBeMistakenIsLeftOut) {
    // rawChampionName outranks championName, which still says Syndra in the first case. An unknown
    // puuid isn't made up for by side and champion, and a raw name without its prefix binds
    // nobody.
    const std::tuple<const char*, const char*, Json, std::size_t> cases[] = {
        {"two of one champion", "/7/rawChampionName", "game_character_displayname_Darius", 8},
        {"somebody with an id that nobody knows", "/7/puuid", "x", 9},
        {"a plain name says nothing", "/7/rawChampionName", "Syndra", 9},
        {"no side", "/7/team", "NEUTRAL", 9}};
    const Json all = players;
    for (const auto& [name, place, value, known] : cases) {
        players = changed_at(all, place, value);
        const Json sample = build(Json::array({record(1, 60)}))["samples"][0];
        EXPECT_THAT(sample["players"].items(), SizeIs(known)) << name;
        EXPECT_EQ(sample["unbound_players"], Json(10 - known)) << name;
    }
    players = all;
    // Participant 8 becomes a second 7, and neither of the two is bound.
    roster.item(7).set("participantId", 7);  // two participants of one number
    EXPECT_THAT(build(Json::array({record(1, 60)}))["samples"][0]["players"].items(), SizeIs(8));
}

// A picture needs times that fit together and well-formed ids. If it fails, the sample stays but
// loses what the picture told.
TEST_F(RecordedMatchState, APictureCountsOnlyWhereItBelongs) {
    const Json good = record(1, 60);
    const auto sample_of = [&](const Json& with) { return Json(build(Json::array({with}))["samples"][0]); };
    const Json sample = sample_of(good);
    EXPECT_EQ(sample["visual_observation"]["usable"], Json(true));
    EXPECT_EQ(sample["vision_zones"], parsed(R"({"pit": "lit"})"));
    // Vi is left out for a negative y. Ahri's place comes from game_coord, and a confidence that
    // wasn't given is null, not 0.
    EXPECT_EQ(sample["minimap_points"], parsed(R"([{"champion": "Ahri", "participant_id": 3, "x": 7000.5, "y": 7100.0,
        "confidence": null, "xy_valid": true, "source_frame_id": "12"}])"));
    EXPECT_EQ(sample["lane_wave"]["minimap"]["by_side"]["red"]["bot"]["source"], Json("unknown"));
    EXPECT_EQ(sample["teammate_hud"][1]["champion"], Json("Thresh")) << "by his place in the team";
    // 98'299 is 1501 ms before the picture was generated, 99'801 is 1 ms after that, and 101'501
    // is 1501 ms after the sample was captured. A negative generation and an id with a space are
    // refused too.
    const std::pair<const char*, Json> faults[] = {
        {"/visualEvidence/availability/usable", false}, {"/visualEvidence/observedAtMs", 98'299},
        {"/visualEvidence/observedAtMs", 99'801},       {"/visualEvidence/generatedAtMs", 101'501},
        {"/visualEvidence/sourceGeneration", -1},       {"/visualEvidence/sourceFrameId", "a b"}};
    for (const auto& [place, value] : faults) {
        const Json other = sample_of(changed_at(good, place, value));
        EXPECT_EQ(other["visual_observation"]["usable"], Json(false)) << place;
        EXPECT_FALSE(other.contains("vision_zones")) << place;
    }

    Json framed = good;
    // The age of the picture is taken off the sample's time: 100'000 - 98'000 = 2000, so 60'000
    // becomes 58'000. 5 seconds is too old, and 99'600 is later than observedAtMs, 99'500. The
    // time is given even for a frame that isn't usable.
    framed.member("timeV2").set("captureRequestFinishedAtUnixMs", 100'000);
    for (const auto& [taken, time, usable] :
         {std::tuple(98'000, 58'000, true), {95'000, 55'000, false}, {99'600, 59'600, false}}) {
        framed.member("visualEvidence").set("sourceCapturedAtMs", taken);
        const Json join = sample_of(framed)["visual_observation"];
        EXPECT_EQ(join["frame_time_ms"], Json(time));
        EXPECT_EQ(join["frame_usable"], Json(usable)) << taken;
    }
}

TEST_F(RecordedMatchState, TheFirstMinutesTellOfTheLane) {
    Json early = record(1, 360);
    Json& model = early.member("visualEvidence");
    model.set("camera_lane", "mid");
    // 35 comes from 0.35, the lower of the two valid enemy ratios. The team is compared without
    // regard to case, the ally doesn't count, and 1.2 is no ratio. 360 seconds is the last moment
    // at which this is told.
    model.set("hero_health_estimates",
              parsed(R"([{"team": "enemy", "hp_ratio": 0.42}, {"team": "ENEMY", "hp_ratio": 0.35},
                                                  {"team": "ally", "hp_ratio": 0.1}, {"team": "enemy", "hp_ratio": 1.2}])"));
    early.set("lanePressure",
              parsed(R"({"mid": {"ally_minions": 6, "pressure_state": "pushing", "confidence": 0.5}})"));
    const Json sample = build(Json::array({early}))["samples"][0];
    EXPECT_EQ(sample["enemy_hp_pct"], Json(35));
    EXPECT_EQ(sample["lane_pressure"],
              parsed(R"({"lane": "mid", "ally_minions": 6, "pressure_state": "pushing", "confidence": 0.5})"));
    early.set("gameTime", 360.001);
    EXPECT_FALSE(build(Json::array({early}))["samples"][0].contains("enemy_hp_pct"));
}

TEST(SampleReaders, TakeNothingForSure) {
    EXPECT_EQ(sample_number(" 12.3456 "), 12.346);
    EXPECT_EQ(sample_number(-1), std::nullopt);
    EXPECT_EQ(sample_number(1.5e15), std::nullopt);
    EXPECT_EQ(sample_integer(12345.5), 12346);
    // Rounding to three decimals comes before the check: 1.0004 becomes 1 and passes, 1.001 stays
    // above it.
    EXPECT_EQ(sample_unit_ratio(1.0004), 1.0);
    EXPECT_EQ(sample_unit_ratio(1.001), std::nullopt);
    EXPECT_EQ(sample_participant_id(parsed(R"({"participantId": "7"})")), 7);
    EXPECT_EQ(sample_participant_id(parsed(R"({"participantId": 11})")), std::nullopt);
    EXPECT_EQ(sample_token("a b"), std::nullopt);
    EXPECT_EQ(sample_game_time_ms(parsed(R"({"gameTimeMs": 172800001})")), std::nullopt);
    EXPECT_EQ(canonical_team_position("jug"), "JUNGLE");
    // Unlike sample_number, this doesn't trim spaces, and it answers an unknown position with
    // empty text.
    EXPECT_EQ(canonical_team_position(" top"), "");
}

// Samples that follow each other, one a second
struct CompactSamples : testing::Test {
    static Json block(int count, int step_ms = 1000) {
        Json samples = Json::array();
        for (int i = 0; i < count; ++i)
            samples.push(
                Json::object({{"time_ms", i * step_ms},
                              {"sample_ref", fmt::format("r{}", i)},
                              {"previous_sample_ref", i ? Json(fmt::format("r{}", i - 1)) : Json()},
                              {"segment", 1},
                              {"players", parsed(R"([{"participant_id": 1, "is_dead": false, "level": 3, "items": [],
                     "respawn_timer_s": 0.0, "creep_score": 12, "kills": 0}])")}}));
        return Json::object(
            {{"game_id", 7}, {"samples", std::move(samples)}, {"rejected_samples", 0}, {"omission_reason", nullptr}});
    }
    static std::vector<int> kept(const Json& projected) {
        std::vector<int> indexes;
        for (const Json& sample : projected["samples"].items())
            indexes.push_back(std::stoi(std::string(sample["sample_ref"].as_text()->substr(1))));
        return indexes;
    }
    static constexpr std::size_t no_limit = 1 << 30;
};

TEST_F(CompactSamples, AreThinnedUntilTheyAreFewEnough) {
    // 2000 is over the limit of 1800, so every second sample is kept: 0 to 1998 makes 1000, and
    // the last is added.
    const Json two_thousand =
        project_match_state_samples(block(2000), {2000, 1800, no_limit, "existing_payload_budget"});
    EXPECT_THAT(two_thousand["samples"].items(), SizeIs(1001));
    // Full samples recur, so changes needn't be followed from the very start. 67 is 1001 / 15
    // rounded up, one every 30 seconds here.
    EXPECT_EQ(std::ranges::count_if(two_thousand["samples"].items(),
                                    [](const Json& sample) { return sample.contains("players_full"); }),
              67);
    EXPECT_EQ(two_thousand["thinning"], parsed(R"({"original_samples": 2000, "retained_samples": 1001,
        "thinned_samples": 999, "median_interval_ms": 2000.0})"));
    EXPECT_TRUE(two_thousand["omission_reason"].is_null());

    const auto ten = [](std::size_t most) {
        return kept(project_match_state_samples(block(10), {10, most, no_limit, ""}));
    };
    EXPECT_THAT(ten(10), SizeIs(10));
    // Every second sample and the last make six. A limit of four leads to a step of 3, and a limit
    // of three to 6, although 0, 5 and 9 would fit as well.
    EXPECT_THAT(ten(6), testing::ElementsAre(0, 2, 4, 6, 8, 9));
    EXPECT_THAT(ten(4), testing::ElementsAre(0, 3, 6, 9));
    EXPECT_THAT(ten(3), testing::ElementsAre(0, 6, 9));
}

TEST_F(CompactSamples, HoldOnlyWhatChanged) {
    // The four samples lie within 12 seconds, and only the first of them is full.
    Json source = block(4, 100'000 / 25);
    Json& third = source.member("samples").item(2).member("players").item(0);
    third.set("is_dead", true);
    third.set("respawn_timer_s", 9.5);
    const Json samples = project_match_state_samples(source, {4, 100, no_limit, ""})["samples"];
    EXPECT_EQ(samples[0]["players_full"], Json(true));
    EXPECT_EQ(samples[1]["players"], Json::array());
    EXPECT_EQ(samples[1]["early_creep_scores"], parsed("[[1, 12]]"));
    EXPECT_EQ(samples[2]["players"], parsed(R"([{"participant_id": 1, "is_dead": true, "respawn_timer_s": 9.5}])"));
    // The timer's return to 0.0 isn't told, so a reader has to drop the old 9.5 once is_dead is
    // false.
    EXPECT_EQ(samples[3]["players"], parsed(R"([{"participant_id": 1, "is_dead": false}])"));
}

TEST_F(CompactSamples, SayWhatWasWantingWhenBytesWere) {
    const auto within = [](std::size_t bytes) {
        return project_match_state_samples(block(200), {200, 1800, bytes, "existing_payload_budget"});
    };
    // The measured size tests the limit to the byte: all of it fits, but one byte less costs every
    // second sample, leaving 100 and the last.
    const std::size_t all = within(no_limit).to_text().size();
    EXPECT_THAT(within(all)["samples"].items(), SizeIs(200));
    const Json fewer = within(all - 1);
    EXPECT_THAT(fewer["samples"].items(), SizeIs(101));
    EXPECT_EQ(fewer["omission_reason"], Json("existing_payload_budget"));
    // Even a limit of 0 gives a block, longer than the limit, that says why it is empty.
    const Json nothing = within(0);
    EXPECT_EQ(nothing["available"], Json(false));
    EXPECT_EQ(nothing["omission_reason"], Json("existing_payload_budget"));
    EXPECT_THAT(within(nothing.to_text().size() + 230)["samples"].items(), SizeIs(1));
}

// Frames name champions, the result participants, so a name must fit one player of the roster. Lux
// and lux differ only in case, and neither is told.
TEST(SituationTrack, KeepsWhoCanBeTold) {
    Json payload = parsed(R"({"match_state_samples_v1": {"available": true, "game_id": 7}, "core": {"match": {"roster":
        {"players": [{"participantId": 1, "champion": "Ahri", "team": "ALLY"}, {"participantId": 6, "champion": "Vi", "team": "ENEMY"},
                     {"participantId": 7, "champion": "Lux"}, {"participantId": 8, "champion": "lux"}]}}}})");
    // At 3000 Ahri appears twice and Vi is named again at the end, so the frame stays but holds
    // nobody. The frame at -1 is dropped. At 4000 Vi is named under settled and left out.
    const Json track = parsed(R"({"schemaVersion": "review_minimap_track_v1", "gameId": 7, "segments": [{
        "frames": [[1000, 1, 5, [["Ahri", 10, 20, 0.9], ["Vi", 1, 2, 1], ["Lux", 3, 4, 1]], []],
                   [2000, 2, 5, [["Ahri", 11, 21, 0.9], ["Vi", 1, 2, 1]], []],
                   [3000, 1, 7, [["Ahri", 1, 1, 1], ["Ahri", 2, 2, 1], ["Vi", 5, 6, 1]], ["Vi"]],
                   [-1, 1, 9, [["Ahri", 1, 1, 1]]],
                   [4000, 1, 7, [["Ahri", 1, 1, 1], ["Vi", 7, 8, 1]], []]],
        "settled": {"4000": {"positions": [{"champion": "Vi"}]}}}]})");
    const Json before = payload;
    const Json expected = parsed(R"([[[1000, [[1, 10, 20, 0.9], [6, 1, 2, 1]]], [2000, [[1, 11, 21, 0.9]]]],
                                     [[3000, []], [4000, [[1, 1, 1, 1]]]]])");
    // The track becomes one more member of an object that has others: two braces fall away and a
    // comma is added, hence one less.
    const std::size_t size = Json::object({{"minimap_track", expected}}).to_text().size() - 1;
    // The calls that must change nothing come first, while the payload still equals before.
    attach_situation_track(payload, 7, track, size - 1);
    EXPECT_EQ(payload, before);
    attach_situation_track(payload, 8, track, size);
    EXPECT_EQ(payload, before) << "another match";
    attach_situation_track(payload, 7, track, size);
    EXPECT_EQ(std::as_const(payload)["match_state_samples_v1"]["minimap_track"], expected);
}

// Nothing is compared: the test passes if no damaged record makes either step throw or crash.
TEST_F(RecordedMatchState, AnythingCanBeRead) {
    // The fixed seed repeats the same damage in each run, so a failure can be found again.
    std::minstd_rand chance(5);
    for (int i = 0; i < 2000; ++i) {
        Json records = Json::array({record(1, 60), record(2, 61)});
        for (int changes = 0; changes < 4; ++changes) disturb(records, chance);
        Json block = build(records, MinimapIdentity::in_detail);
        // A limit of one sample and 3000 bytes sends the damaged data through thinning as well.
        project_match_state_samples(std::move(block), {2, 1, 3000, "existing_payload_budget"});
    }
}

}
}
