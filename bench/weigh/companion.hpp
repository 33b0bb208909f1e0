#pragma once

namespace tarnivel::bench {

// What the resting figure and the worker that looks for games take of the processor, beside many other processes.
void weigh_companion();

}
