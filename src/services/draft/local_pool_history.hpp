#pragma once
#include <optional>
#include <string>
#include "base/core/async.hpp"
#include "base/core/json.hpp"
#include "services/lcu/client_link.hpp"

// What the player has been playing, from his own League client: the backend weighs its advice by it, and the pool is
// made from it.
namespace tarnivel::draft {

// {source, mastery, recentChampions}; null when there is neither.
Json build_local_pool_history(const Json& mastery, const Json& matches);

// The champions of his last games in drafts, by role, newest first: {"MID": [103, 103, 7]}.
Json recent_champions_by_role(const Json& matches, std::string_view puuid);

// Of one account of one connected client
struct HistoryOwner {
    std::string account;  // names both, and the sign-in
    bridge::LcuConnection client;
    std::string puuid;
};

// Both of the above, the second as `_bp_pool_recent`; null when the client tells nothing.
Json fetch_local_pool_history(const Scope& scope, lcu::ClientLink& link, const HistoryOwner& owner);

// Keeps the history of the present account for five minutes. Asking never waits: it is fetched in the background.
class LocalPoolHistory {
public:
    explicit LocalPoolHistory(lcu::ClientLink& link) : link_(link) {}

    std::shared_ptr<const Json> current(const std::optional<HistoryOwner>& owner);  // none while it isn't there

private:
    struct Fetched {
        bool is_done = false;
        Json history;
    };
    void forget();
    void collect(TimePoint now);

    lcu::ClientLink& link_;
    std::string account_;
    std::shared_ptr<const Json> history_;
    TimePoint fetched_at_, retry_at_;
    Task task_;
    std::shared_ptr<Guarded<Fetched>> fetching_;
};

}
