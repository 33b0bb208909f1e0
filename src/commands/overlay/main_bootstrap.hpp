#pragma once
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"
#include "services/bridge/webview_events.hpp"

// All that the main overlay shows, in one document: its page asks for it when it has loaded, instead of waiting for the
// next change of each thing.
namespace tarnivel::commands {

Json build_overlay_main_bootstrap(const bridge::ServiceContext& context);

// Sends the document, then its parts once more as the events by which they also come later.
void send_overlay_main_bootstrap(Application& application, const Json& bootstrap);

// The overlays' part of what pages tell the native side.
void add_overlay_events(bridge::WebviewEvents& events, const bridge::ServiceContext& context);

}
