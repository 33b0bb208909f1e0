#pragma once
#include <filesystem>
#include <vector>
#include "commands/dispatch/command_handler.hpp"

namespace tarnivel::commands {

// Deletes what the program can fetch or compute again, in its own data folder and in those of earlier releases. Files
// with matches go only once the match database has taken them over.
struct LocalCaches {
    std::filesystem::path current;                // this program's data folder
    std::vector<std::filesystem::path> existing;  // with those of earlier releases
    bool matches_taken_over = false;
};
Json clear_local_caches(const LocalCaches& caches);

void add_local_cache_commands(CommandRegistry& registry);

}
