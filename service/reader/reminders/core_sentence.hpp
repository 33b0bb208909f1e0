#pragma once
#include "service/reader/language/words.hpp"

namespace tarnivel::reader {

// "I always die early. Their jungler comes. So | at level 3 tell me to play safe": what he asks for, without why; empty
// where all that he says may belong to it
std::string_view core_of(std::span<const Word> sentence);

}
