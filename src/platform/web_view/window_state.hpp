#pragma once
#include <set>
#include "base/core/async.hpp"
#include "base/core/observers.hpp"
#include "platform/system/panel_scale.hpp"
#include "platform/web_view/application.hpp"

namespace tarnivel {

class NativeWindow;

// What is known of a window, for questions from any thread. Requests write here what they ask for, the window system
// what it made of it.
struct WindowFacts {
    bool closed = false;
    bool visible = false;
    bool minimised = false;
    bool maximised = false;
    bool focused = false;
    bool always_on_top = false;
    bool click_through = false;
    unsigned long stays_above = 0, stays_below = 0;  // another program's window; one of the two at most
    std::optional<std::vector<Bounds>> visible_areas;
    std::string title;
    double zoom = 1;
    double scale = 1;
    PhysicalPosition outer_position;
    PhysicalPosition inner_position;
    PhysicalSize outer_size;
    PhysicalSize inner_size;
    unsigned long handle = 0;
    std::string url;
    std::set<std::string, std::less<>> events;  // that its page listens to
};

struct WebWindow::State : std::enable_shared_from_this<WebWindow::State> {
    State(WindowOptions asked, std::weak_ptr<Application::State> owner);
    ~State();

    const WindowOptions options;
    const std::weak_ptr<Application::State> application;
    Guarded<WindowFacts> facts;
    Observers<const WebWindow&, WindowEvent&> handlers;

    // Belongs to the user-interface thread: none before the window was made there, and after its end.
    std::shared_ptr<NativeWindow> native;

    // What its page is larger by than the desktop asks for
    double enlargement() const { return options.overlay ? panel_scale() : 1; }

    void tell(WindowEvent& event);
    void tell(WindowEvent::Kind kind) {
        WindowEvent event{.kind = kind};
        tell(event);
    }
};

}
