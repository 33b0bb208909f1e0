#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// A lesson is a "teaching queue": paragraphs for the loading screen and for the levels of the opening. Which of them is
// told depends on how the player and his opponent stand: on the teaching signal (coach/facts/teaching_signal.hpp), or
// {loading: true} before the game begins.
namespace tarnivel::coach {

inline constexpr std::string_view lineup_paragraph_id = "lineup-voice";

// Older lessons have texts to be read alone, and these are spoken. What is said of the line-ups doesn't count.
bool queue_lacks_voice_text(const Json& paragraphs);

bool paragraph_eligible(const Json& paragraph, const Json& paragraphs, const Json& signal);

// Of a lesson, what questions about the opening need: whom it is for, and which paragraphs are about this level.
Json opening_card_of(const Json& queue, const Json& signal);

// What the lesson says about this level, or else about the last one before it; cut to 300 characters.
std::optional<std::string> best_level_text(const Json& queue, const Json& signal);

}
