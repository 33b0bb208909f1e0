#pragma once
#include <filesystem>

namespace tarnivel::reader {

// The checkout that this was built from: there lie the known sentences, and what was learned from them.
std::filesystem::path checkout();

}
