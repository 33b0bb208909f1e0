#pragma once
#include <atomic>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include "base/core/observers.hpp"
#include "services/match_history/live_history.hpp"
#include "services/match_history/seen_matches.hpp"

namespace tarnivel::match_history {

// Renews stored match lists in the background: one task for each account, and a minute's rest after it has ended. Pages
// hear by events how it went.
class HistoryRefresh {
public:
    explicit HistoryRefresh(lcu::ClientLink& link) : link_(link) {}

    Observers<const SeenMatches&> matches_seen;
    void tell_of_matches(const BoundAccount& account, std::span<const Json> matches) const;

    // True when one is running afterwards.
    bool maybe_start_background_history_refresh(std::string_view puuid);

private:
    struct Refresh {
        bool is_running = false;
        TimePoint ended_at;
    };

    std::optional<LocalMatchHistory> try_until_done(const Scope& scope, const std::string& puuid);
    std::optional<LocalMatchHistory> refresh_once(const Scope& scope, const BoundAccount& account, bool only_timelines);
    void tell_pages(std::string_view puuid, std::optional<LocalMatchHistory> list, std::int64_t started_at);

    lcu::ClientLink& link_;
    Guarded<std::map<std::string, Refresh>> refreshes_;  // by puuid in lower case
    std::atomic<std::int64_t> waited_for_ = 0;  // the last match whose listing was awaited; some never are listed
};

}
