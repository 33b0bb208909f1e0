#pragma once
#include <span>
#include "service/reader/language/slots.hpp"
#include "service/reader/reminders/filling.hpp"
#include "service/reader/reminders/moments.hpp"

namespace tarnivel::reader {

bool tells_when(const Word& word);  // "low", "dragon": it may be part of a moment

// "At 10 minutes | under 70 cs": what else he said of when it shall come. The phrase holds what was filled in and what
// it "says".
LeftOut left_out(std::string_view kind, std::string_view phrase, Part when, std::span<const Slot> says,
                 const Filling& filling);

}
