/*
 * Checks how an enemy health bar gets a champion's name from its level: the name is given if
 * exactly one living enemy in the official roster has the level that was read.
 * stamp_hero_level_identities writes the verdict or a reason into the frame,
 * bound_level_identity_champion checks it again when it is used, and resolve_hero_level_identity
 * tries once more with a later match. The shared frame and match are constant, and the tests
 * change copies.
 */
#include "services/sidecar/level_identity.hpp"
#include <gtest/gtest.h>
#include "services/sidecar/hero_frames.hpp"

namespace tarnivel::sidecar {
namespace {

// "syndra", or why the first hero has no champion
std::string told(const Json& frame) {
    // The champion or the reason must be text, or value() throws and the test fails.
    const Json& identity = frame["heroes"][0]["level_identity"];
    return std::string(identity[identity["status"].as_text() == "bound" ? "champion" : "reason"].as_text().value());
}

// The frame is taken by value, so stamping doesn't touch the shared one.
std::string stamped(Json frame, const Json& match) {
    stamp_hero_level_identities(frame, match, heroes_seen_ms);
    return told(frame);
}

const Json frame = frame_with({enemy_at_level("h1", 7), enemy_at_level("h2", 8)});
// Observed 400 ms before the capture and 500 ms before the time of judging, well within the
// limits.
const Json match = match_seen_at(999'500);

TEST(LevelIdentity, TheOnlyOneWithALevelIsKnown) {
    Json seen = frame;
    stamp_hero_level_identities(seen, match, heroes_seen_ms);
    EXPECT_EQ(seen["heroes"][0]["level_identity"],
              parsed(R"({"schemaVersion": "hero_level_identity_v1", "method": "unique_official_level_v1",
                         "status": "bound", "champion": "syndra", "reason": "unique_team_level", "heroId": "h1",
                         "sourceFrameId": 41, "capturedAtMs": 999900, "contextId": "c", "gameId": "7001", "level": 7,
                         "observedAtMs": 999500, "confidenceKind": "conditional_rule_not_probability",
                         "team": "enemy"})"));
    const auto bound = [&](const Json& document, std::uint64_t now = heroes_seen_ms) {
        return bound_level_identity_champion(document, document["heroes"][0], now);
    };
    EXPECT_EQ(bound(seen), "syndra");
    // The binding lapses 3001 ms after the match was observed, although the frame itself is
    // younger than that.
    EXPECT_EQ(bound(seen, 999'500 + 3001), "");
    // The stored verdict isn't enough: what it was based on must still agree with the frame. One
    // millisecond in the capture time, or the game id as a number instead of text, already undoes
    // it.
    for (const auto& [place, value] : {std::pair<const char*, Json>{"/frame_id", 42},
                                       {"/capturedAtMs", 999'901},
                                       {"/degraded", true},
                                       {"/matchContext/contextId", "d"},
                                       {"/matchContext/gameId", 7001},
                                       {"/heroes/0/id", "h2"},
                                       {"/heroes/0/team", "ally"},
                                       {"/heroes/0/confidence", 0.6},
                                       {"/heroes/0/level_reading/level", 8},
                                       {"/heroes/0/level_identity/status", "unknown"},
                                       {"/heroes/0/level_identity/method", "guess"}})
        EXPECT_EQ(bound(changed_at(seen, place, value)), "") << place;
}

TEST(LevelIdentity, NobodyIsNamedWhereTwoWouldFit) {
    // Each case spoils one value of a pair that would otherwise give "syndra", so the reason
    // belongs to that value.
    struct Case {
        const char* reason;
        const char* place;
        Json value;
        // Chooses whether place points into the match or into the frame.
        bool in_match = false;
    };
    // Roster entry 8 at level 7 makes two candidates, and entry 7 at level 4 leaves none; both
    // count as not unique. Levels outside 1 to 18 are unreadable. "Garen" isn't in the form of a
    // key, a second "vi" is a duplicate, and moving an ally makes the teams four and six. The time
    // 998,399 is 1501 ms before the capture, and 1,000,001 is 1 ms after the time of judging. A
    // capture time written as a fraction is no clock.
    const Case cases[] = {
        {"multiple_plates_same_level", "/heroes/1/level_reading/level", 7},
        {"official_level_not_unique", "/levelRoster/8/level", 7, true},
        {"official_level_not_unique", "/levelRoster/7/level", 4, true},
        {"official_candidate_dead", "/levelRoster/7/isDead", true, true},
        {"duplicate_hero_id", "/heroes/1/id", "h1"},
        {"invalid_hero_id", "/heroes/0/id", ""},
        {"unknown_team", "/heroes/0/team", "neutral"},
        {"unreadable_level", "/heroes/0/confidence", 0.64},
        {"unreadable_level", "/heroes/0/level_reading/score", 0.79},
        {"unreadable_level", "/heroes/0/level_reading/margin", 0.07},
        {"unreadable_level", "/heroes/0/level_reading/level", 19},
        {"unreadable_level", "/heroes/0/level_reading/level", 0},
        {"incomplete_or_ambiguous_official_roster", "/levelRoster/0/championKey", "Garen", true},
        {"incomplete_or_ambiguous_official_roster", "/levelRoster/0/championKey", "vi", true},
        {"incomplete_or_ambiguous_official_roster", "/levelRoster/0/team", "enemy", true},
        {"missing_official_levels", "/levelRoster", {}, true},
        {"context_mismatch", "/matchContext/contextId", "d"},
        {"context_mismatch", "/matchContext/status", "unavailable"},
        {"offline_pixels_without_aligned_official_recording", "/captureClockSource", "offline_image_load"},
        {"stale_or_unaligned_observations", "/degraded", true},
        {"stale_or_unaligned_observations", "/active", false, true},
        {"stale_or_unaligned_observations", "/observedAtMs", 998'399, true},
        {"stale_or_unaligned_observations", "/observedAtMs", 1'000'001, true},
        {"missing_official_clock", "/observedAtMs", {}, true},
        {"missing_capture_clock", "/capturedAtMs", 999'900.0},
        {"self_identity_conflict", "/self_identity_binding", parsed(R"({"status": "bound", "heroId": "h1"})")},
    };
    // In the match's roster the third enemy has level 7.
    for (const Case& c : cases)
        EXPECT_EQ(stamped(c.in_match ? frame : changed_at(frame, c.place, c.value),
                          c.in_match ? changed_at(match, c.place, c.value) : match),
                  c.reason)
            << c.place << c.value.to_text();
    EXPECT_EQ(stamped(frame, {}), "missing_official_context");
}

TEST(LevelIdentity, IsResolvedWithTheMatchAsItStoodAfterwards) {
    Json seen = frame;
    // This match is 1900 ms older than the capture, too old for stamping to bind. That gives
    // resolving something to do, hence the ASSERT below.
    const Json before = match_seen_at(998'000);
    stamp_hero_level_identities(seen, before, heroes_seen_ms);
    ASSERT_EQ(told(seen), "stale_or_unaligned_observations");
    const auto resolved = [&](const Json& later, std::uint64_t now = heroes_seen_ms) {
        // Resolving writes into the document, so each call starts from a fresh copy of the stamped
        // frame.
        Json document = seen;
        resolve_hero_level_identity(document, later, now);
        return told(document);
    };
    // The later match must be observed no earlier than the capture at 999,900, and resolving must
    // happen within 1500 ms of it. Enemy levels must also be unchanged since the stamping:
    // nautilus going from 9 to 10 stops it even though h1 has level 7, while an ally's new level
    // doesn't matter.
    EXPECT_EQ(resolved(match_seen_at(999'950)), "syndra");
    EXPECT_EQ(resolved(match_seen_at(999'899)), "stale_or_unaligned_observations") << "before the frame";
    EXPECT_EQ(resolved(match_seen_at(999'950), 999'900 + 1501), "stale_or_unaligned_observations") << "too late";
    EXPECT_EQ(resolved(changed_at(match_seen_at(999'950), "/levelRoster/9/level", 10)),
              "stale_or_unaligned_observations")
        << "an enemy has another level by now";
    EXPECT_EQ(resolved(changed_at(match_seen_at(999'950), "/levelRoster/0/level", 10)), "syndra") << "an ally";

    // Stamping again with a recent match must not leave the enemy levels from the first stamping
    // behind.
    stamp_hero_level_identities(seen, match_seen_at(999'950), heroes_seen_ms);
    EXPECT_FALSE(seen.contains("nativeEnemyLevelsBeforeCapture"));
}

}
}
