/*
 * Checks the record that a coach is given about a frame, and the parts it is made of.
 * sidecar_map_evidence gathers the camera's lane, minion counts, map positions and hero health.
 * The tests below it call the functions for a hero's health, a minimap icon and the teammates'
 * portraits directly, with inputs that are misspelt, rounded or contradictory. A recurring
 * question is which of several names for a value wins, and whether a bad value under the first
 * name hides a good one under the next.
 */
#include "services/sidecar/map_evidence.hpp"
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "services/sidecar/hero_frames.hpp"
#include "services/sidecar/hero_health.hpp"
#include "services/sidecar/minimap_champions.hpp"
#include "services/sidecar/teammate_hud.hpp"

namespace tarnivel::sidecar {
namespace {

// What the coach of this line-up's Ahri is told of the frame
Json told(const Json& frame, const Json& lineup = {}) {
    // The frame is 100 ms old, as its capturedAtMs says too.
    return sidecar_map_evidence({frame, heroes_seen_ms - 100, heroes_seen_ms}, "Ahri", lineup);
}

TEST(MapEvidence, TellsWhatTheFrameShows) {
    // Jinx is on both teams, so her icon can't be given a side. Syndra is found through her
    // numeric id in the enemy's lanes.
    const Json lineup = parsed(R"({"myTeam": ["Ahri", {"championName": "Vi"}, "Jinx"], "theirTeam": ["Jinx"],
                                   "enemyLaneAssignments": {"MID": {"championId": 134}}})");
    // A degraded of 1 isn't the boolean true, so this frame still counts; with true further down
    // there is no record. Of the minions, "blue" and the one without a team are unknown. The last
    // icon has neither name nor place and is left out, which leaves one icon for each count.
    const Json frame = parsed(R"({
        "capturedAtMs": 999900, "camera_lane": " MID ", "minimap": {"enabled": true}, "degraded": 1,
        "minions": [{"team": " Ally "}, {"team": "enemy", "lane_region": "mid"}, {"team": "blue"}, {}],
        "minimap_champions": [{"champion": "vi"}, {"champion": "jinx"}, {"champion": "syndra"}, {"estimated": true}]
    })");
    const Json record = told(frame, lineup);
    EXPECT_EQ(record["camera_view"],
              parsed(R"({"source": "ostrel_state_camera_lane", "status": "lane_only", "lane": "mid",
                         "current_lane": "mid", "currentLane": "mid", "camera_lane": "mid", "cameraLane": "mid"})"));
    EXPECT_EQ(record["visible_minion_counts"], parsed(R"({"ally": 1, "enemy": 1, "unknown": 2})"));
    EXPECT_EQ(record["lane_minion_counts"]["mid"]["enemy"], Json(1));
    EXPECT_EQ(record["map_position_evidence"]["counts_by_team"], parsed(R"({"ally": 1, "enemy": 1, "unknown": 1})"));
    EXPECT_EQ(record["minimap_positions"], record["map_position_evidence"]["champions"]);
    EXPECT_EQ(record["frame_age_ms"], Json(100));
    EXPECT_TRUE(record["hero_health_estimates"].is_null());
    EXPECT_FALSE(record.contains("roi"));

    EXPECT_TRUE(told(changed(frame, R"({"degraded": true})")).is_null());
    const Json empty = told(parsed("{}"));
    // Without a minimap the positions member is there but the evidence is null, whereas an empty
    // minimap object gives an empty list. A reader can thus tell no map from a map without icons.
    EXPECT_TRUE(empty["map_position_evidence"].is_null());
    EXPECT_TRUE(empty.contains("minimap_positions"));
    EXPECT_EQ(told(parsed(R"({"minimap": {}})"))["minimap_positions"], parsed("[]"));
    // The lane inside the camera view's semantic member goes before the plain camera_lane.
    EXPECT_EQ(
        told(parsed(R"({"camera_lane": "middle", "cameraView": {"semantic": {"lane_tag": "bot"}}})"))["cameraLane"],
        Json("bot"));
}

TEST(MapEvidence, KnowsTheOwnHero) {
    // The binding names h1 as the player's hero. It repeats the context, game and champion of
    // matchContext as well as the frame's id and capture time, and these have to agree.
    Json frame = parsed(R"({
        "frame_id": 41, "capturedAtMs": 999900, "captureStartedAtMs": 999890, "matchContextId": "c",
        "matchContext": {"schemaVersion": "hp_match_context_v1", "status": "active", "contextId": "c",
                         "gameId": "7001", "selfChampionKey": "ahri"},
        "self_identity_binding": {"schemaVersion": "self_identity_binding_v1", "status": "bound", "heroId": "h1",
                                  "method": "distinct_green_self_plate_v1", "contextId": "c", "gameId": "7001",
                                  "selfChampionKey": "ahri", "capturedAtMs": 999900, "observedAtMs": 999900,
                                  "sourceFrameId": 41},
        "self_hero": {"id": "h1", "team": "ally"},
        "heroes": [{"id": "h1", "team": "ally"}, {"id": "h2", "team": "enemy"}]
    })");
    // The name comes back as the caller spelt it, "Ahri", not as the key "ahri". The second hero
    // has no identity and so gets no champion member at all.
    EXPECT_EQ(told(frame)["hero_health_estimates"][0]["champion"], Json("Ahri"));
    EXPECT_FALSE(told(frame)["hero_health_estimates"][1].contains("champion"));
}

TEST(HeroHealth, ReadsEachValueFromItsFirstName) {
    // The unreadable hp_ratio gives way to health_ratio, which is rounded to three places and,
    // despite the name health_pct, stays a fraction. The anchor takes the first two numbers and
    // skips the text between them: 812.5 and 430.4 become 813 and 430.
    const Json hero = parsed(R"({"id": 7, "team": " Enemy", "hp_ratio": "?", "health_ratio": 0.98765,
                                 "distance_to_self_px": 123.45, "screen_anchor": [812.5, "x", 430.4, 77],
                                 "level_reading": {"level": 9}})");
    EXPECT_EQ(hero_health_estimate(hero, {}, Json(), heroes_seen_ms),
              parsed(R"({"id": 7, "team": "enemy", "hp_ratio": 0.988, "health_pct": 0.988, "resource_ratio": null,
                         "confidence": null, "distance_to_self_px": 123.5, "screen_anchor": [813, 430],
                         "level_reading": {"level": 9}})"));
    // Here the first name does hide the second: screen_anchor is present, so the good screenAnchor
    // isn't used.
    const Json text_anchor = parsed(R"({"screen_anchor": "x", "screenAnchor": [1, 2]})");
    EXPECT_TRUE(hero_health_estimate(text_anchor, {}, Json(), heroes_seen_ms)["screen_anchor"].is_null());
}

TEST(MinimapChampions, AreNamedAndPlaced) {
    const ChampionTeams teams{{"vi", "ally"}};
    struct Case {
        const char *icon, *expected;  // members of the entry, or null for none
    };
    // An icon needs a name or a full position: coordinates alone give an ambiguous entry, but a y
    // written as text leaves nothing. Two names that disagree cancel each other. A plain x goes
    // before the one in game_coord, while y is still taken from there. An anchor with a single
    // number is dropped, and "top lane" isn't accepted as a region. The detection confidence
    // passes for "track_continuity" but not for "window_track".
    const Case cases[] = {
        {R"({"champion": "Vi"})",
         R"({"champion": "vi", "team": "ally", "identityAmbiguous": false, "x": null, "xy_valid": null,
             "game_coord": {"x": null, "y": null, "xy_valid": null}, "source": "minimap_yolo_sidecar"})"},
        {R"({"champion": "vi", "identityAmbiguous": true})", R"({"champion": "vi", "team": "unknown"})"},
        {R"({"champion": "vi", "estimated": true})", "null"},
        {R"({"champion": "vi", "estimated": 1})", R"({"champion": "vi"})"},
        {R"({"game_coord": {"x": 7000, "y": 7200}})",
         R"({"champion": "", "team": "unknown", "identityAmbiguous": true, "x": 7000})"},
        {R"({"gameCoord": {"x": 7000, "y": "7200"}})", "null"},
        {R"({"championName": "Vi", "class_name": "Ahri"})",
         R"({"champion": "", "identityReason": "conflicting_champion_fields"})"},
        {R"({"champion": "vi", "x": 1, "game_coord": {"x": 2, "y": 3}, "minimap_point": [101.236, "?", 55.5],
             "screenAnchor": [12], "semantic": {"lane_code": "BOT"}, "confidence": 0.87654})",
         R"({"x": 1, "y": 3, "minimap_point": [101.24, 55.5], "screen_anchor": null, "lane_region": "bot",
             "confidence": 0.877})"},
        {R"({"champion": "vi", "lane_region": "top lane", "detectionConfidence": 0.5,
             "positionRecovery": "window_box", "confidenceKind": "window_track"})",
         R"({"lane_region": "unknown", "detectionConfidence": null, "positionRecovery": "window_box"})"},
        {R"({"champion": "vi", "detectionConfidence": 0.5, "positionRecovery": "window_box",
             "confidenceKind": "track_continuity"})",
         R"({"detectionConfidence": 0.5})"},
    };
    for (const auto& [icon, expected] : cases) {
        const Json entry = minimap_champion_entry(parsed(icon), teams), wanted = parsed(expected);
        EXPECT_EQ(entry.is_null(), wanted.is_null()) << icon;
        // Expected members are a selection, so others in the entry aren't compared. A wanted null
        // has no members, and the check above covers it.
        for (const auto& [key, value] : wanted.members()) EXPECT_EQ(entry[key], value) << icon << " " << key;
        // Presence is compared separately because the last case must lose this member, which the
        // loop over the expected ones can't notice.
        EXPECT_EQ(entry.contains("positionRecovery"), wanted.contains("positionRecovery")) << icon;
    }
}

// The roles that the portraits are given, in their order
std::string roles_of_portraits(const char* lineup) {
    // Five portraits for at most four teammates, so the last one has to stay without a role.
    const Json frame = parsed(R"({"teammateHud": {"slots": [{}, {}, {}, {}, {}]}})");
    const Json hud = bind_teammate_hud(frame, parsed(lineup), "Ahri").hud;
    std::string roles;
    // A portrait without a role adds just the space. Five spaces therefore mean that no role was
    // given out.
    for (const Json& slot : hud["slots"].items()) roles += std::string(text_of(slot["role"])) + " ";
    return roles;
}

TEST(TeammatePortraits, StandInTheOrderOfTheirRoles) {
    struct Case {
        const char *lineup, *expected;
    };
    // The player's own role is left out and the others keep the order TOP, JUNGLE, MID, ADC,
    // SUPPORT. It can come from a role text, even within a phrase, or from the lane that names the
    // player. If neither tells it, guessing would shift the portraits, so none gets a role.
    const Case cases[] = {
        {R"({"userRole": " middle"})", "TOP JUNGLE ADC SUPPORT  "},
        {R"({"matchContext": {"self": {"role": "the jungle role"}}})", "TOP MID ADC SUPPORT  "},
        {R"({"myLaneAssignments": {"UTILITY": {"name": "ahri"}}})", "TOP JUNGLE MID ADC  "},
        {R"({"myLaneAssignments": {"TOP": "Vi"}})", "     "},
        // The line-up and the role disagree: whoever is shown can't be told.
        {R"({"myRole": "MID", "myLaneAssignments": {"TOP": "Ahri"}})", "     "},
    };
    for (const auto& [lineup, expected] : cases) EXPECT_EQ(roles_of_portraits(lineup), expected) << lineup;
}

TEST(TeammatePortraits, TellHowTheTeammatesAre) {
    // The ultimateReady of 1 is no boolean, and ultimate_ready agrees with the state "ready". The
    // slot number 3 is reported as it stands, although this portrait is first in the list.
    const Json frame = parsed(R"({"teammate_hud": {"slots": [
        {"confidence": 0.9, "health_ratio": 0.51234, "dead": false, "ultimateReady": 1, "ultimate_ready": true,
         "ult_state": "ready", "slot": 3, "identity": {"x": 1}},
        {"confidence": 0}]}})");
    const auto [hud, state] = bind_teammate_hud(
        frame, parsed(R"({"myRole": "MID", "myLaneAssignments": {"ADC": "Jinx", "BOTTOM": "Vi", "TOP": "Garen"}})"),
        "Ahri");
    // What the identity already held is kept beside the new members. The 0.72 is 0.8 times the
    // portrait's confidence of 0.9.
    EXPECT_EQ(hud["slots"][0]["identity"],
              parsed(R"({"x": 1, "role": "TOP", "champion": "Garen", "confidence": 0.72})"));
    // A portrait with confidence 0 still gets its role in the HUD but is left out of the allies'
    // state, where TOP stands alone.
    EXPECT_EQ(hud["slots"][1]["role"], Json("JUNGLE"));
    EXPECT_EQ(state["ally"], parsed(R"({"TOP": {
        "role": "TOP", "source": "ostrel_teammate_hud", "champion": "Garen", "confidence": 0.9, "healthPct": 0.512,
        "health_pct": 0.512, "dead": false, "alive": true, "ultimateState": "ready", "ultimate_state": "ready",
        "slotIndex": 3, "slot_index": 3}})"));
    EXPECT_TRUE(bind_teammate_hud(parsed("{}"), parsed("{}"), "Ahri").hud.is_null());
}

}
}
