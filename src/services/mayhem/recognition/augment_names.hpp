#pragma once
#include "services/mayhem/catalogue/augment_catalog.hpp"

namespace tarnivel::mayhem {

// The augment that a text on a card names, though some letters may be wrong or missing. None where two could be meant.
const AugmentEntry* match_augment_text(std::string_view text, const AugmentEntries& entries);

}
