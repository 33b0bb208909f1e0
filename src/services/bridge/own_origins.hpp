#pragma once
#include <string_view>

namespace tarnivel::bridge {

// Whether a request comes from one of the program's own pages, by its "Origin" header.
bool is_own_origin(std::string_view origin);

}
