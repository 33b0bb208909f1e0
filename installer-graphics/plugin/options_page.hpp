#pragma once
#include <array>
#include "plugin/drawing.hpp"
#include "plugin/spring.hpp"

namespace tarnivel::installer {

struct OptionsWindows {
    WindowHandle page = 0, toggle = 0, panel = 0, inner_panel = 0, logo = 0, title = 0;
    std::array<WindowHandle, 3> when_closed{};
    std::array<WindowHandle, 8> options{};
};

// A page with a panel of options that a toggle opens and closes. The page draws the panel, the logo and the title
// itself; while the panel moves, it shows a picture of the options in their place.
class OptionsPage : public MessageHandler {
public:
    static void attach(const OptionsWindows& windows);
    void update(bool animated);  // to what the toggle says now

private:
    OptionsPage(Window& page, const OptionsWindows& windows);
    void handle(const Event& event) override;
    bool begins_to_move();
    void move();  // to where it is at this moment
    void stop();
    void show_state();
    void paint(cairo_t* canvas) const;
    void paint_header(cairo_t* canvas, int offset) const;
    void keep_windows_visible(cairo_t* canvas) const;
    Picture picture_of_panel() const;

    const OptionsWindows windows_;
    const Rect panel_, inner_panel_, logo_, title_;  // in the page
    std::unique_ptr<Picture> picture_;
    Spring spring_;
    std::uint64_t moved_at_ms_ = 0;  // 0 while it stands still
};

}
