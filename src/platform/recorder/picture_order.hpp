#pragma once
#include <filesystem>
#include "base/core/result.hpp"

namespace tarnivel::recorder {

// Some encoders announce frames in the order in which they are shown and then write them in another, so that players
// show rubbish. Corrects the announcement in the file's header, where that helps. Tells whether it did.
Result<bool> fix_picture_order(const std::filesystem::path& file);

}
