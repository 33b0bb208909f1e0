#pragma once
#include <string_view>

namespace tarnivel::recorder {

// As its only argument, it makes the program its own recorder: a process that takes commands from its standard input
// and answers on its standard output.
inline constexpr std::string_view worker_switch = "--tarnivel-recorder-worker";

// Makes one recording, or one trial of the encoder. Returns the exit code.
int run_recorder_worker();

}
