#include "support/pages/page_test.hpp"
// Last, for its macros.
#include <X11/Xlib.h>

namespace tarnivel::test {

// What the X server itself says about windows, on a connection of its own.
class Windows : public PageTest {
protected:
    ~Windows() override { XCloseDisplay(x_); }

    bool is_override_redirect(const WebWindow& window) { return attributes(window).override_redirect; }
    bool is_mapped(const WebWindow& window) { return attributes(window).map_state == IsViewable; }

    Bounds bounds(const WebWindow& window) {
        XWindowAttributes found = attributes(window);
        Bounds inner{.width = found.width, .height = found.height};
        ::Window ignored = 0;
        XTranslateCoordinates(x_, window.native_handle().value(), found.root, 0, 0, &inner.x, &inner.y, &ignored);
        return inner;
    }

    ::Display* x_ = XOpenDisplay(display().name().c_str());

private:
    XWindowAttributes attributes(const WebWindow& window) {
        XWindowAttributes found{};
        XGetWindowAttributes(x_, window.native_handle().value(), &found);
        return found;
    }
};

TEST_F(Windows, OverlaysLeaveClicksAndFocusToTheGameBelow) {
    pages["index.html"] = page("onclick = () => invoke('clicked', tarnivel.window.label); invoke('ready');");
    std::vector<std::string> clicks;
    WebWindow game, overlay;
    int ready = 0;
    commands["ready"] = [&](Invocation invocation) {
        invocation.resolve({});
        if (++ready != 2) return;
        ASSERT_TRUE(game.focus());
        EXPECT_TRUE(is_override_redirect(overlay));
        EXPECT_FALSE(is_override_redirect(game));
        display().click(150, 150);
    };
    commands["clicked"] = [&](Invocation invocation) {
        clicks.emplace_back(*invocation.arguments().as_text());
        invocation.resolve({});
        if (clicks.size() == 1) {
            EXPECT_TRUE(overlay.set_click_through(true));
            application->post([&] { display().click(160, 150); });
        } else if (clicks.size() == 2) {
            EXPECT_TRUE(overlay.set_clickable_areas({{50, 0, 20, 100}}));
            application->post([&] { display().click(160, 160); });
        } else if (clicks.size() == 3) {
            application->post([&] { display().click(110, 160); });
        } else {
            EXPECT_EQ(game.is_focused(), true);
            EXPECT_EQ(overlay.is_focused(), false);
            finish("done");
        }
    };
    run([&] {
        game = open({.label = "game", .size = {400, 300}, .position = LogicalPosition{50, 50}, .decorated = false});
        overlay = open({.label = "overlay",
                        .size = {100, 100},
                        .position = LogicalPosition{100, 100},
                        .decorated = false,
                        .transparent = true,
                        .overlay = true});
    });
    EXPECT_EQ(clicks, (std::vector<std::string>{"overlay", "game", "overlay", "game"}));
}

TEST_F(Windows, KnowAtOnceWhatWasAskedOfThem) {
    pages["index.html"] = page("requestAnimationFrame(() => invoke('ready', [innerWidth, innerHeight]));");
    std::vector<std::string> events;
    WebWindow window;
    commands["ready"] = [&](Invocation invocation) {
        EXPECT_EQ(invocation.arguments().to_text(), "[300,200]") << "hidden pages are drawn at their real size";
        EXPECT_FALSE(is_mapped(window));
        EXPECT_EQ(window.inner_size(), (PhysicalSize{300, 200}));
        EXPECT_TRUE(window.show());
        EXPECT_EQ(window.is_visible(), true);
        EXPECT_TRUE(window.set_position(PhysicalPosition{210, 120}));
        EXPECT_TRUE(window.set_size(LogicalSize{350, 250}));
        EXPECT_EQ(window.outer_position(), (PhysicalPosition{210, 120}));
        EXPECT_EQ(window.inner_size(), (PhysicalSize{350, 250}));
    };
    run([&] {
        window = open({.label = "main",
                       .size = {300, 200},
                       .position = LogicalPosition{20, 30},
                       .resizable = false,
                       .decorated = false,
                       .visible = false});
        EXPECT_EQ(application->create_window({.label = "main"}).error().text(),
                  "a window labelled main exists already");
        window.on_event([&](const WebWindow&, const WindowEvent& event) {
            if (event.kind != WindowEvent::Kind::resized || window.inner_size() != PhysicalSize{350, 250}) return;
            EXPECT_EQ(bounds(window), (Bounds{210, 120, 350, 250}));
            finish("done");
        });
    });
}

TEST_F(Windows, AreMadeFromAnyThread) {
    run([&] {
        std::jthread([&] {
            WebWindow window = open({.label = "main", .size = {300, 200}, .visible = false});
            EXPECT_TRUE(window.set_size(LogicalSize{350, 250}));
            EXPECT_TRUE(window.set_position(PhysicalPosition{70, 80}));
            application->post([this, window] {
                EXPECT_EQ(window.inner_size(), (PhysicalSize{350, 250}));
                EXPECT_EQ(window.outer_position(), (PhysicalPosition{70, 80}));
                EXPECT_TRUE(window.native_handle());
                finish("done");
            });
        }).join();
    });
}

TEST_F(Windows, AskBeforeTheyClose) {
    std::vector<std::string> events;
    commands["ready"] = [](const Invocation& invocation) { EXPECT_TRUE(invocation.window().close()); };
    pages["index.html"] = page("invoke('ready');");
    run([&] {
        open({.label = "main", .on_event = [&](const WebWindow& window, WindowEvent& event) {
                  if (event.kind == WindowEvent::Kind::close_requested) {
                      event.refuse_close = events.empty();
                      events.emplace_back(event.refuse_close ? "refused" : "closed");
                      if (event.refuse_close) application->post([window] { EXPECT_TRUE(window.close()); });
                  } else if (event.kind == WindowEvent::Kind::destroyed) {
                      EXPECT_TRUE(application->windows().empty());
                      finish("done");
                  }
              }});
    });
    EXPECT_EQ(events, (std::vector<std::string>{"refused", "closed"}));
}

TEST_F(Windows, OverlaysFollowThePointerWhenDragged) {
    pages["index.html"] = page(R"(
        onmousedown = async () => { await tarnivel.window.startDragging(); invoke("dragging"); };
        invoke("ready");
    )");
    commands["ready"] = [](const Invocation&) {
        display().move_pointer(120, 130);
        display().press();
    };
    commands["dragging"] = [](const Invocation&) {
        display().move_pointer(420, 330);
        display().release();
    };
    run([&] {
        open({.label = "overlay",
              .size = {100, 100},
              .position = LogicalPosition{100, 100},
              .decorated = false,
              .overlay = true,
              .on_event = [&](const WebWindow& window, WindowEvent& event) {
                  if (event.kind == WindowEvent::Kind::moved && window.outer_position() == PhysicalPosition{400, 300})
                      finish("done");
              }});
    });
}

}
