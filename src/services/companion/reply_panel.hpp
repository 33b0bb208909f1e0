#pragma once
#include "services/companion/panel_windows.hpp"
#include "services/companion/visible_reply.hpp"

namespace tarnivel::companion {

// Shows the companion's replies beside the figure, and what is said of the draft.
class ReplyPanel {
public:
    struct Parts {
        PanelWindows& windows;
        RuntimeStore& store;
        CompanionDesktop& desktop;
    };
    explicit ReplyPanel(const Parts& parts) : parts_(parts) {}

    // Where the player sees it: "reply_panel", or "anchor_fallback" when only the figure itself can show it.
    std::string_view present(const VisibleReply& reply);
    Result<> hide(std::string_view reason);

    bool open_for_caption();  // false without the companion, or while it shows a reply
    void close_after_caption();

private:
    std::string_view give_up(const VisibleReply& reply, std::string_view step);
    std::string_view tell(const VisibleReply& reply, std::string_view window, std::string_view surface);
    Json note_opened(std::string_view reason);  // and what came of its layer

    const Parts parts_;
};

}
