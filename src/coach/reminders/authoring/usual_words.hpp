#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// What is said at a moment for which a player has named no words: what has happened, so that it tells him something
// minutes later, too. resources/texts/reminders.json has the texts under "usual".
namespace tarnivel::coach {

struct UsualMoment {
    const Json& conditions;
    bool is_either = false;   // one of them is enough
    std::uint64_t delay = 0;  // seconds after them
};
// Nothing for what can't be said in a few words
std::optional<std::string> usual_words(const UsualMoment& moment, std::string_view locale);

// Of somebody whom the phrase names, where he only gets to know that it may have happened: "Kayle may be level 16."
std::optional<std::string> words_of_likely_event(std::string_view phrase, std::string_view locale);

}
