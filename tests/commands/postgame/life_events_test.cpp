/*
 * Derives deaths and respawns of a match from three sources: the recorder's ordinary samples, its
 * denser life samples and the official timeline. The samples come from a made-up story in which
 * one player dies, taken at whatever times a test needs. The fixture passes them on together with
 * the teams, which it holds as a changeable copy so that a test can spoil them. Null means that
 * nothing could be told, either because nobody died or because the players could not be told
 * apart.
 */
#include "commands/postgame/records/life_events.hpp"
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "commands/postgame/records/respawns.hpp"
#include "reviewed_match.hpp"

namespace tarnivel::commands {
namespace {

using recording::LifeSample;
using test::named_story_at;

// As the recorder keeps it
Json sample_at(double game_time, std::string_view segment = "s1") {
    const auto ms = static_cast<std::int64_t>(game_time * 1000);
    return Json::object({{"gameId", 7001},
                         {"sessionId", "r"},
                         {"sampleBundleId", fmt::format("r:sample:{}", ms)},
                         {"gameTimeMs", ms},
                         {"timeV2", Json::object({{"segmentId", segment}, {"uncertaintyMs", 40}})},
                         {"allGameData", named_story_at(game_time)}});
}
Json::Items samples_between(double from, double to, double step) {
    // Both ends are included: 540 to 580 in steps of 5 gives nine samples.
    Json::Items samples;
    for (double time = from; time <= to; time += step) samples.push_back(sample_at(time));
    return samples;
}

// In the made-up match the player is dead from 545 to 565 seconds.
TEST(Respawns, AreTheFirstSamplesOfANewLife) {
    const auto found = [](const Json::Items& samples) { return postgame_respawns(7001, samples).to_text(); };
    // The samples at 546 to 564 show the player dead, so the one at 566 is the first of the new
    // life.
    EXPECT_EQ(found(samples_between(540, 580, 2)), R"([{"sampleId":"r:sample:566000","team":"ORDER"}])");

    struct Case {
        const char* name;
        double dead_at, alive_at;
        bool is_respawn;
        const char* segment = "s1";
    };
    // The last dead and the first living sample may lie 2.5 seconds apart but not 2.501, and must
    // belong to the same segment.
    const Case cases[] = {{"close enough", 563, 565.5, true},
                          {"too far apart", 563, 565.501, false},
                          {"in another part of the recording", 563, 565.5, false, "s2"}};
    for (const Case& c : cases)
        EXPECT_EQ(found({sample_at(c.dead_at), sample_at(c.alive_at, c.segment)}) != "[]", c.is_respawn) << c.name;

    // Here isDead is marked as not observed. Although 564 and 566 are close enough, a sample
    // between them that cannot tell breaks the pair, as does one without any player data.
    Json unseen = sample_at(565);
    for (Json& player : unseen.member("allGameData").member("allPlayers").items())
        player.set("observed", Json::object({{"isDead", false}}));
    EXPECT_EQ(found({sample_at(564), unseen, sample_at(566)}), "[]") << "nobody saw when";
    EXPECT_EQ(found({sample_at(564), Json::object({{"gameId", 7001}}), sample_at(566)}), "[]");
}

struct LifeEvents : testing::Test {
    Json events(const Json::Items& samples, const std::vector<LifeSample>& lives = {}, const Json& timeline = {}) {
        return postgame_life_events(
            {.game_id = 7001, .teams = teams, .samples = samples, .lives = lives, .timeline = timeline});
    }
    // Who is dead of the player's own champion, as the recorder's dense samples tell it
    static LifeSample life(std::uint64_t time_ms, bool dead, std::uint64_t game = 7001) {
        return {game, "r", "s1", {.players = {{"ahri", 100, dead}}, .time_ms = time_ms, .uncertainty_ms = 20}};
    }
    static std::vector<std::string> told(const Json& list, Keys keys) {
        // Each entry becomes one line of its values as JSON, which is why texts keep their quotes
        // in the expected lines.
        std::vector<std::string> lines;
        for (const Json& entry : list.items()) {
            std::string line;
            for (const std::string_view key : keys) line += (line.empty() ? "" : " ") + entry[key].to_text();
            lines.push_back(line);
        }
        return lines;
    }

    const Json payload = test::reviewed_match(test::client_timeline(30));
    // Initialised from the payload, which therefore has to be declared first.
    Json teams = payload["match_info"]["matchContext"]["teams"];
};
using Lines = std::vector<std::string>;

TEST_F(LifeEvents, TellWhoWasDeadAndWhoCameBack) {
    const Json found = events(samples_between(540, 580, 5));
    EXPECT_EQ(found["schemaVersion"], "review_minimap_events_v1");
    // A span runs from the first to the last sample that shows the player dead, so it ends at 560
    // and not at the respawn at 565.
    EXPECT_EQ(told(found["deadSpans"], {"participantId", "startMs", "endMs"}), Lines{"3 545000 560000"});
    // Each change lies somewhere between the previous sample and its own, so both times are told
    // along with the sample's uncertainty.
    EXPECT_EQ(told(found["transitions"], {"participantId", "kind", "previousMs", "timeMs", "uncertaintyMs"}),
              (Lines{R"(3 "death" 540000 545000 40)", R"(3 "respawn" 560000 565000 40)"}));
    EXPECT_TRUE(events(samples_between(100, 150, 5)).is_null()) << "nobody died";
}

TEST_F(LifeEvents, TrustTheDenserSamplesWhereTheyReach) {
    std::vector<LifeSample> lives;
    // Dead from 544 to 563, alive from 564. The ordinary samples would give 545 to 560 and a
    // respawn at 565. No death is told, since the first dense sample already shows the player dead
    // and nothing before it in that source shows him alive.
    for (std::uint64_t time = 544'000; time <= 570'000; time += 1000) lives.push_back(life(time, time < 564'000));
    const Json found = events(samples_between(540, 580, 5), lives);
    EXPECT_EQ(told(found["deadSpans"], {"startMs", "endMs"}), Lines{"544000 563000"});
    EXPECT_EQ(told(found["transitions"], {"kind", "timeMs"}), Lines{R"("respawn" 564000)"});

    // From 1000 to 3500 is a gap of 2500 ms and stays one span; the 2501 ms up to 6001 begin a new
    // one. The sample at 7000 belongs to another match, or the second span would reach that far.
    const Json apart = events({}, {life(1000, true), life(3500, true), life(6001, true), life(7000, true, 7002)});
    EXPECT_EQ(told(apart["deadSpans"], {"startMs", "endMs"}), (Lines{"1000 3500", "6001 6001"}));
    LifeSample twice = life(2000, true);
    twice.life.players.push_back(twice.life.players.front());
    EXPECT_TRUE(events({}, {twice}).is_null()) << "one of the two is somebody else";
}

TEST_F(LifeEvents, HaveTheOfficialOnesEvenWithoutARecording) {
    // The two kills of player 3 fall on the same millisecond once rounded and count as one death.
    // Victim 11 is nobody in the match, and the teleport comes first because the events are sorted
    // by time.
    const Json timeline = parsed(R"({"frames": [{"events": [
        {"type": "CHAMPION_KILL", "killerId": 8, "victimId": 3, "timestamp": 545000.4},
        {"type": "CHAMPION_KILL", "killerId": 7, "victimId": 3, "timestamp": 545000},
        {"type": "CHAMPION_KILL", "killerId": 0, "victimId": 11, "timestamp": 1},
        {"type": "TELEPORT", "participantId": 1, "timestamp": 300000}]}]})");
    const Json found = events({}, {}, timeline);
    EXPECT_EQ(told(found["officialEvents"], {"timeMs", "participantId", "kind"}),
              (Lines{R"(300000 1 "teleport")", R"(545000 3 "death")"}));
    EXPECT_EQ(found["deadSpans"], Json::array());

    struct Case {
        const char* name;
        std::function<void(Json& teams)> change;
    };
    // With teams that do not add up no number can be tied to a player, so even the official events
    // are withheld.
    const Case cases[] = {
        {"four in a team", [](Json& t) { t.member("ally").set("x", 1); }},
        {"one number twice", [](Json& t) { t.member("ally").item(0).set("participantId", 2); }},
        {"one champion twice in a team", [](Json& t) { t.member("enemy").item(0).set("championKey", "Syndra"); }},
        {"an unknown team", [](Json& t) { t.member("enemy").item(0).set("teamId", 300); }},
    };
    const Json sound = teams;
    for (const Case& c : cases) {
        // Restored for each case, so that the changes do not pile up.
        teams = sound;
        c.change(teams);
        EXPECT_TRUE(events(samples_between(540, 580, 5), {}, timeline).is_null()) << c.name;
    }
}

TEST_F(LifeEvents, NeedNameAndChampionToAgree) {
    // Untouched, these samples would show a death at 545, so a null below comes from the mismatch
    // alone.
    Json::Items samples = samples_between(540, 550, 5);
    for (Json& sample : samples) {
        Json& players = sample.member("allGameData").member("allPlayers");
        for (const char* key : {"championName", "rawChampionName"})
            players.item(2).set(key, std::as_const(players)[0][key]);
    }
    EXPECT_TRUE(events(samples).is_null()) << "the name says 3, the champion 1";
    // Works on the samples already changed above: with the names emptied only the champion is left
    // to go by, and two players share it.
    for (Json& sample : samples)
        for (const char* key : {"riotId", "summonerName", "riotIdGameName"})
            sample.member("allGameData").member("allPlayers").item(2).set(key, "");
    EXPECT_TRUE(events(samples).is_null()) << "two play that champion, so one of them is somebody else";
}

}
}
