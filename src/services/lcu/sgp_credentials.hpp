#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "services/lcu/client_link.hpp"
#include "services/lcu/sgp.hpp"

// The match history services want credentials that the running League client has. They are kept in memory alone.
namespace tarnivel::lcu {

Result<std::string> fetch_entitlements_token(ClientLink& link, const Scope& scope, const LcuConnection& connection);
Result<std::string> fetch_league_session_token(ClientLink& link, const Scope& scope, const LcuConnection& connection);

// Once for each client that is found
void bootstrap_sgp_credentials(ClientLink& link, const Scope& scope, const LcuConnection& connection);

// For callers that need the credentials: tries again when there are none, at most once in 30 seconds. True when there
// are some afterwards.
bool recover_sgp_tokens(ClientLink& link, const Scope& scope);

// After a service refused a token: the one that another request has fetched meanwhile, else a new one from the client.
// Requests that were refused at the same time wait for each other's turn, which ends with this value: keep it until the
// request was repeated.
struct RenewedSgpAccess {
    SgpAccess access;
    Semaphore::Permit turn;
};
Result<RenewedSgpAccess> renew_sgp_access(ClientLink& link, const Scope& scope, const LcuConnection& connection,
                                          const SgpAccess& refused);

// The server's name in the map of match history servers: "EUW", "TENCENT_HN1".
std::optional<std::string> sgp_server_key(const SgpServers& servers, std::string_view region,
                                          std::string_view platform_id);

}
