#pragma once
#include "service/reader/language/words.hpp"

// What a player tells himself and wants to hear again and again: "use quick cast", "remind me that plates give gold"
namespace tarnivel::reader {

// Whether he tells himself what to do, without asking for anything
bool is_order_to_himself(std::span<const Word> sentence);

}
