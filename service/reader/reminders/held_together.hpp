#pragma once
#include <string>
#include <vector>

namespace tarnivel::reader {

// The phrases of a reminder that waits for all of them, so that there is a moment at which they hold. Some need another
// one beside them. `is_once`: it comes once in a match.
void hold_together(std::vector<std::string>& phrases, bool is_once);

}
