#pragma once
#include "platform/capture/frame.hpp"
#include "support/played_match/told_match.hpp"

namespace tarnivel::test {

// What the player would see of his match at that second: the land around his champion, who is near, his own state, and
// the minimap with all that his team sees. Drawn by ourselves, so that a match can be watched without the game.
BgrFrame draw_game(const Seat& seat, double time, int width, int height);

}
