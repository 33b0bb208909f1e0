/*
 * Finds the player meant by default and the key for stored matches. The connected client's
 * summoner comes first, and the match database is asked only while no client is connected.
 */
#include "services/match_history/current_player.hpp"
#include "base/game/match_fields.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/match_store/connected_accounts.hpp"
#include "services/match_store/match_data_hub.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::match_history {

std::string resolve_current_puuid(const bridge::BridgeState& state) {
    {
        const auto inner = state.inner.lock();
        if (const auto puuid = json_trimmed_string(inner->current_summoner["puuid"]); !puuid.empty())
            return std::string(puuid);
        // A client that hasn't named its player yet isn't taken for the last one's.
        if (inner->lcu_connection) return {};
    }
    // The lock on the state ends with the block above, so it isn't held while the database is
    // read.
    const std::string scope = settings::current_user_scope_key();
    if (scope == settings::guest_scope) return {};
    const auto account = match_store::read_last_connected_account(scope);
    return account ? account->puuid : std::string();
}

std::string stored_account_key(std::string_view puuid) {
    puuid = trim(puuid);
    if (puuid.empty()) return std::string(match_store::legacy_unbound_account);
    // A value from which puuid_of_account can take a puuid is a key already and stays as it is.
    return settings::puuid_of_account(puuid).empty() ? settings::account_key_for_puuid(puuid) : std::string(puuid);
}

}
