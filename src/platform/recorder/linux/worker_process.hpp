#pragma once
#include <string>

// What the recorder worker is as a process.
namespace tarnivel::recorder {

void become_worker_process();  // one whose program has gone still finishes its file

// Wherever both want the processor. Not before the recording runs: a game that keeps all of the machine busy, as while
// it loads a match, would let the start take longer than anyone waits.
void let_the_game_come_first();

std::string read_input();                  // the next bytes, as soon as there are some; none at the end
void write_output_line(std::string line);  // lost when nobody reads any more

}
