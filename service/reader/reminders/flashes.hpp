#pragma once
#include <span>
#include <string_view>
#include <vector>
#include "service/reader/language/words.hpp"

// An enemy's Flash: spent, and back after five minutes. The same words tell of both.
namespace tarnivel::reader {

bool is_flash(const Word& word);

// "He has | it | again", "转好", "等他 | 有 | 闪了"
bool says_it_is_back(std::span<const Word> part);

// "Their mid flashed, tell me when | he has it again": then he has it, and isn't without
bool has_flash_again(std::span<const Word> when);

// "He burned Flash | at | 6:20", "6分20 | 交 | 的闪": marks when he has it again.
void tell_flash_time(std::vector<Word>& when);

// "Their mid just | flashed", tell me in five minutes: he wants to know when it's back. "Tell me to | flash" then is
// something to do.
bool is_spent_flash(std::string_view text, std::span<const Word> sentence);

}
