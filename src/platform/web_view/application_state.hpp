#pragma once
#include <map>
#include "platform/web_view/application.hpp"
#include "platform/web_view/ui_thread.hpp"
#include "platform/web_view/window_state.hpp"

namespace tarnivel {

class PageContext;
class MainLoop;
class OverlayStack;

inline constexpr std::string_view page_scheme = "tarnivel";

struct Application::State : std::enable_shared_from_this<Application::State> {
    State(ApplicationOptions given, Application& owner);
    ~State();

    const ApplicationOptions options;
    Application* const application;
    UiThread ui;
    std::map<std::string, SchemeHandler, std::less<>> schemes;
    Guarded<std::vector<std::shared_ptr<WebWindow::State>>> windows;
    std::atomic<int> exit_code = 0;
    std::atomic<double> scale = 1;  // of the display, for windows that haven't been made yet

    // Belong to the user-interface thread, while the application runs.
    std::unique_ptr<MainLoop> loop;
    std::unique_ptr<PageContext> pages;
    std::unique_ptr<OverlayStack> overlays;

    bool is_own_page(std::string_view url) const;
    std::vector<std::shared_ptr<WebWindow::State>> open_windows() const;
    void forget(const WebWindow::State& window);  // once its native part is going
};

}
