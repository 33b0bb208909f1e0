#pragma once
#include <string_view>
#include "base/core/json.hpp"

// What pages are told about the figure's window.
namespace tarnivel::companion {

Json window_answer(bool success, std::string_view switched_on_by);  // for more members
Json companion_open_failure(std::string_view reason);               // it can't be opened now
Json companion_native_window_disabled_result();                     // nobody has switched the companion on

}
