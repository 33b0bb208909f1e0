#pragma once
#include "services/companion/runtime_store.hpp"
#include "services/companion/screen_camera.hpp"

// What the companion looks at, as the rest of its record decides it. All under the record's lock.
namespace tarnivel::companion {

// Everything that looks stops while the companion may not look, and goes on afterwards.
VisualRails looking(const RuntimeRecord& record);
void stop_looking(RuntimeRecord& record, VisualRails was_looking, std::uint64_t now_ms);
void look_on(RuntimeRecord& record, std::uint64_t now_ms);

// After a look at the desktop
void follow_foreground(RuntimeRecord& record, Change change);

// What the main screen's next picture must show. Fails with why there is nothing.
Result<ScreenTarget> main_screen_target(const RuntimeRecord& record);

std::string window_handle_in(std::string_view source_id);  // empty when it names none

}
