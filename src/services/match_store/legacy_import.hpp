#pragma once
#include "base/core/async.hpp"
#include "base/store/sqlite.hpp"

namespace tarnivel::match_store {

inline constexpr std::string_view legacy_import_id = "legacy_json_to_match_data_hub_v1";
inline constexpr std::string_view timeline_backfill_id = "legacy_timeline_filename_game_id_backfill_v1";

// Takes over what earlier releases kept in files: match list, matches, timelines, reviews, pop-ups and recordings.
// Once; what the database has learnt by itself before that stays.
Result<> import_legacy_json(Database& database, const Scope& scope);

// Cached timelines whose match is known only by the file's name, for the account that has played it.
Result<> backfill_timelines(Database& database, const Scope& scope);

// Both have been done, so the older files aren't needed any more. False as well while nobody can tell.
bool legacy_files_taken_over();

}
