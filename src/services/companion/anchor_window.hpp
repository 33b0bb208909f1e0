#pragma once
#include <atomic>
#include <functional>
#include <string_view>
#include "base/core/async.hpp"
#include "services/companion/panel_windows.hpp"
#include "services/companion/pointer_policy.hpp"
#include "services/companion/runtime_store.hpp"
#include "services/overlays/places/window_memories.hpp"

namespace tarnivel::companion {

// The figure's window: made when it is first wanted, then shown and hidden. It has a small form and a large one, and
// comes back where the player left it. Answers are those that pages get, but for what PointerPolicy adds to all. From
// any thread; nothing waits.
class AnchorWindow {
public:
    struct Parts {
        CompanionDesktop& desktop;
        PointerPolicy& pointer;
        RuntimeStore& store;
        overlays::WindowMemoryStore& memories;
        PanelWindows& panels;  // which stand around it
        // It can be seen, or stands somewhere else: what it may cover is looked at anew.
        std::function<void(std::string_view reason)> has_appeared;
    };
    explicit AnchorWindow(Parts parts) : parts_(std::move(parts)) {}

    void recall_form();                           // that it had at the end of the last run
    Result<Json> open(std::string_view persona);  // an unknown one is as good as none
    Result<Json> reset();                         // back to the first monitor's corner
    Json set_presentation(std::string_view mode, std::string_view reason);
    void follow_monitors();  // one of them may have another size now

private:
    Result<Json> create(std::string_view persona, std::string_view source);
    Result<Json> show_again(std::optional<std::string_view> persona, std::string_view source);
    Result<> activate(const LogicalRect& place);
    Result<> put(const LogicalRect& place);
    void remember(const LogicalRect& place, const LogicalRect& expanded);
    std::optional<LogicalRect> left_at(std::string_view key, const Monitors& monitors) const;
    bool keep_corner(const LogicalRect& now, const Monitors& monitors);
    void follow_player();

    const Parts parts_;
    struct Stand {
        LogicalRect place, area;
        double scale = 0;
    };
    Guarded<Stand> stand_;                      // as it was last remembered
    std::atomic<bool> changes_itself_ = false;  // nothing to remember as the player's wish
};

}
