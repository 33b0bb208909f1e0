/*
 * Settles the user's role by asking one source after another and stopping at the first that gives
 * a known role. Texts read here pass through normalize_role, so a missing or unknown word counts
 * as no answer rather than as a wrong one.
 */
#include "coach/context/user_role.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/context/lane_authority.hpp"
#include "services/bridge/draft_choices.hpp"

namespace tarnivel::coach {

namespace {

// An unreadable userRole doesn't hide a good detectedUserRole or focus role behind it.
std::optional<std::string_view> role_of_payload(const Json& payload) {
    for (const Json* role :
         {&payload["userRole"], &payload["detectedUserRole"], &payload["matchContext"]["focus"]["role"]})
        if (auto known = normalize_role(role->as_text().value_or(""))) return known;
    return {};
}

}

bool is_official_in_game_payload(const Json& payload) {
    // Both marks must agree: the authority at the top and the source of the match.
    return json_first_string(payload, {"laneAuthority"}) == official_in_game &&
           json_first_string(payload["matchContext"]["match"], {"source"}) == official_in_game;
}

std::optional<std::string_view> resolve_user_role(const Json& payload, const bridge::BridgeState& bridge,
                                                  std::optional<std::string_view> likely) {
    const auto from_payload = role_of_payload(payload);
    if (from_payload && is_official_in_game_payload(payload)) return from_payload;

    const auto choices = bridge.area<bridge::DraftChoices>().lock();
    if (auto drafted = normalize_role(choices->draft_focus_role.value_or(""))) return drafted;
    if (from_payload || likely) return from_payload ? from_payload : likely;
    return normalize_role(choices->algo_result["_role"].as_text().value_or(""));
}

}
