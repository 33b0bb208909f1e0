/*
 * Trims the raw snapshots in two passes within one transaction: first by age, then by total size,
 * with the total measured again after each batch. Both deletions leave out rows whose account and
 * game have a protected artifact reference, so the total can stay above the limit.
 */
#include "services/match_store/source_snapshots.hpp"
#include "platform/system/settled_time.hpp"
#include "services/match_store/match_data_hub.hpp"

namespace tarnivel::match_store {

namespace {
constexpr std::int64_t retention_ms = 180ll * 24 * 60 * 60 * 1000;
constexpr std::int64_t largest_total = 10ll << 30;
}

Result<Json> prune_source_snapshots() {
    Database database = TRY(open_match_data_hub());
    std::int64_t expired = 0, beyond_quota = 0, remaining = 0;
    TRY(database.transaction([&]() -> Result<> {
        expired = TRY(database.run(
            "DELETE FROM source_snapshots WHERE fetched_at < ?1 AND NOT EXISTS ( SELECT 1 FROM artifact_refs a WHERE "
            "a.account_key=source_snapshots.account_key AND a.game_id=source_snapshots.game_id AND a.protected=1 )",
            {static_cast<std::int64_t>(settled_time_ms()) - retention_ms}));
        remaining = TRY(raw_snapshot_bytes(database));
        // A batch takes up to 100 rows, so the total may end well below the limit: one byte too
        // many can cost 100 snapshots.
        while (remaining > largest_total) {
            const std::int64_t removed = TRY(database.run(
                "DELETE FROM source_snapshots WHERE id IN ( SELECT s.id FROM source_snapshots s WHERE NOT EXISTS ( "
                "SELECT 1 FROM artifact_refs a WHERE a.account_key=s.account_key AND a.game_id=s.game_id AND "
                "a.protected=1 ) ORDER BY s.last_accessed_at ASC LIMIT 100 )"));
            // Nothing unprotected is left to delete, so the total can't fall further; without this
            // the loop would never end.
            if (removed == 0) break;
            beyond_quota += removed;
            remaining = TRY(raw_snapshot_bytes(database));
        }
        return {};
    }));
    return Json::object({{"success", true},
                         {"expiredSnapshotsRemoved", expired},
                         {"quotaSnapshotsRemoved", beyond_quota},
                         {"remainingRawSnapshotBytes", remaining},
                         {"protectedOutcomesRemoved", 0}});
}

Result<std::int64_t> raw_snapshot_bytes(Database& database) {
    // SUM over an empty table gives NULL, which std::get would throw on; COALESCE turns it into 0.
    const SqlValue sum = TRY(database.value("SELECT COALESCE(SUM(payload_bytes), 0) FROM source_snapshots"));
    return std::get<std::int64_t>(sum);
}

}
