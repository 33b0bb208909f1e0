#pragma once
#include <filesystem>
#include "base/store/sqlite.hpp"

// The match database holds what the player chose, kept and trained, and matches that the League client has long
// forgotten. Beside it lies a copy for when it is damaged.
namespace tarnivel::match_store {

// Before anybody opens the database: puts a damaged one aside and the copy in its place.
Result<> restore_match_data();

// Once it is open: brings the copy up to date.
Result<> copy_match_data();

}
