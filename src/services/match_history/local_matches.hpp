#pragma once
#include "services/lcu/inspector/shared_work.hpp"
#include "services/match_history/history_read_gate.hpp"
#include "services/match_history/history_refresh.hpp"
#include "services/match_history/local_history.hpp"

namespace tarnivel::match_history {

// The match list as pages ask for it: at once from what is stored, and renewed behind their backs. One managed object.
class LocalMatches {
public:
    explicit LocalMatches(lcu::ClientLink& link) : link_(link), refresh_(link) {}

    // "local_matches_cache_busy" and "local_matches_account_changed" mean: ask again.
    Result<Json> page(const Scope& scope, HistoryPage page);

    Observers<const SeenMatches&>& matches_seen() { return refresh_.matches_seen; }

private:
    struct OfflineKey {
        std::string user_scope;
        HistoryPage page;
        auto operator<=>(const OfflineKey&) const = default;
    };
    struct ConnectedKey {
        std::string puuid;
        HistoryPage page;
        std::uint64_t revision = 0;  // a read that began before a change doesn't serve who asks after it
        bool outside_game = true;
        auto operator<=>(const ConnectedKey&) const = default;
    };
    using StoredPage = std::optional<CachedMatches>;

    Result<Json> offline_page(const Scope& scope, HistoryPage page);
    Result<Json> connected_page(const Scope& scope, const bridge::LcuConnection& connection, HistoryPage page);
    Result<Json> first_page(const Scope& scope, const BoundAccount& account, HistoryPage page);
    Result<StoredPage> connected_history_read(const Scope& scope, const BoundAccount& account, HistoryPage page);

    lcu::ClientLink& link_;
    HistoryRefresh refresh_;
    lcu::SharedLoads<std::shared_ptr<const LocalMatchHistory>> first_looks_;  // by puuid
    HistoryReadGate<OfflineKey, Json> offline_reads_;
    HistoryReadGate<ConnectedKey, StoredPage> connected_reads_;
};

}
