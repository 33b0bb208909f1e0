#pragma once
#include <optional>
#include "services/companion/panel_windows.hpp"

namespace tarnivel::companion {

// Opens and closes the panels as pages and the player want it. A panel that could not be shown is hidden again, and the
// record says why.
class PanelVisibility {
public:
    struct Parts {
        PanelWindows& windows;
        RuntimeStore& store;
        CompanionDesktop& desktop;
        TaskPool& tasks;
    };
    explicit PanelVisibility(const Parts& parts) : parts_(parts) {}

    // A key that is none of theirs belongs to a window of somebody else: then only the record changes. The text box
    // asks for the keyboard, unless it isn't to be focusable: then whoever had it gets it back.
    Result<> set(std::string_view key, bool visible, SurfacePatch patch, std::string_view reason);

    // For the player's shortcut and the coach's voice. Nobody waits for it.
    void open_for_typing_soon();

private:
    Result<> open(const PanelWindow& panel, const SurfacePatch& patch, std::string_view reason);
    Result<> close(const PanelWindow& panel, const SurfacePatch& patch, std::string_view reason);
    Result<> hide_others();  // the notice stands alone
    Result<> fail_to_open(const PanelWindow& panel, std::string_view step, const std::optional<Error>& cause = {});

    const Parts parts_;
};

}
