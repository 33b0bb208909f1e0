#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// What this program asks of the desktop can be written down instead of done, so that a run can be watched from outside:
// with TARNIVEL_SYSTEM_JOURNAL=FILE every message box, every opened address or folder and every start of an installer
// or with other rights becomes a line {"kind": ..., ...} of that file. Registry writes are done and written down.
namespace tarnivel::journal {

bool active();
void write(std::string_view kind, Json details);  // nothing when it isn't active

// What a box answers that isn't shown: TARNIVEL_SYSTEM_JOURNAL_ANSWER, the answer's name.
std::optional<std::string> chosen_answer();

}
