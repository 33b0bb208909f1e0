#pragma once
#include <string>
#include <string_view>

namespace tarnivel::test {

// The patch that turns one installer into another: a compressed frame that refers back to the first.
std::string installer_patch(std::string_view base, std::string_view target);

}
