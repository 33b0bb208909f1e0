#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "services/lcu/client_link.hpp"
#include "services/lcu/sgp_error.hpp"

// Requests to the match history services (SGP) of the League servers.
namespace tarnivel::lcu {

// Whom to ask, and the player's permission for it: a secret.
struct SgpAccess {
    std::string server_key;
    std::string entitlements_token;
};
std::optional<SgpAccess> current_sgp_access(const bridge::BridgeState& state);

SgpResult<> fetch_sgp_summoner(ClientLink& link, const Scope& scope, const SgpAccess& access, std::string_view puuid);
SgpResult<> fetch_sgp_ranked_stats(ClientLink& link, const Scope& scope, const SgpAccess& access,
                                   std::string_view puuid);

struct SgpHistoryPage {
    std::uint32_t start = 0;
    std::uint32_t count = 20;
    std::optional<std::string> tag;  // "q_420": one queue alone
};
SgpResult<> fetch_sgp_match_history(ClientLink& link, const Scope& scope, const SgpAccess& access,
                                    std::string_view puuid, const SgpHistoryPage& page);
// Of one game: the timeline ("DETAILS") and the statistics ("SUMMARY").
SgpResult<> fetch_sgp_match_detail(ClientLink& link, const Scope& scope, const SgpAccess& access, std::int64_t game_id);
SgpResult<> fetch_sgp_match_summary(ClientLink& link, const Scope& scope, const SgpAccess& access,
                                    std::int64_t game_id);

// For requests that read their answer themselves: with the player's permission, and within the usual limits.
HttpRequest sgp_request(const SgpAccess& access, std::string url);
SgpResult<std::string> sgp_match_history_url(const ClientLink& link, const SgpAccess& access, std::string_view puuid,
                                             const SgpHistoryPage& page);

}
