#pragma once
#include <functional>
#include <string_view>

// What the recorder worker is as a process.
namespace tarnivel::recorder {

// The game comes first wherever both want the processor. A worker whose program has gone still finishes its file.
void become_worker_process();

void read_input_lines(const std::function<bool(std::string_view)>& take);  // until the input ends or nothing is taken
void write_output_line(std::string line);                                  // lost when nobody reads any more

}
