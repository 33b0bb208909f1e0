#pragma once
#include <span>
#include <vector>
#include "service/reader/language/words.hpp"

// From when on, until when, and when again: times that stand beside each other
namespace tarnivel::reader {

// "Between | 8 | and | 14 minutes", "八分钟 | 到 | 十四分钟": marks the two as "from_minute" and "to_minute".
void tell_range(std::vector<Word>& when);

// "4分50提醒我打龙 | 过 | 五分钟 | 再 | 提醒一次", "at 4:50 and then 5 min | later": so long after the first
void tell_time_again(std::vector<Word>& when);

// "Buy wards, | but not | before 5 minutes": from then on
bool is_never_before(std::span<const Word> when);
void tell_earliest(std::vector<Word>& when);

// "At 9:30 | tonight", "pick up the kids at half past five": the time of day, and none of the match
void mark_time_of_day(std::vector<Word>& words);

}
