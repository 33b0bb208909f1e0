#pragma once
#include <glib.h>
#include <memory>
#include "base/core/result.hpp"
#include "platform/web_view/application.hpp"

namespace tarnivel {

// The desktop's side of the user-interface thread: the connection to the display, and the loop.
class MainLoop {
public:
    static Result<std::unique_ptr<MainLoop>> create(const ApplicationOptions& options);
    ~MainLoop();
    MainLoop(const MainLoop&) = delete;

    double display_scale() const;  // physical pixels for each logical one
    void run();                    // until quit(), also when that was called before
    void quit();

private:
    explicit MainLoop(const ApplicationOptions& options);
    GMainLoop* loop_;
    std::function<void()> asked_to_end_;  // empty once it was called
    bool ended_ = false;
};

}
