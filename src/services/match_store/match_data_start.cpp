/*
 * Runs the legacy import, then the timeline backfill, over one connection and builds the storage
 * status last; the first step that fails ends the run.
 */
#include "services/match_store/match_data_start.hpp"
#include "services/match_store/legacy_import.hpp"
#include "services/match_store/match_data_hub.hpp"
#include "services/match_store/storage_status.hpp"

namespace tarnivel::match_store {

Result<Json> initialize_match_data_hub(const Scope& scope) {
    Database database = TRY(open_match_data_hub());
    TRY(import_legacy_json(database, scope));
    TRY(backfill_timelines(database, scope));
    return build_storage_status(database);
}

}
