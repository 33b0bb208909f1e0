#pragma once
#include <optional>
#include "service/reader/reminders/learned_reminder.hpp"

namespace tarnivel::reader {

// The moment of that kind, filled with what he says of when; nothing where his words don't make one
std::optional<Conditions> moment_of(std::string_view kind, std::string_view text, const std::vector<Word>& sentence);

// The same beside others that hold already; false where the words don't make one
bool add_condition(Conditions& conditions, std::string_view kind, Part when);

// Whose champion it is, he hasn't said.
void ask_whose(Json& phrases, Part when);

}
