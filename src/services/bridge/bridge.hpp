#pragma once
#include <functional>
#include <string_view>
#include "base/core/json.hpp"
#include "platform/web_view/application.hpp"

// Native events for the pages. The channel is the short name ("live-guidance-update"); pages hear it as
// "tarn:live-guidance-update", always as a list of one argument. Nothing here fails towards its caller or waits.
namespace tarnivel::bridge {

void emit_to_window(Application& application, std::string_view label, std::string_view channel, Json argument);

// Dropped in silence while the main overlay doesn't exist: it fetches the current state when it becomes ready.
void emit_to_overlay_main(Application& application, std::string_view channel, Json argument);

// Returns false after a logged failure.
bool emit_to_all(Application& application, std::string_view channel, Json argument);

// For what not every page may know: the windows that may invoke the command hear the one argument, all others, and the
// tap, hear the other.
void emit_by_access(Application& application, std::string_view command, std::string_view channel, const Json& known,
                    const Json& others);

// Hears every event for all windows before they do: the channel and its argument. One managed object.
struct AllWindowEventTap {
    std::function<void(std::string_view channel, const Json& argument)> forward;
};

}
