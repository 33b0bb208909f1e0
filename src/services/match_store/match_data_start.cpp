#include "services/match_store/match_data_start.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/log.hpp"
#include "services/match_store/legacy_import.hpp"
#include "services/match_store/match_data_hub.hpp"
#include "services/match_store/storage_status.hpp"

namespace tarnivel::match_store {

namespace {
constexpr log::Target target{"tarnivel_app_lib::commands::match_data_repository"};
}

Result<Database> begin_match_data() {
    const fs::path path = TRY(match_data_hub_path());
    const fs::path kept = TRY(in("putting a damaged match database aside", Database::put_damaged_aside(path)));
    if (!kept.empty())
        log::error(target, "the match database was damaged; it was put aside and a new one begun",
                   {{"kept", kept.string()}});
    return open_match_data_hub();
}

Result<Json> initialize_match_data_hub(const Scope& scope) {
    Database database = TRY(open_match_data_hub());
    TRY(import_legacy_json(database, scope));
    TRY(backfill_timelines(database, scope));
    return build_storage_status(database);
}

}
