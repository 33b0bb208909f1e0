#pragma once
#include <string>

namespace tarnivel::bridge {

// Run before the scripts of the main, overlay and companion pages: what they need to know of this run from the start.
// One managed object.
struct InitScript {
    std::string text;
    std::string signed_in_text;  // only for windows that may read the sign-in session
};

}
