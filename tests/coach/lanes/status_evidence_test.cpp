/*
 * Checks how the game's data and a screen frame are joined into the evidence that advice rests on.
 * A Screen starts with a frame that is accepted, with the player at (3000, 9000); a test changes
 * something in it and builds again, so a different result comes from that change. Doubtful input
 * has to end as no evidence, as an unknown answer or as a named missing source, not as a guess.
 * The last test does without a screen and uses the game's data alone.
 */
#include "coach/lanes/status_evidence.hpp"
#include <gmock/gmock.h>
#include "coach/lanes/laning_screen.hpp"
#include "support/disturbed.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(StatusEvidence, AFrameMustShowThePlayerForSure) {
    struct Case {
        const char* name;
        void (*prepare)(Screen&);
    };
    // The unchanged screen must be accepted, or the refusals below would prove nothing.
    EXPECT_TRUE(Screen().build());
    const Case cases[] = {
        {"old", [](Screen& s) { s.visual.set("observedAtMs", s.now - 1201); }},
        {"dead", [](Screen& s) { s.player("ORDER", "TOP").set("isDead", true); }},
        {"nobody says whether he lives", [](Screen& s) { s.player("ORDER", "TOP").erase("isDead"); }},
        {"seen twice",
         [](Screen& s) {
             // A second icon of the same player, 100 units from the first, leaves his place in
             // doubt.
             s.place("ORDER", "TOP", {3100, 9000});
         }},
        {"bound to nobody", [](Screen& s) { s.visual.member("minimap_positions").item(0).erase("bindingAuthority"); }},
        {"in another role", [](Screen& s) { s.visual.member("minimap_positions").item(0).set("role", "MID"); }},
        {"of another frame",
         [](Screen& s) { s.visual.member("minimap_positions").item(0).set("sourceFrameId", "f0"); }},
        {"at the fountain",
         [](Screen& s) {
             s.visual.member("minimap_positions").item(0).set("game_coord", parsed(R"({"x": 2600, "y": 2600})"));
         }},
        {"without health",
         [](Screen& s) { s.snapshot.member("activePlayer").member("championStats").set("currentHealth", 0); }},
    };
    for (const Case& c : cases) {
        Screen screen;
        c.prepare(screen);
        EXPECT_FALSE(screen.build()) << c.name;
    }
}

TEST(StatusEvidence, TheOnlyEnemyNearbyIsTheOpponent) {
    Screen screen;
    // 300 units from the player, within the 325 that he can reach.
    screen.place("CHAOS", "TOP", {3000, 9300});
    screen.visual.set("hero_health_estimates", parsed(R"([{"champion": "CHAOSTOP", "team": "enemy", "confidence": 0.9,
                                                          "hp_ratio": 0.5}])"));
    auto seen = screen.build();
    ASSERT_TRUE(seen && seen->opponent);
    EXPECT_EQ(seen->opponent->hp_ratio, 0.5);
    EXPECT_EQ(seen->opponent->level, 6u);
    EXPECT_EQ(seen->opponent_health_source, "explicit_identity");
    EXPECT_EQ(seen->opponent_in_reach, Answer::yes) << "125 and a step are 325";
    EXPECT_EQ(seen->self_mana_ok, Answer::no);
    EXPECT_FALSE(seen->local_threat);

    // With a second enemy 1000 units away nobody can say whom he faces. The opponent is dropped
    // together with his health, although the bar in the frame still bears the name of one of them.
    screen.place("CHAOS", "JUNGLE", {4000, 9000});
    seen = screen.build();
    EXPECT_FALSE(seen->opponent);
    EXPECT_EQ(seen->opponent_health_source, "unavailable");
    EXPECT_EQ(seen->opponent_in_reach, Answer::unknown);
    EXPECT_TRUE(seen->local_threat);
    EXPECT_EQ(seen->enemy_jungler, EnemyJungler::near);
    EXPECT_EQ(seen->safe_sidewave, Answer::no);
}

TEST(StatusEvidence, HealthBarsCountOnlyWhenTheyAreSure) {
    Screen screen;
    screen.place("CHAOS", "TOP", {3000, 9300});
    // The enemy's icon stays in place, so there is an opponent to look at even when his bar is
    // refused.
    const auto health = [&](std::string_view bars) {
        screen.visual.set("hero_health_estimates", parsed(bars));
        return screen.build()->opponent->hp_ratio;
    };
    // A confidence of 0.65 is just enough.
    EXPECT_EQ(health(R"([{"champion": "CHAOSTOP", "team": "enemy", "confidence": 0.65, "hp_ratio": 0.4}])"), 0.4);
    EXPECT_EQ(health(R"([{"champion": "CHAOSTOP", "team": "enemy", "confidence": 0.649, "hp_ratio": 0.4}])"),
              std::nullopt);
    EXPECT_EQ(health(R"([{"champion": "CHAOSTOP", "team": "enemy", "confidence": 0.9, "hp_ratio": 1.01}])"),
              std::nullopt);
    // This bar is sure, but it belongs to somebody else, so the health of the opponent stays
    // missing.
    EXPECT_EQ(health(R"([{"champion": "CHAOSMID", "team": "enemy", "confidence": 0.9, "hp_ratio": 0.4}])"),
              std::nullopt);
    EXPECT_THAT(screen.build()->sources, testing::Contains("missing:identity_bound_opponent_health"));
}

TEST(StatusEvidence, AlliesAreReadyOrNot) {
    Screen screen;
    Json& icon = screen.place("ORDER", "JUNGLE", {4000, 9000});
    Json& jungler = screen.player("ORDER", "JUNGLE");
    // His portrait is told by its place in the row.
    screen.visual.set("championState", parsed(R"({"schemaVersion": "ostrel_teammate_hud_champion_state_v1",
        "source": "ostrel_teammate_hud", "ally": {"JUNGLE": {"source": "ostrel_teammate_hud", "role": "JUNGLE",
        "slotIndex": 0, "confidence": 0.65, "ultimateReady": true}}})"));
    // The icon, the player list and the raw name are changed together, so that all of them speak
    // of the same champion.
    const auto is_ready = [&](const char* champion, double health, std::optional<double> mana) {
        icon.set("championName", champion);
        jungler.set("championName", champion);
        jungler.set("rawChampionName", fmt::format("game_character_displayname_{}", champion));
        Json& portrait = screen.visual.member("championState").member("ally").member("JUNGLE");
        portrait.set("healthPct", health);
        // An empty mana becomes null, meaning that the portrait shows no value.
        portrait.set("resourcePct", mana);
        return screen.build()->any_ready_near_ally;
    };
    // He needs 0.55 health and no known resource. Vi uses mana, so for her a missing value counts
    // against her and 0.3 is the least that will do.
    EXPECT_TRUE(is_ready("LeeSin", 0.55, {})) << "energy comes back";
    EXPECT_FALSE(is_ready("LeeSin", 0.54, {}));
    EXPECT_FALSE(is_ready("Vi", 0.9, {}));
    EXPECT_FALSE(is_ready("Vi", 0.9, 0.29));
    EXPECT_TRUE(is_ready("Vi", 0.9, 0.3));
    // Built from the last call, with Vi at 0.9 health and 0.3 mana.
    const auto seen = screen.build();
    const auto found = std::ranges::find(seen->teammates, MatchRole::jungle, &TeammateState::lane);
    EXPECT_EQ(found->ultimate_ready, Answer::yes);
    EXPECT_EQ(found->exact_distance, 1000.0);
    // In another slot the portrait no longer counts as his, and without its health he can't be
    // called ready.
    screen.visual.member("championState").member("ally").member("JUNGLE").set("slotIndex", 1);
    EXPECT_FALSE(screen.build()->any_ready_near_ally);
}

TEST(StatusEvidence, TheBottomLaneIsInContactWhenAllFourAreInIt) {
    Screen screen("ADC");
    for (Json& icon : screen.visual.member("minimap_positions").items()) icon.set("lane_region", "bot");
    screen.snapshot.member("activePlayer").member("championStats").set("attackRange", 550);
    // 700 units away and thus within the reach of 750, which is the attack range of 550 and 200
    // more.
    screen.place("CHAOS", "ADC", {3000, 9700}).set("lane_region", "bot");
    Json& support = screen.place("CHAOS", "SUPPORT", {3000, 10150});
    support.set("lane_region", "bot");
    auto contact = screen.build()->bottom_lane_contact;
    ASSERT_TRUE(contact);
    EXPECT_EQ(contact->reach, 750);
    // The support may stand beyond that reach and the contact still holds.
    EXPECT_EQ(contact->enemy_support_distance, 1150);
    // Our own support has no icon in this frame; that leaves his distance empty but doesn't undo
    // the contact.
    EXPECT_FALSE(contact->partner_distance);

    // Item 0 is the player, 1 the enemy ADC and 2 the enemy support, in the order in which they
    // were placed. At 1201 units he is too far off.
    screen.visual.member("minimap_positions").item(2).set("game_coord", parsed(R"({"x": 3000, "y": 10201})"));
    EXPECT_FALSE(screen.build()->bottom_lane_contact);
}

TEST(StatusEvidence, MinionsAndTheDarkBelongToTheFrame) {
    Screen screen;
    screen.visual.set("cameraView", parsed(R"({"currentLane": "top"})"));
    // The balance of 2 expected below comes from here, 6 against 4; the wave observation has 6 on
    // both sides.
    screen.visual.set("lane_minion_counts", parsed(R"({"top": {"confidence": 0.7, "ally": 6, "enemy": 4}})"));
    const auto wave = [&](double own_health, double enemy_health, double weak) {
        screen.visual.set(
            "laneWaveObservation",
            parsed(fmt::format(
                R"({{"schemaVersion": "lane_wave_observation_v1", "sourceFrameId": "f1", "cameraLane": "top", "lanes": {{"top": {{
                "ally": {{"count": 6, "validHpCount": 6, "hpRatioSum": {}, "lowHpShare": {}}},
                "enemy": {{"count": 6, "validHpCount": 6, "hpRatioSum": {}}}}}}}}})",
                own_health, weak, enemy_health)));
        return screen.build()->wave_hp_mass_ok;
    };
    // Our wave may have 0.25 less health than theirs. At 0.26 less the answer is no if half of our
    // minions are weak, but with a share of 0.4 it is yes again.
    EXPECT_EQ(wave(3.0, 3.25, 0.5), Answer::yes);
    EXPECT_EQ(wave(3.0, 3.26, 0.5), Answer::no);
    EXPECT_EQ(wave(3.0, 3.26, 0.4), Answer::yes);
    EXPECT_EQ(screen.build()->wave_balance, 2.0);

    // Puts one zone into an otherwise accepted observation of the same frame.
    const auto zone = [&](std::string_view zones) {
        screen.visual.set(
            "visionZones",
            parsed(fmt::format(
                R"({{"schemaVersion": "vision_zones_observation_v1", "sourceFrameId": "f1", "qualityAccepted": true,
                "coordinateSpace": "minimap_crop_normalized_top_left", "zones": [{}]}})",
                zones)));
        return screen.build()->forward_dark_zone;
    };
    // (3000, 9000) is at 0.2 and 0.39 of the picture.
    EXPECT_EQ(zone(R"({"center_norm": [0.25, 0.35], "stable": true, "status": "dark"})"), Answer::yes);
    // A stable zone ahead that is visible is a real no, whereas an unstable one leaves the
    // question open.
    EXPECT_EQ(zone(R"({"center_norm": [0.25, 0.35], "stable": true, "status": "visible"})"), Answer::no);
    EXPECT_EQ(zone(R"({"center_norm": [0.25, 0.35], "stable": false, "status": "dark"})"), Answer::unknown);
    EXPECT_EQ(zone(R"({"center_norm": [0.15, 0.45], "stable": true, "status": "dark"})"), Answer::unknown) << "behind";
}

// Damages good input at random and builds from it. What matters most is that build() gets through
// every round; the count of enemies just has to stay within a team of five.
TEST(StatusEvidence, AnythingMayComeIn) {
    Screen whole("ADC");
    for (const char* role : {"JUNGLE", "ADC", "SUPPORT"}) whole.place("CHAOS", role, {3200, 9400});
    whole.place("ORDER", "SUPPORT", {3300, 9000});
    whole.visual.set("hero_health_estimates", parsed(R"([{"champion": "CHAOSADC", "team": "enemy", "hp_ratio": 1}])"));
    whole.objective = "dragon:300";
    // The fixed seed makes a failing round come up again in the next run.
    std::minstd_rand chance(7);
    for (int i = 0; i < 3000; ++i) {
        // A new copy for each round, so that damage doesn't pile up.
        Screen screen = whole;
        disturb(chance() % 2 ? screen.visual : screen.snapshot, chance);
        const auto seen = screen.build();
        EXPECT_LE(seen ? seen->near_enemy_count : 0, 5u);
    }
}

TEST(StatusEvidence, WithoutTheScreenOnlyWhoNeedsToGoHomeIsJudged) {
    LaningMatch match("MID");
    // The game's data alone gives no evidence until there is a reason to go home.
    EXPECT_FALSE(build_official_status_evidence(match.tick()));
    match.snapshot.member("activePlayer").set("recallReady", true);
    const auto known = build_official_status_evidence(match.tick());
    ASSERT_TRUE(known);
    // No frame exists to name, so the id is made from the game second.
    EXPECT_EQ(known->source_frame_id, "official:500");
    EXPECT_FALSE(known->visual_source);
    // In mid there is one enemy laner to compare with, at level 6.
    EXPECT_THAT(known->enemy_laner_levels, ElementsAre(6));
    EXPECT_THAT(known->teammates, IsEmpty());
}

}
}
