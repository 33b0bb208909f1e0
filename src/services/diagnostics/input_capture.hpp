#pragma once
#include <string_view>
#include "base/core/json.hpp"

// What may be kept of how the program follows keys and mouse, and of how its sidecar sees the game: named members,
// words from fixed lists and numbers within bounds. What was reduced once stays as it is.
namespace tarnivel::diagnostics {

inline constexpr std::string_view input_capture_sections[] = {"rawMouseInput", "mouseKeySampler", "passiveMouseHook",
                                                              "keyboardHook", "hpCapture"};

Json compact_input_capture_section(std::string_view section, const Json& value);

}
