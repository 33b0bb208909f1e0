#pragma once
#include <optional>
#include <string>
#include <vector>
#include "base/game/game_phase.hpp"
#include "platform/web_view/web_window.hpp"
#include "services/bridge/service_context.hpp"
#include "services/overlays/places/rects.hpp"

// The main overlay's window as its page and the settings move it. In a match the overlays place it themselves.
namespace tarnivel::overlays {

struct MainOverlayPlace {
    GamePhase phase{};
    LogicalRect rect;  // as the phase allows it
};

// Where the window is. It isn't moved.
Result<MainOverlayPlace> main_overlay_place(const bridge::ServiceContext& context, const WebWindow& window);

// What isn't given stays as it is.
struct WantedPlace {
    std::optional<double> x, y, width, height;
};
struct MovedOverlay {
    MainOverlayPlace place;
    std::optional<bool> saved;  // at once; nothing when places aren't remembered at all
};
Result<MovedOverlay> move_main_overlay(const bridge::ServiceContext& context, const WebWindow& window,
                                       const WantedPlace& wanted);

// Puts the window where it first stood, and forgets every place that the user has given it, or another window of a
// draft or a match.
struct ResetOverlay {
    MainOverlayPlace place;
    std::vector<std::string_view> scenes;  // whose places were forgotten
};
Result<ResetOverlay> reset_main_overlay(const bridge::ServiceContext& context);

}
