#pragma once

namespace tarnivel::app {

// The desktop application, from the single-instance guard to the end of its event loop. Returns the exit code.
int run(int count, char** arguments);

}
