#pragma once
#include <string>

namespace tarnivel::test {

// A certificate for localhost, 127.0.0.1 and the program's backends that is its own authority, and its key; both PEM.
struct Certificate {
    std::string certificate;
    std::string key;
};
const Certificate& local_certificate();

}
