#pragma once

namespace tarnivel {

// The message that asks a hidden window's own program to show it.
inline constexpr const char* restore_request = "_TARNIVEL_RESTORE_WINDOW";

}
