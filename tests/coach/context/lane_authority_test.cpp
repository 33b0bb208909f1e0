/*
 * Checks when the lanes of a context count as official and which role is taken for the user's.
 * resolve_lane_authority goes through its conditions in a fixed order and gives the first that
 * fails as the reason, or none. resolve_user_role asks several sources by rank, so the second test
 * adds them one after another and watches the answer change.
 */
#include "coach/context/lane_authority.hpp"
#include <gtest/gtest.h>
#include "coach/context/user_role.hpp"
#include "services/bridge/draft_choices.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

Json official_context() {
    // The spaces around the authority and after the schema version are meant to be ignored. A lane
    // may hold a name, an object or a champion number, and each of them fills it.
    return parsed(R"({
        "laneAuthority": " official_in_game ",
        "matchContext": {"schemaVersion": "match_context_v1 ", "match": {"source": "official_in_game"},
                         "focus": {"role": "MID"}},
        "myLaneAssignments": {"TOP": "Garen", "JUNGLE": "Amumu", "MID": {"championName": "Ahri"}, "ADC": 222, "SUPPORT": "Leona"},
        "enemyLaneAssignments": {"TOP": "Ornn", "JUNGLE": "Vi", "MID": "Zed", "ADC": "Jinx", "SUPPORT": "Thresh"}})");
}

TEST(LaneAuthority, OfficialAndCompleteLanesHaveNoReason) {
    const LaneAuthorityCheck check = resolve_lane_authority(official_context());
    EXPECT_EQ(check.reason, std::nullopt);
    EXPECT_TRUE(check.own_lanes_complete && check.enemy_lanes_complete);
}

TEST(LaneAuthority, TheFirstFailingCheckIsTheReason) {
    struct Case {
        const char *member, *value, *reason;
    };
    // Each value replaces a whole member, so several conditions may fail at once and the order
    // decides. The v2 context has no match source either, yet the schema is the reason. With
    // schema_version the next condition is reached, so that spelling is accepted too. The focus
    // role "support" in small letters counts as unresolved.
    const Case cases[] = {
        {"laneAuthority", R"("official_in_game_partial")", "lane_authority_not_official"},
        {"matchContext", "null", "match_context_missing"},
        {"matchContext", R"({"schemaVersion": "match_context_v2"})", "match_context_schema_mismatch"},
        {"matchContext", R"({"schema_version": "match_context_v1"})", "match_source_not_official"},
        {"matchContext",
         R"({"schemaVersion": "match_context_v1", "match": {"source": "official_in_game"}, "quality": {"identityBound": false}})",
         "focus_identity_unresolved"},
        {"matchContext",
         R"({"schemaVersion": "match_context_v1", "match": {"source": "official_in_game"}, "focus": null})",
         "focus_identity_unresolved"},
        {"matchContext",
         R"({"schemaVersion": "match_context_v1", "match": {"source": "official_in_game"}, "focus": {"role": "support"}})",
         "focus_role_unresolved"},
        {"myLaneAssignments", "null", "my_lane_assignments_incomplete"},
        {"enemyLaneAssignments", R"({"TOP": "unknown"})", "enemy_lane_assignments_incomplete"},
    };
    for (const Case& c : cases) {
        Json context = official_context();
        context.set(c.member, parsed(c.value));
        EXPECT_EQ(resolve_lane_authority(context).reason, c.reason) << c.value;
    }
    // An empty context still lists the missing lanes, in this order and without spaces.
    EXPECT_EQ(resolve_lane_authority({}).missing_own_roles, "TOP,JUNGLE,MID,ADC,SUPPORT");
}

TEST(UserRole, TheRunningGameOutranksTheDraft) {
    bridge::BridgeState bridge;
    // "nobody" is no role, so the detected one is used and told in capitals.
    Json payload = parsed(R"({"userRole": "nobody", "detectedUserRole": "mid"})");
    EXPECT_EQ(resolve_user_role({}, bridge), std::nullopt);

    bridge.area<bridge::DraftChoices>().lock()->algo_result = parsed(R"({"_role": "SUPPORT"})");
    EXPECT_EQ(resolve_user_role({}, bridge), "SUPPORT");
    // The payload's role outranks the one in the draft's result.
    EXPECT_EQ(resolve_user_role(payload, bridge), "MID");

    bridge.area<bridge::DraftChoices>().lock()->draft_focus_role = "TOP";
    // A role that is in focus in the draft outranks the payload in turn.
    EXPECT_EQ(resolve_user_role(payload, bridge), "TOP");

    payload.set("laneAuthority", "official_in_game");
    // Both marks of an official game are set now, which lifts the payload's role above the draft's
    // focus again.
    payload.set("matchContext", parsed(R"({"match": {"source": "official_in_game"}})"));
    EXPECT_EQ(resolve_user_role(payload, bridge), "MID");
}

}
}
