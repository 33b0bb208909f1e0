#pragma once
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace tarnivel::coach {

using Phrases = std::span<const std::string_view>;
bool says(std::string_view text, Phrases phrases);
bool is_one(std::string_view text, Phrases phrases);

// A question as phrases are compared with it: a Chinese one without blanks and with 他 for 她, an English one with a
// blank on both sides of each word and R for every word for it, both in upper case
struct QuestionWords {
    explicit QuestionWords(std::string_view question);
    bool say(Phrases phrases) const { return says(all, phrases); }

    std::string all, core;  // the core is without what surrounds it: "那…呢？"
    bool is_chinese;
};

std::vector<std::string_view> lanes_named(const QuestionWords& said);  // "top", "mid", "bot"

inline constexpr std::string_view his_team[] = {"我们", "咱", " WE "};
inline constexpr std::string_view the_enemies[] = {"对面",   "对方",    "敌",      "他们",     " THEM ",
                                                   " THEY ", " THEIR ", " ENEMY ", " ENEMIES "};

}
