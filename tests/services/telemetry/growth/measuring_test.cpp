/*
 * Builds small matches out of single events and live samples and compares one measured item at a
 * time. Told collects the input, measured() joins it with a made-up roster, and item() turns the
 * result into a short text, so the tests can add an event and ask again. An item has three
 * possible outcomes: a value with its count, a reason why it is missing, or no mention whatsoever.
 */
#include "services/telemetry/growth/measuring.hpp"
#include <gtest/gtest.h>
#include "support/measured_match.hpp"

namespace tarnivel::telemetry {
namespace {

using namespace measured;

// Ids 1 to 5 are team 100 and 6 to 10 team 200, with the roles in the same order in both, so
// opponents are five apart: 3 and 8 both get role code 3. Live places count from 0 and are one
// less than the id.
MatchBinding playing(int own_id) {
    MatchBinding who;
    for (int id = 1; id <= 10; ++id) {
        who.roster.push_back({id, id <= 5 ? 100 : 200, role_with_code((id - 1) % 5 + 1)});
        who.live_places.emplace(id, id - 1);
    }
    who.own_id = own_id;
    who.own_role = role_with_code((own_id - 1) % 5 + 1);
    return who;
}

struct Told {
    int own_id = 3;
    Json match = official_match();
    Json timeline = parsed(R"({"frames": [{"timestamp": 0, "events": []}]})");
    std::vector<LiveSample> samples;
    Json prices;

    // Appends to the one frame without sorting, and several tests add events out of their order in
    // time.
    Told& event(std::int64_t at_ms, std::string_view more) {
        Json event = parsed(more);
        event.set("timestamp", at_ms);
        timeline.member("frames").item(0).member("events").push(std::move(event));
        return *this;
    }
    // Marks the timeline as seen from its start to its end at 1'500'000 ms, which is 25 minutes.
    // Items that need the whole match, such as ward_place, are missing without it.
    Told& complete() { return event(1, R"({"type": "ITEM_PURCHASED"})").event(1'500'000, R"({"type": "GAME_END"})"); }
    Measurements measured() const {
        const MatchBinding who = playing(own_id);
        return measure_growth({match, timeline, who, samples}, prices);
    }
    // "value n", or "missing reason"
    std::string item(int code) const {
        const Measurements all = measured();
        for (const Json& each : all.measured)
            if (each[0] == code) return fmt::format("{} {}", each[2].to_text(), each[3].to_text());
        for (const Json& each : all.not_measured)
            if (each[0] == code) return fmt::format("missing {}", each[1].to_text());
        return "";
    }
};

constexpr int trade = 1, level_race = 2, farm = 4, spend = 6, prepare = 10, kill_damage = 14, risk_tags = 18,
              countergank = 22, invade = 23, gank_rate = 24, resource_trade = 28, smite_steal = 30, roam_gain = 32,
              duo_kills = 36, big_item = 37, ward_place = 45, ward_control = 47, pre_ward = 49;

TEST(GrowthMeasuring, OnlyTheLanesOwnPlayersTrade) {
    struct Case {
        const char* name;
        int own_id;
        const char* kill;
        const char* expected;
    };
    // A jungler spoils the trade whether he assisted or is listed in victimDamageReceived; the
    // entry under victimDamageBy doesn't. In the last case the player only assisted, but 4 and 5
    // against 10 still are the lane's own players.
    const Case cases[] = {
        {"alone", 3, R"({"killerId": 3, "victimId": 8, "laneType": "MID_LANE"})", "1.0 1"},
        {"lost", 3, R"({"killerId": 8, "victimId": 3, "laneType": "MID_LANE"})", "-1.0 1"},
        {"with the jungler", 3,
         R"({"killerId": 8, "victimId": 3, "assistingParticipantIds": [7], "laneType": "MID_LANE"})", "missing 1"},
        {"the jungler did damage", 3,
         R"({"killerId": 8, "victimId": 3, "victimDamageReceived": [{"participantId": 7}], "laneType": "MID_LANE"})",
         "missing 1"},
        {"the victim's friend did damage", 3,
         R"({"killerId": 8, "victimId": 3, "victimDamageBy": [{"participantId": 2}], "laneType": "MID_LANE"})",
         "-1.0 1"},
        {"elsewhere", 3, R"({"killerId": 3, "victimId": 8, "laneType": "TOP_LANE"})", "missing 1"},
        {"two against two", 4,
         R"({"killerId": 5, "victimId": 10, "assistingParticipantIds": [4], "laneType": "BOT_LANE"})", "1.0 1"},
    };
    for (const Case& c : cases) {
        Told told{.own_id = c.own_id};
        Json kill = parsed(c.kill);
        kill.set("type", "CHAMPION_KILL");
        EXPECT_EQ(told.event(400'000, kill.to_text()).item(trade), c.expected) << c.name;
    }
}

TEST(GrowthMeasuring, EachRoleHasItsOwn) {
    Told support{.own_id = 5};
    support.event(60'000, R"({"type": "LEVEL_UP", "participantId": 5, "level": 2})")
        .event(64'000, R"({"type": "LEVEL_UP", "participantId": 10, "level": 2})");
    // The opponent with the same role is 10, who reached the level 4 s later, so the lead is
    // positive.
    EXPECT_EQ(support.item(level_race), "4.0 1");
    EXPECT_EQ(support.item(ward_place), "missing 5");
    support.complete()
        .event(100'000, R"({"type": "WARD_PLACED", "creatorId": 5, "wardType": "YELLOW_TRINKET"})")
        .event(270'000, R"({"type": "WARD_PLACED", "creatorId": 5, "wardType": "CONTROL_WARD"})")
        .event(100'000, R"({"type": "WARD_KILL", "killerId": 1})");
    // One ward in 25 minutes is 0.04, although two were placed. The 0.25 below is one out of four.
    EXPECT_EQ(support.item(ward_place), "0.04 1");
    EXPECT_EQ(support.item(ward_control), "0.0 1");
    EXPECT_EQ(support.item(pre_ward), "0.25 4");
    EXPECT_EQ(support.item(farm), "");

    Told jungler{.own_id = 2};
    // The first two kills differ by a single millisecond around 180 s, and the countergank below
    // still comes to one. The death at x 11000, y 7500 is on the enemy's side of the map and makes
    // invade negative. The tower falls 50 s after the lost dragon and answers it; the baron lost
    // 80 s before the end adds no second case.
    jungler.complete()
        .event(179'999,
               R"({"type": "CHAMPION_KILL", "killerId": 2, "victimId": 7, "position": {"x": 1000, "y": 8000}})")
        .event(180'000,
               R"({"type": "CHAMPION_KILL", "killerId": 2, "victimId": 7, "position": {"x": 1000, "y": 8000}})")
        .event(839'000,
               R"({"type": "CHAMPION_KILL", "killerId": 2, "victimId": 8, "position": {"x": 1000, "y": 8000}})")
        .event(500'000,
               R"({"type": "CHAMPION_KILL", "killerId": 8, "victimId": 2, "position": {"x": 11000, "y": 7500}})")
        .event(700'000, R"({"type": "ELITE_MONSTER_KILL", "monsterType": "DRAGON", "killerTeamId": 200})")
        .event(750'000,
               R"({"type": "BUILDING_KILL", "buildingType": "TOWER_BUILDING", "laneType": "TOP_LANE", "killerId": 1})")
        .event(1'420'000, R"({"type": "ELITE_MONSTER_KILL", "monsterType": "BARON_NASHOR", "killerTeamId": 200})");
    EXPECT_EQ(jungler.item(countergank), "1.0 1");
    EXPECT_EQ(jungler.item(gank_rate), "1.0 1");
    EXPECT_EQ(jungler.item(invade), "-1.0 1");
    EXPECT_EQ(jungler.item(resource_trade), "1.0 1");
    const ObjectiveKill steal{1'300'000, Objective::baron, 100, true};
    // The same steal is seen in two samples but counts once.
    jungler.samples = {{.at_ms = 1'300'000, .objectives = {steal}}, {.at_ms = 1'302'000, .objectives = {steal}}};
    EXPECT_EQ(jungler.item(smite_steal), "1 1");

    Told carry{.own_id = 4};
    carry.event(400'000, R"({"type": "CHAMPION_KILL", "killerId": 4, "victimId": 9, "assistingParticipantIds": [5],
        "victimDamageReceived": [{"participantId": 4, "physicalDamage": 300}, {"participantId": 5, "magicDamage": 100}]})");
    // The carry did 300 of the 400 damage, and the kinds of damage are added together.
    EXPECT_EQ(carry.item(kill_damage), "0.75 1");
    EXPECT_EQ(carry.item(duo_kills), "1.0 1");

    Told nobody{};
    // Nothing happened in a match that was seen completely, so this is a true zero and not a
    // missing value.
    EXPECT_EQ(nobody.complete().item(risk_tags), "0.0 1");
    EXPECT_EQ(nobody.item(roam_gain), "0.0 1");
    nobody.event(400'000, R"({"type": "CHAMPION_KILL", "killerId": 3, "victimId": 9})");
    EXPECT_EQ(nobody.item(roam_gain), "") << "who knows where that was";
    // A match of 149 s is left out entirely, without even reasons for what is missing.
    nobody.match.set("gameDuration", 149);
    EXPECT_TRUE(nobody.measured().measured.empty() && nobody.measured().not_measured.empty());
}

TEST(GrowthMeasuring, MinionsAtTenMinutesByWhatWasSeen) {
    Told told;
    // Samples name players by live place: 2 is the player with id 3, and 7 his opponent with id 8.
    const auto see = [&](std::int64_t at_ms, std::int64_t own, std::int64_t other) {
        told.samples.push_back({.at_ms = at_ms, .minions = {{2, own}, {7, other}}});
    };
    see(596'000, 79, 60);
    see(598'000, 80, 61);
    see(600'500, 80, 61);
    see(604'000, 82, 62);
    const MatchBinding who = playing(3);
    // The unchanged 80 at 600.5 s is passed over. The count rises from 80 at 598 s to 82 at 604 s,
    // and ten minutes is 2 of those 6 seconds in: 80 + 2 * 2 / 6 = 80.67.
    EXPECT_NEAR(minions_seen_at_ten({told.match, told.timeline, who, told.samples}, 3).value(), 80.67, 0.01);
    EXPECT_EQ(told.measured().measured.at(0)[1], Measurements::reckoned_from_seen);
    see(606'000, 81, 62);  // fewer than before
    EXPECT_EQ(told.item(farm), "missing 2");
}

TEST(GrowthMeasuring, GoldThatStaysUnspentWherePricesAreKnown) {
    Told told{.own_id = 4};
    EXPECT_EQ(told.item(spend), "missing 3");
    // An entry starts with the price and ends with the parts: item 3 costs 3000 and is made of two
    // of item 2.
    told.prices = parsed(R"({"1": [300, 1, []], "2": [1100, 1, []], "3": [3000, 1, [2, 2]]})");
    told.event(1000, R"({"type": "ITEM_PURCHASED", "participantId": 4, "itemId": 1})")
        .event(420'000, R"({"type": "ITEM_PURCHASED", "participantId": 4, "itemId": 3})")
        .event(431'000, R"({"type": "ITEM_UNDO", "participantId": 4, "beforeId": 3})");
    const auto see = [&](std::int64_t at_ms, double gold, std::vector<std::int64_t> items) {
        told.samples.push_back(
            {.at_ms = at_ms, .gold = gold, .health = 1, .items = std::move(items), .is_dead = false});
    };
    see(300'000, 1700, {});
    // The 300 gold that are gone are the price of item 1. The 1400 that remain would pay for item
    // 2 at 1100, and they stay unspent until 314 s.
    see(302'000, 1400, {1});
    for (int i = 2; i < 8; ++i) see(300'000 + 2000 * i, 1400, {1});
    EXPECT_EQ(told.item(spend), "1 1");
    EXPECT_EQ(told.item(big_item), "7.0 1");
    EXPECT_EQ(told.item(prepare), "missing 3") << "not all of the match was seen";
    told.event(429'000, R"({"type": "ITEM_UNDO", "participantId": 4, "beforeId": 3})");
    EXPECT_EQ(told.item(spend), "missing 3") << "he bought nothing afterwards";

    Told prepared{.own_id = 4};
    prepared.prices = told.prices;
    prepared.event(1'400'000, R"({"type": "ITEM_PURCHASED", "participantId": 4, "itemId": 3})");
    // One sample every two seconds for the whole match, since prepare is missing when parts of it
    // weren't seen. The gold rises at 800 s from 500, too little for item 2, to 1600.
    for (std::int64_t at_ms = 2000; at_ms < 1'500'000; at_ms += 2000)
        prepared.samples.push_back(
            {.at_ms = at_ms, .gold = at_ms < 800'000 ? 500 : 1600, .health = 0.9, .is_dead = false});
    EXPECT_EQ(prepared.item(prepare), "2 4");
}

}
}
