#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "services/bridge/service_context.hpp"
#include "services/companion/companion_desktop.hpp"
#include "services/companion/runtime_store.hpp"

namespace tarnivel::companion {

// Puts the companion's windows where its record wants them: above everything else, or below a game that fills the
// screen. Returns what came of it, and leaves a short form in the record. Never fails; waits for nobody.
Json apply_companion_window_layers(CompanionDesktop& desktop, RuntimeStore& store, std::string_view reason);
Json apply_companion_window_layers(const bridge::ServiceContext& context, std::string_view reason);
bool has_layer(const Json& result,
               std::string_view label);  // false when that window is missing, or stayed where it was

// A visible window, and where it belongs
struct WantedLayer {
    std::string label;
    bool is_anchor = false;
    bool always_on_top = true;
    bool below_game = false;  // the figure just below the game's window, its panels just below the figure
};

struct LayerReport {
    std::size_t targets = 0, on_top = 0;  // how many there are, and how many belong on top
    std::size_t applied = 0, unchanged = 0, below_game = 0, below_anchor = 0;
    std::vector<std::string> missing, failed;
    std::vector<std::string> fallbacks;  // no longer on top, but not below the game either

    std::string_view status() const;
};
LayerReport put_in_layers(CompanionDesktop& desktop, std::vector<WantedLayer> wanted, std::optional<WindowId> game);

}
