#pragma once
#include <cstdint>
#include <string>

namespace tarnivel {

// How many things there are, in Chinese words up to nineteen: "两", "十二"
std::string chinese_count_word(std::uint64_t count);

}
