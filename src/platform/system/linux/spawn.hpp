#pragma once
#include "platform/system/child_process.hpp"

namespace tarnivel {

struct Streams {
    int input = -1, output = -1, errors = -1;  // descriptors for the child; -1: nowhere
};

enum class Session { shared, own };  // of its own, it doesn't hear the terminal's signals

// A bare name, which is searched for, or a path that means the same in every folder
std::filesystem::path program_to_start(const Program& program);

// An environment variable for this process and for the web view's, which aren't started by spawn(): others get
// what it was before. Only while the program begins, before others read variables.
void set_own_variable(const std::string& name, const std::string& value);

// The caller sees to it that the child is reaped, by one of the two below.
Result<ProcessHandle> spawn(const Program& program, const Streams& streams, Session session);

int reap(const ProcessHandle& child);  // waits; the code it ended with, or 128 and the signal's number
void reap_when_ended(const ProcessHandle& child);

}
