/*
 * Tells whether the client still shows the player for whom something was begun. A loading or
 * running match counts as changed, even for the same player. For work that holds a connection,
 * account_still_bound also demands that this very connection is the current one.
 */
#include "services/match_history/bound_account.hpp"
#include "base/game/match_fields.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_data.hpp"

namespace tarnivel::match_history {

AccountBinding account_binding_state(const bridge::BridgeState& state, std::string_view puuid) {
    const Json summoner = lcu::current_summoner(state);
    const std::string_view current = json_trimmed_string(summoner["puuid"]);
    if (is_loading_or_playing(bridge::current_gameflow_phase(state))) return AccountBinding::changed;
    if (!current.empty() && current != puuid) return AccountBinding::changed;
    // A summoner may still be on record after the connection has gone, so both are needed before
    // the account counts as bound.
    if (current.empty() || !bridge::current_lcu_connection(state)) return AccountBinding::not_ready;
    return AccountBinding::bound;
}

bool account_still_bound(const bridge::BridgeState& state, const BoundAccount& account) {
    return account_binding_state(state, account.puuid) == AccountBinding::bound &&
           bridge::current_lcu_connection(state) == account.connection;
}

}
