#pragma once
#include "service/reader/reminders/wishes.hpp"

namespace tarnivel::reader {

// What read_reminder says of this wish
Json answer_with(const Wish& wish, std::string_view said);

// Why there is no reminder, by a key of the table's "refusals", and what he can say instead
Json refusal(std::string_view why, std::string_view said);

std::string told_together(std::string_view one, std::string_view other);  // two of those texts
std::string capitalized(std::string_view text);

}
