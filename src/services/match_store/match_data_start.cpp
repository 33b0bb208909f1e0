#include "services/match_store/match_data_start.hpp"
#include <system_error>
#include "base/core/atomic_file.hpp"
#include "base/core/log.hpp"
#include "services/match_store/legacy_import.hpp"
#include "services/match_store/match_data_hub.hpp"
#include "services/match_store/storage_status.hpp"

namespace tarnivel::match_store {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::match_data_repository"};

// The side files first: beside a new database SQLite would delete them.
Result<> put_aside(const fs::path& path) {
    const std::string suffix = fmt::format(".damaged-{}", system_clock().unix_ms());
    for (const char* side : {"-wal", "-shm", "-journal", ""}) {
        const fs::path file = path.string() + side;
        std::error_code error;
        if (!fs::exists(file, error)) continue;
        fs::rename(file, path.string() + suffix + side, error);
        if (error) return fail(error.message());
    }
    log::error(target, "the match database was damaged; it was put aside and a new one begun",
               {{"kept", path.string() + suffix}});
    return {};
}

}

Result<Database> begin_match_data() {
    const fs::path path = TRY(match_data_hub_path());
    if (Database::is_damaged(path)) TRY(in("putting a damaged match database aside", put_aside(path)));
    return open_match_data_hub();
}

Result<Json> initialize_match_data_hub(const Scope& scope) {
    Database database = TRY(open_match_data_hub());
    TRY(import_legacy_json(database, scope));
    TRY(backfill_timelines(database, scope));
    return build_storage_status(database);
}

}
