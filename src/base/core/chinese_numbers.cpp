/*
 * Writes a count up to 19 in Chinese words and from 20 on in digits: 12 takes units[2] and gives
 * "十二".
 */
#include "base/core/chinese_numbers.hpp"
#include <fmt/format.h>

namespace tarnivel {

std::string chinese_count_word(std::uint64_t count) {
    constexpr const char* words[] = {"零", "一", "两", "三", "四", "五", "六", "七", "八", "九", "十"};
    constexpr const char* units[] = {"", "一", "二", "三", "四", "五", "六", "七", "八", "九"};
    if (count <= 10) return words[count];
    return count < 20 ? fmt::format("十{}", units[count - 10]) : std::to_string(count);
}

}
