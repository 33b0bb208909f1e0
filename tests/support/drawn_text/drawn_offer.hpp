#pragma once
#include <string>
#include <vector>
#include "platform/capture/frame.hpp"

namespace tarnivel::test {

// The game's window of that size, in a match, with these augments on offer; without any it shows only the match.
BgrFrame draw_offer(int width, int height, const std::vector<std::string>& names);

}
