#pragma once

namespace tarnivel::recorder {

// Makes one recording, or one trial of the encoder: takes commands from the standard input and answers on the standard
// output. Returns the exit code.
int run_recorder_worker();

}
