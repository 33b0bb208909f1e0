#pragma once
#include <functional>
#include "services/companion/panel_windows.hpp"

namespace tarnivel::companion {

// Makes the panels as high as what their pages show.
class PanelSizes {
public:
    struct Parts {
        PanelWindows& windows;
        RuntimeStore& store;
        CompanionDesktop& desktop;
        std::function<bool(std::string_view item_id)> is_caption;  // of the draft's summary, which the panel shows now
    };
    explicit PanelSizes(Parts parts) : parts_(std::move(parts)) {}

    struct Wish {
        double height;
        std::string_view mode, reason;
    };
    Result<Json> resize_input(const Wish& wish);
    Result<Json> resize_reply(std::string_view item_id, const Wish& wish);
    Result<Json> set_menu_layout(std::string_view mode, std::string_view reason);

private:
    bool is_shown(std::string_view item_id) const;
    Json store_size(const PanelWindow& panel, const PanelLayout::Size& size, const PanelPlace& place,
                    std::string_view reason);
    // Fails with this text, and what came of the way back.
    Result<Json> go_back(const PanelWindow& panel, double height, std::string_view failure);

    const Parts parts_;
};

}
