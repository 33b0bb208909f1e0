#include "services/recording/video/target_window.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::recording {

Result<TargetWindow> resolve_target_window(std::string_view) { return missing<"recording: the game's window">(); }

}
