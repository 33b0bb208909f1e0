#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// A player who only wants to know that something has happened hears it by its name: minutes later "he's reached the
// level" would tell him nothing.
namespace tarnivel::coach {

// What is said of these conditions, so many seconds after them; nothing for what can't be said in a few words.
std::optional<std::string> usual_words(const Json& conditions, std::uint64_t delay, std::string_view locale);

// Of somebody whom the phrase names, where he only gets to know that it may have happened: "Kayle may be level 16."
std::optional<std::string> words_of_likely_event(std::string_view phrase, std::string_view locale);

}
