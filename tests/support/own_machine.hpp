#pragma once
#include <string_view>

namespace tarnivel::test {

// What follows in this process sees no other processes, no other network and no other temporary folder than its own, as
// if the machine were its alone: a test that looks for League clients or takes a fixed port would meet those of other
// tests. Called first of all in main, before any thread.
//
// A program that somebody watches stays on his desktop.
enum class Desktop { none, as_it_is };
void enter_own_machine(Desktop desktop = Desktop::none);

// What everybody on it reads in place of that file, such as /etc/hosts.
void show_on_own_machine(const char* path, std::string_view content);

}
