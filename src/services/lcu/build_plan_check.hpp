#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/game/game_phase.hpp"
#include "services/lcu/client_http.hpp"

// Rune pages, item sets and summoner spells are written into the client for the champion that they were made for. A
// configuration may ask that the player really has it in the running champion select.
namespace tarnivel::lcu {

// The champion that the configuration is for, or "bp_config_identity_missing".
Result<std::int64_t> build_plan_config_champion_id(const Json& config);
bool build_plan_requires_selected_champion(const Json& config);

// "bp_champ_select_unavailable", "bp_champion_not_selected" or "bp_champion_mismatch" when it isn't so.
Result<> check_build_plan_champion_selection(std::int64_t champion_id, GamePhase gameflow_phase, const Json& session);

// The same, asking the client. Fine at once when the configuration doesn't ask for it.
Result<> fetch_bp_champ_select_session(const Scope& scope, HttpClient& http, const LcuConnection& connection,
                                       const Json& config);

// The signed-in account's puuid; nothing when the client doesn't tell.
std::optional<std::string> fetch_current_summoner(const Scope& scope, HttpClient& http,
                                                  const LcuConnection& connection);

}
