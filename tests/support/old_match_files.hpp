#pragma once
#include <filesystem>

namespace tarnivel::test {

// The data folder of a player who comes from an earlier release: the matches 1 to `count` of the player p-1 with their
// details and timelines, one review by an unknown method, and one recording of the player p-2.
void write_old_match_files(const std::filesystem::path& data_folder, int count);

}
