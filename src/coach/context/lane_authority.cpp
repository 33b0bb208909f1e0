/*
 * Decides whether the lanes of a client context count as official and complete.
 * resolve_lane_authority() first collects the labels and the open roles, then blocking_reason()
 * turns them into a single reason, and no reason means authority. Open roles and completeness rest
 * on the same test of a usable champion.
 */
#include "coach/context/lane_authority.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"

namespace tarnivel::coach {

namespace {

// An absent role passes. One that is there must be a text spelled just as in CANONICAL_ROLES, so
// "mid" or null is invalid.
bool is_invalid_focus_role(const Json* role) {
    return role && (!role->is_text() || std::ranges::find(CANONICAL_ROLES, *role->as_text()) == CANONICAL_ROLES.end());
}

// The first failed check gives the reason: drafted lanes that also lack TOP report
// "lane_authority_not_official", not the open lane.
std::optional<std::string_view> blocking_reason(const Json& match_context, const LaneAuthorityCheck& check) {
    if (check.lane_authority != official_in_game) return "lane_authority_not_official";
    if (!match_context.is_object()) return "match_context_missing";
    if (check.schema != "match_context_v1") return "match_context_schema_mismatch";
    if (check.match_source != official_in_game) return "match_source_not_official";
    // Only an explicit false blocks; a context without the flag passes. The same goes for the
    // focus below, where null blocks but absence doesn't.
    if (match_context["quality"]["identityBound"].as_bool() == false) return "focus_identity_unresolved";
    const Json* focus = match_context.find("focus");
    if (focus && focus->is_null()) return "focus_identity_unresolved";
    if (focus && is_invalid_focus_role(focus->find("role"))) return "focus_role_unresolved";
    if (!check.own_lanes_complete) return "my_lane_assignments_incomplete";
    if (!check.enemy_lanes_complete) return "enemy_lane_assignments_incomplete";
    return {};
}

}

LaneAuthorityCheck resolve_lane_authority(const Json& client_context) {
    const Json& match_context = client_context["matchContext"];
    LaneAuthorityCheck check{
        .lane_authority = std::string(json_first_string(client_context, {"laneAuthority"})),
        .schema = std::string(json_first_string(match_context, {"schemaVersion", "schema_version"})),
        .match_source = std::string(json_first_string(match_context["match"], {"source"})),
        .missing_own_roles = missing_lane_roles(client_context["myLaneAssignments"]),
        .missing_enemy_roles = missing_lane_roles(client_context["enemyLaneAssignments"]),
    };
    // Both flags must be set before blocking_reason() reads them.
    check.own_lanes_complete = check.missing_own_roles.empty();
    check.enemy_lanes_complete = check.missing_enemy_roles.empty();
    check.reason = blocking_reason(match_context, check);
    return check;
}

bool champion_value_usable(const Json& champion) {
    if (champion.is_object()) {
        // The one member picked here decides for the whole record, by the same rule as a bare
        // value.
        const Json* named = first_member(champion, {"championKey", "championName", "championId"});
        return named && champion_value_usable(*named);
    }
    if (auto text = champion.as_text()) return is_truthy_text(*text);
    // An id of 0 names no champion.
    return champion.as_f64().value_or(0) != 0;
}

bool lane_assignments_complete(const Json& lanes) {
    return std::ranges::none_of(CANONICAL_ROLES, [&](auto role) { return role_missing_in_assignments(lanes, role); });
}

// In the order of CANONICAL_ROLES: with only TOP and MID filled it gives "JUNGLE,ADC,SUPPORT", and
// an empty text means complete.
std::string missing_lane_roles(const Json& lanes) {
    std::string missing;
    for (std::string_view role : CANONICAL_ROLES) {
        if (!role_missing_in_assignments(lanes, role)) continue;
        if (!missing.empty()) missing += ',';
        missing += role;
    }
    return missing;
}

}
