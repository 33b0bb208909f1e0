#pragma once
#include <vector>
#include "service/reader/language/words.hpp"

namespace tarnivel::reader {

// Marks what sets one apart from the others, before people are joined: "the 4th", "only their support is alive",
// "my duo", "抢二".
void mark_distinctions(std::vector<Word>& words);

// "Our jungler is alive and | theirs | is dead": the one of the same role. People are joined by then.
void name_theirs(std::vector<Word>& words);

// "Smite at | 1200", "300 | stacks", "小龙剩 | 一千 | 血": neither gold nor his own health
void tell_unseen_amounts(std::vector<Word>& words);

// "10 kills and | less than | 3 deaths", "15分钟还是 | 零助攻": that goes on beside something else.
void mark_few(std::vector<Word>& words);

// "还没 | 到 | 十分钟", "not even | 10 minutes": until then, beside something else
void mark_not_yet(std::vector<Word>& words);

// "They hit 6 | before | us", "对面比 | 我们 | 先到六": of whoever is only compared with nothing is said.
void heed_level_race(std::vector<Word>& when);

// "They have | two towers | left", "我们只剩 | 门牙塔": how many buildings still stand; nothing where he tells no such
// thing
std::optional<double> buildings_left(std::span<const Word> when);

}
