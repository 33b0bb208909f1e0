#pragma once
#include <functional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "platform/web_view/application.hpp"

// Native events for the pages. The channel is the short name ("live-guidance-update"); pages hear it as
// "tarn:live-guidance-update". What is sent is the value alone: how pages receive it, resources/web_view/events.json
// knows. Nothing here waits.
namespace tarnivel::bridge {

// Whoever needn't know what became of it uses these: they log a failure.
bool emit_to_all(Application& application, std::string_view channel, Json value);  // false after a failure
void emit_to_window(Application& application, std::string_view label, std::string_view channel, Json value);
bool emit_if_open(Application& application, std::string_view label, std::string_view channel,
                  Json value);                                                              // true: sent
void emit_to_overlay_main(Application& application, std::string_view channel, Json value);  // if it is open

// For what not every page may know: the windows that may invoke the command hear the one value, all others, and the
// tap, hear the other.
void emit_by_access(Application& application, std::string_view command, std::string_view channel, const Json& known,
                    const Json& others);

// Fails when there is no such window.
Result<> send_event(Application& application, std::string_view label, std::string_view channel, Json value);

// As pages hear it: a list of the value unless the table says otherwise ("bare": the value itself, "empty": an empty
// list).
struct PageEvent {
    std::string name;
    Json payload;
};
PageEvent page_event(std::string_view channel, Json value);

// Hears every event for all windows before they do: the channel and its value. One managed object.
struct AllWindowEventTap {
    std::function<void(std::string_view channel, const Json& value)> forward;
};

}
