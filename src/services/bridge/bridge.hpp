#pragma once
#include <functional>
#include <string_view>
#include "base/core/json.hpp"
#include "platform/web_view/application.hpp"

// Native events for the pages. The channel is the short name ("live-guidance-update"); pages hear it as
// "tarn:live-guidance-update", always with a list of arguments. Nothing here fails towards its caller or waits.
namespace tarnivel::bridge {

void emit_to_window(Application& application, std::string_view label, std::string_view channel, Json::Items arguments);

// Dropped in silence while the main overlay doesn't exist: it fetches the current state when it becomes ready.
void emit_to_overlay_main(Application& application, std::string_view channel, Json::Items arguments);

// Returns false after a logged failure.
bool emit_to_all(Application& application, std::string_view channel, Json::Items arguments);

// Hears every event for all windows before they do: the channel and its first argument, or none. One managed object.
struct AllWindowEventTap {
    std::function<void(std::string_view channel, const Json* first_argument)> forward;
};

}
