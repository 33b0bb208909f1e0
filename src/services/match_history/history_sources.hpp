#pragma once
#include <string>
#include <string_view>
#include <vector>
#include "base/core/async.hpp"
#include "services/match_history/bound_account.hpp"
#include "services/match_history/history_rows.hpp"

namespace tarnivel::lcu {
struct ClientLink;
struct SgpHistoryPage;
}

// Who tells a player's match history: the match history service (SGP), which knows everything about all players, and
// the client, whose rows name him alone. Failures are logged; then there are fewer rows or none.
namespace tarnivel::match_history {

// Queue by queue and, since some queues have no tag, without one. Where a queue fails, the untagged history stands in
// for all: a list with holes is worse than the client's.
WalkedHistory fetch_sgp_history(lcu::ClientLink& link, const Scope& scope, const BoundAccount& account,
                                const QueueIds& extra_queues, std::size_t target);

// The first rows are completed with the match's details.
struct ClientHistorySize {
    std::size_t target = 100;
    std::size_t completed = 12;
};
WalkedHistory fetch_client_history(lcu::ClientLink& link, const Scope& scope, const BoundAccount& account,
                                   const QueueIds& extra_queues, ClientHistorySize size);

std::vector<std::string> sgp_history_tags(const QueueIds& extra_queues);

// With a new token, if the service refuses the one that is known.
Result<Json> fetch_sgp_history_page(lcu::ClientLink& link, const Scope& scope, const BoundAccount& account,
                                    const lcu::SgpHistoryPage& page);

}
