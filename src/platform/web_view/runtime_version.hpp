#pragma once
#include <string>
#include <string_view>

namespace tarnivel {

// The library that shows the pages, as it is installed here
inline constexpr std::string_view web_view_library = "WebKitGTK";
std::string web_view_version();  // "2.48.5"

}
