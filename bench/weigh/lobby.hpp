#pragma once

namespace tarnivel::bench {

// What the program takes of the processor while nothing happens, and which of its threads look for something to do.
void weigh_lobby();

}
