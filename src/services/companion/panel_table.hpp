#pragma once
#include <array>
#include <optional>
#include "services/companion/panel_layout.hpp"
#include "services/companion/panel_places.hpp"
#include "services/companion/runtime_store.hpp"

// The windows that open around the figure.
namespace tarnivel::companion {

struct PanelWindow {
    std::string_view key;           // in the record, and in its reasons and errors
    std::string_view label;         // of the window
    std::string_view name;          // in messages
    std::optional<bool> focusable;  // as the record always has it; whoever opens the others may choose
    std::optional<Panel> layout;    // what the record keeps of its size and side
    LogicalSize least;
    PanelPlace (*place)(const LogicalRect& anchor, const LogicalRect& area, LogicalSize wanted);
};

inline constexpr PanelWindow input_panel{.key = "input_panel",
                                         .label = "companion-input",
                                         .name = "companion input panel",
                                         .focusable = {},
                                         .layout = Panel::input,
                                         .least = {288, 76},
                                         .place = place_panel_beside_anchor};
inline constexpr PanelWindow menu_panel{.key = "menu_panel",
                                        .label = "companion-menu",
                                        .name = "companion menu panel",
                                        .focusable = true,
                                        .layout = Panel::menu,
                                        .least = {252, 280},
                                        .place = place_menu_panel};
inline constexpr PanelWindow reply_panel{.key = "reply_panel",
                                         .label = "companion-reply",
                                         .name = "companion reply panel",
                                         .focusable = false,
                                         .layout = Panel::reply,
                                         .least = {280, 70},
                                         .place = place_reply_panel};
inline constexpr PanelWindow blocking_panel{.key = "blocking_panel",
                                            .label = "companion-blocking",
                                            .name = "companion blocking panel",
                                            .focusable = false,
                                            .layout = {},
                                            .least = {320, 144},
                                            .place = place_panel_beside_anchor};
// In the order in which they are hidden
inline constexpr std::array panel_windows{&input_panel, &menu_panel, &reply_panel, &blocking_panel};

const PanelWindow* find_panel(std::string_view key);

// What the record says once the window was shown or hidden, or could not be.
void store_panel_visibility(RuntimeStore& store, const PanelWindow& panel, bool visible, std::string_view reason);

}
