#include "platform/recorder/frame_source.hpp"

namespace tarnivel::recorder {

namespace {

constexpr int smallest_side = 2;

SourceAnswer checked(DisplayPicture picture) {
    if (picture.width >= smallest_side && picture.height >= smallest_side) return picture;
    return SourceInterrupted{"wgc_invalid_content_size", true};
}

// The window's own pictures, or the window as the screen has it
class WindowFrames : public FrameSource {
public:
    explicit WindowFrames(std::unique_ptr<PictureSource> pictures) : pictures_(std::move(pictures)) {}

    SourceAnswer next() override {
        if (auto picture = pictures_->take()) return checked(*picture);
        // A minimised window shows nothing until it comes back.
        if (!pictures_->has_ended()) return NoPicture{};
        return SourceClosed{};
    }

private:
    const std::unique_ptr<PictureSource> pictures_;
};

// The window's part of the screen. Others may lie there, so it counts only while the game is in front.
class ScreenFrames : public FrameSource {
public:
    ScreenFrames(std::unique_ptr<PictureSource> screen, WindowId window)
        : screen_(std::move(screen)), window_(window) {}

    SourceAnswer next() override {
        constexpr SourceInterrupted not_in_front{"dda_target_not_foreground_or_minimized"};
        const auto window = find_window(window_);
        if (!window) return SourceClosed{};
        if (window->minimized || active_window() != window_) return not_in_front;
        const auto whole = screen_->take(Bounds{0, 0, 1, 1});
        if (!whole) return Error("dda_acquire_frame_failed:" + whole.error().text());
        const auto picture = screen_->take(window->bounds);
        if (!picture) return not_in_front;  // it reaches beyond the screen
        return checked(*picture);
    }

private:
    const std::unique_ptr<PictureSource> screen_;
    const WindowId window_;
};

}

Result<std::unique_ptr<FrameSource>> start_capture_route(CaptureRouteMode route, WindowId window) {
    if (!find_window(window)) return fail("wgc_create_for_window_failed:the window has gone");
    if (route == CaptureRouteMode::part_of_screen)
        return std::make_unique<ScreenFrames>(TRY(in("dda_duplicate_output_failed", pictures_of_screen())), window);
    auto pictures = route == CaptureRouteMode::own_pictures ? own_pictures_of(window) : visible_pictures_of(window);
    return std::make_unique<WindowFrames>(TRY(in("wgc_create_session_failed", std::move(pictures))));
}

}
