#pragma once
#include <optional>
#include "coach/questions/question_words.hpp"

namespace tarnivel::coach {

// How many stand against how many, as the player says it himself: "1v2", "3打5", "two against five". "They're both
// low" leaves his own side open, which is 0 then.
struct SidesSaid {
    int own = 0, enemy = 0;
};
std::optional<SidesSaid> sides_said(const QuestionWords& said);

// The level at which an ultimate is learned or grows, "is Kayle 6 yet?"
std::optional<int> ultimate_level_said(const QuestionWords& said);

// How many of a thing that he names: "two control wards", "三个真眼", "真眼买两个". Other things may be counted beside
// it.
std::optional<int> count_said(std::string_view question, std::string_view thing);

// Any level: "farm until 13", "到十一级"
std::optional<int> level_said(const QuestionWords& said);

// His own health: "300 hp", "就剩三百血"
std::optional<int> health_said(const QuestionWords& said);
std::optional<int> health_percent_said(const QuestionWords& said);

// "Is 60 cs bad?"
std::optional<int> creeps_said(const QuestionWords& said);

}
