#pragma once

namespace tarnivel::test {

// What follows in this process sees no other processes, no other network and no other temporary folder than its own, as
// if the machine were its alone: a test that looks for League clients or takes a fixed port would meet those of other
// tests. Called first of all in main, before any thread.
void enter_own_machine();

}
