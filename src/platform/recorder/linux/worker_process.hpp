#pragma once
#include <string>

// What the recorder worker is as a process.
namespace tarnivel::recorder {

// The game comes first wherever both want the processor. A worker whose program has gone still finishes its file.
void become_worker_process();

std::string read_input();                  // the next bytes, as soon as there are some; none at the end
void write_output_line(std::string line);  // lost when nobody reads any more

}
