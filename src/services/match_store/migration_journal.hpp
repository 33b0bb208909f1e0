#pragma once
#include <cstdint>
#include <functional>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "base/store/sqlite.hpp"

// What is done once for each database, until it has succeeded.
namespace tarnivel::match_store {

struct MigrationReport {
    std::int64_t imported = 0;
    std::int64_t skipped = 0;
    Json::Items errors;  // files that exist and can't be read: "path" and "error"
    Json details = Json::object();

    void add_error(const std::filesystem::path& path, const Error& error);
};

// Nothing when it has completed before. First everything is read and made ready; then it is written in one short
// transaction, together with its completion: what a crash or another start interrupts never happens in part or twice.
struct Migration {
    std::string_view id;
    std::function<Result<>(MigrationReport&)> prepare;
    std::function<Result<>(MigrationReport&)> write;
};
Result<> run_migration(Database& database, const Migration& migration);

// As the storage status shows it; null when it was never begun.
Result<Json> migration_status_entry(Database& database, std::string_view id);

}
