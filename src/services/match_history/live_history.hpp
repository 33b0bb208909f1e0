#pragma once
#include <optional>
#include "base/core/async.hpp"
#include "services/match_history/bound_account.hpp"
#include "services/match_history/local_history.hpp"

namespace tarnivel::lcu {
struct ClientLink;
}

// The player's match list as the services and the client tell it now.
namespace tarnivel::match_history {

struct LiveHistorySettings {
    std::size_t completed;  // for so many of the newest matches the details are fetched and kept
    std::size_t max_candidates;
    bool is_whole;  // also asks the match history service; the list then counts as synced, unless an answer failed
};
inline constexpr LiveHistorySettings thorough_read{.completed = 24, .max_candidates = 300, .is_whole = true};
inline constexpr LiveHistorySettings light_read{.completed = 12, .max_candidates = 100, .is_whole = false};

// Stores the list and returns it. Nothing, with the stored list as it was, when nobody tells a match or when the
// account changes meanwhile.
std::optional<LocalMatchHistory> collect_live_history(lcu::ClientLink& link, const Scope& scope,
                                                      const BoundAccount& account, const LiveHistorySettings& settings);

// Those of the newest matches that lack what their timelines tell get it, in the list and where it is stored. Ends
// early when a match begins. False when the account changed.
bool complete_timelines(lcu::ClientLink& link, const Scope& scope, const BoundAccount& account,
                        LocalMatchHistory& history);

}
