#pragma once
#include <atomic>
#include <string>
#include "services/companion/panel_keyboard.hpp"
#include "services/companion/panel_table.hpp"
#include "services/overlays/places/window_memories.hpp"

namespace tarnivel::companion {

// The panels' windows: each is made when it is first wanted, stands beside the figure, and is never closed. What fails
// says what it was doing. Who calls these holds PanelKeyboard::begin_turn(), unless it says otherwise.
class PanelWindows {
public:
    struct Parts {
        CompanionDesktop& desktop;
        RuntimeStore& store;
        overlays::WindowMemoryStore& memories;
        TaskPool& tasks;
    };
    explicit PanelWindows(const Parts& parts)
        : parts_(parts), keyboard_({.desktop = parts.desktop, .store = parts.store, .tasks = parts.tasks}) {}

    PanelKeyboard& keyboard() { return keyboard_; }

    // At its place, but not shown yet
    enum class Figure { must_be_seen, may_be_missing };
    Result<> prepare(const PanelWindow& panel, Figure figure = Figure::must_be_seen);
    Result<> show(const PanelWindow& panel);
    Result<> hide(const PanelWindow& panel);  // also when there is none

    // Hides it and tells the record: for this reason, or why it stays.
    struct PutAway {
        std::string_view reason, failure;
        SurfacePatch patch = {};  // what else changes once it is hidden
    };
    Result<> put_away(const PanelWindow& panel, PutAway how);
    // Hides again what could not be shown, as this step failed.
    Result<> take_back(const PanelWindow& panel, std::string_view step);

    PanelPlace place_of(const PanelWindow& panel, double height) const;
    double height_of(const PanelWindow& panel) const;  // as it is recorded
    // As it was before, unless both its size and its place could be changed.
    Result<> fit(const PanelWindow& panel, const LogicalRect& rect, std::string_view name);

    // For the record and the panel's page
    void note_side(const PanelWindow& panel, std::string_view side, std::string_view reason);
    void tell_side(const PanelWindow& panel, std::string_view side, std::string_view reason);
    void tell_menu_layout(std::string_view mode, std::string_view reason);

    // The figure stands somewhere else. These take the turn themselves.
    void follow_figure(std::string_view failure);
    void follow_figure_soon();
    void resume_typing(std::string_view reason);  // where the player was about to type

private:
    Result<> create(const PanelWindow& panel, const LogicalRect& rect);
    Result<> put(const PanelWindow& panel, const LogicalRect& rect, std::string_view move, std::string_view resize);
    Result<> follow_figure(const PanelWindow& panel);

    const Parts parts_;
    PanelKeyboard keyboard_;
    std::atomic<bool> will_follow_ = false;
};

}
