#pragma once
#include "base/core/json.hpp"

namespace tarnivel {

// What an item set offers, to compare two: of each block its name and its items with their counts.
Json item_set_block_fingerprint(const Json& item_set);

}
