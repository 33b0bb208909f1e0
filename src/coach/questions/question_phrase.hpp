#pragma once
#include <cstdint>
#include <string_view>

namespace tarnivel::coach {

// Two questions that players ask all the time are known by their very words, in Chinese and in English.
enum class QuestionPhrase : std::uint8_t { other, who_killed_me, augment_choice };
QuestionPhrase classify_question_phrase(std::string_view question);

}
