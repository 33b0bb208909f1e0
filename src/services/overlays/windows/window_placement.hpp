#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/game/game_phase.hpp"
#include "platform/web_view/web_window.hpp"
#include "services/bridge/service_context.hpp"
#include "services/overlays/content/labels.hpp"
#include "services/overlays/places/rects.hpp"
#include "services/overlays/places/window_memories.hpp"

// Where each overlay window stands, and how it gets there.
namespace tarnivel::overlays {

// Nothing when the window can't be placed now, such as before the game's window is known.
std::optional<LogicalRect> initial_overlay_rect(const bridge::ServiceContext& context, std::string_view label,
                                                GamePhase phase);

// Where it is now; nothing once it has gone.
std::optional<LogicalRect> window_logical_rect(const std::optional<WebWindow>& window);

// A window that is already there, to the pixel, isn't touched.
Result<> apply_window_logical_size(const bridge::ServiceContext& context, const WebWindow& window, LogicalSize size);
Result<> apply_window_logical_position(const bridge::ServiceContext& context, const WebWindow& window,
                                       LogicalPosition position);
Result<> apply_window_physical_size(const bridge::ServiceContext& context, const WebWindow& window, PhysicalSize size);
Result<> apply_window_physical_position(const bridge::ServiceContext& context, const WebWindow& window,
                                        PhysicalPosition position);

// The windows that come back to where the user has left them.
inline constexpr std::array<std::string_view, 7> remembered_windows{
    main_overlay,          "overlay-lane",        economy_window,       draft_panel_labels[0],
    draft_panel_labels[1], draft_panel_labels[2], draft_panel_labels[3]};

// Remembers where the user moves or resizes the window; nothing for windows without a memory.
void install_overlay_memory_listener(const bridge::ServiceContext& context, const WebWindow& window);
bool label_has_window_memory(std::string_view label);

// A place on the game's window, which may be another size the next time. True when it is written at once.
bool remember_place_on_game(const bridge::BridgeState& state, WindowMemoryStore& memories, std::string_view key,
                            const LogicalRect& rect);
// The main overlay in a Mayhem match, unless it is folded
bool remember_mayhem_main_rect(const bridge::BridgeState& state, WindowMemoryStore& memories, const LogicalRect& rect);

}
