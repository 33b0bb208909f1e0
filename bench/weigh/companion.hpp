#pragma once

namespace tarnivel::bench {

// What the resting figure and the worker that looks for games take of the processor, beside many other processes; and
// how soon the player can write to it.
void weigh_companion();

}
