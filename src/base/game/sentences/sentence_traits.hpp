#pragma once
#include <cstdint>
#include <span>
#include <vector>
#include "base/game/sentences/words.hpp"

namespace tarnivel::sentences {

// What can be learned from about a sentence: its words, what they mean and which stand side by side, each as a number.
// A champion counts by whose he is alone, so that what was learned of one holds for all. Where something is asked of
// one word, as whether this is the enemy that is meant, it differs from the others.
std::vector<std::uint32_t> traits_of(std::span<const Word> sentence, const Word* asked = nullptr);

}
