#pragma once
#include <optional>
#include <string_view>
#include "platform/web_view/web_window.hpp"
#include "services/bridge/service_context.hpp"

// The user moves the main overlay during a draft, or changes its size. From then on its place is his own: nothing else
// moves it, and it comes back there.
namespace tarnivel::overlays {

// Only the main overlay's page may ask for this, in a draft on Summoner's Rift.
Result<> check_rift_pregame_caller(const bridge::ServiceContext& context, const WebWindow& caller);

// Moves the draft panel instead, when one is named.
Result<> begin_rift_pregame_drag(const bridge::ServiceContext& context, const WebWindow& caller,
                                 std::optional<int> panel);

// "move" or "resize"
Result<> begin_mayhem_pregame_gesture(const bridge::ServiceContext& context, const WebWindow& caller,
                                      std::string_view gesture);

}
