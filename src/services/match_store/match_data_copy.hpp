#pragma once
#include <filesystem>
#include "base/store/sqlite.hpp"

// The match database holds what the player chose, kept and trained, and matches that the League client has long
// forgotten. Beside it lies a copy for when it is damaged, and what a run has stored that might not use it.
namespace tarnivel::match_store {

// Before anybody opens the database: puts a damaged one aside and the copy in its place.
Result<> restore_match_data();

// Once it is open: takes over what runs have stored that couldn't use it, and brings the copy up to date.
Result<> take_over_match_data(Database& database);
Result<> copy_match_data();

}
