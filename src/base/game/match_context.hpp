#pragma once
#include <string_view>
#include "base/core/json.hpp"

// The match context: who is in a match and in which role, who the coached player is and stands against, and how far
// that can be trusted. A JSON document ("match_context_v1") that many areas read by its keys.
namespace tarnivel {

Json build_draft_match_context(const Json& champ_select_session);

// The coached player is bound by the current account's puuid; their team becomes the allies.
Json build_live_match_context(const Json& gameflow_session, std::string_view current_puuid);

// Of a finished match, from its details. The account's puuid may have the prefix "riot:"; without one nobody is the
// coached player. The source says who asks, and "official_in_game" that the details come from a running game.
Json build_match_context_from_detail(const Json& detail, std::string_view expected_puuid, std::string_view source);

// The part that match lists keep: without the teams.
Json match_context_to_json(const Json& context);

// Whether a participant's role, or the focus's, is sure enough for advice about one lane.
bool role_usable(const Json& participant);

}
