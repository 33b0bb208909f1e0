/*
 * Opens real windows on a test display and checks their place, stacking, focus, clicks and colours
 * against what the X server reports. The fixture keeps a second connection to the server, so that
 * it sees the outcome and not just what the toolkit believes, and can disturb windows behind the
 * toolkit's back. Since changes arrive with a delay, the tests are chains: when() polls a
 * condition while the application goes on serving its windows, and then posts the next step, until
 * finish() ends run().
 */
#include "platform/system/windows.hpp"
#include "base/core/atomic_file.hpp"
#include "platform/system/graphics_adapters.hpp"
#include "platform/system/process_snapshot.hpp"
#include "support/pages/page_test.hpp"
// Last, for its macros.
#include <X11/Xlib.h>

namespace tarnivel::test {

// What the X server itself says about windows, on a connection of its own.
class Windows : public PageTest {
protected:
    // RudeWindow objects are locals of the test bodies, so they are gone before the connection
    // they use is closed here.
    ~Windows() override { XCloseDisplay(x_); }

    bool is_override_redirect(const WebWindow& window) { return attributes(window).override_redirect; }
    // IsViewable asks for more than a mapped window: its ancestors have to be mapped too.
    bool is_mapped(const WebWindow& window) { return attributes(window).map_state == IsViewable; }

    // Gives the inner area in coordinates of the screen. The x and y among the attributes are
    // relative to the parent, which may be a frame of the window manager, so the window's own
    // corner 0, 0 is translated to the root window instead.
    Bounds bounds(const WebWindow& window) {
        XWindowAttributes found = attributes(window);
        Bounds inner{.width = found.width, .height = found.height};
        ::Window ignored = 0;
        XTranslateCoordinates(x_, window.native_handle().value(), found.root, 0, 0, &inner.x, &inner.y, &ignored);
        return inner;
    }

    // Asks the window manager, as another program would, by a message to the root window. The 1 in
    // the first field means that the state is to be added. The window manager acts on it in its
    // own time, so a caller has to wait for the effect.
    void make_full_screen(const WebWindow& window) {
        XEvent event{};
        event.xclient = {.type = ClientMessage,
                         .window = window.native_handle().value(),
                         .message_type = XInternAtom(x_, "_NET_WM_STATE", False),
                         .format = 32};
        event.xclient.data.l[0] = 1;
        event.xclient.data.l[1] = static_cast<long>(XInternAtom(x_, "_NET_WM_STATE_FULLSCREEN", False));
        XSendEvent(x_, DefaultRootWindow(x_), False, SubstructureRedirectMask | SubstructureNotifyMask, &event);
        XSync(x_, False);
    }

    // An overlay over whatever lies at 100, 100
    WebWindow open_transparent(LogicalSize size) {
        return open({.label = "overlay",
                     .size = size,
                     .position = LogicalPosition{100, 100},
                     .decorated = false,
                     .transparent = true,
                     .always_on_top = true,
                     .overlay = true});
    }

    // The two of them from the top down; others may lie between and around them.
    bool lies_above(WindowId upper, WindowId lower) {
        // An id that is not listed gets the place behind the last one. An absent upper window is
        // therefore never above, while an absent lower one counts as below whatever is listed.
        const auto windows = list_windows().value();
        const auto place = [&](WindowId id) { return std::ranges::find(windows, id, &DesktopWindow::id); };
        return place(upper) < place(lower);
    }

    // What other programs do, and what is done about it, takes a moment. The windows are served meanwhile.
    void when(std::function<bool()> test, std::function<void()> then) {
        // The loop runs on a thread of the pool, but the test and the next step run through the
        // application, where windows may be touched. Both functions are moved into the task
        // because it outlives this call. If call() gives an error, value_or(true) ends the loop.
        // There is no time limit here: a condition that stays false keeps the test waiting.
        waiting_.start("wait", [this, test = std::move(test), then = std::move(then)](const Scope& scope) {
            while (!application->call(scope, test).value_or(true)) static_cast<void>(scope.sleep(2ms));
            application->post(then);
        });
    }

    ::Display* x_ = XOpenDisplay(display().name().c_str());

private:
    TaskPool waiting_;

    XWindowAttributes attributes(const WebWindow& window) {
        XWindowAttributes found{};
        XGetWindowAttributes(x_, window.native_handle().value(), &found);
        return found;
    }
};

// Four clicks take turns between the windows. The overlay covers 100 to 199 both ways and gets the
// click at 150, 150. Once it lets clicks through, 160, 150 reaches the game. The clickable strip
// then covers 150 to 169 across, so 160, 160 hits the overlay again, while 110, 160 lies beside
// the strip and goes to the game.
TEST_F(Windows, OverlaysLeaveClicksAndFocusToTheGameBelow) {
    pages["index.html"] = page("onclick = () => invoke('clicked', tarnivel.window.label); invoke('ready');");
    std::vector<std::string> clicks;
    WebWindow game, overlay;
    int ready = 0;
    commands["ready"] = [&](Invocation invocation) {
        invocation.resolve({});
        // Both pages must be listening before the first click, whichever of them loads first.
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
            // Posted, so that the click happens after this handler has returned.
            application->post([&] { display().click(160, 150); });
        } else if (clicks.size() == 2) {
            EXPECT_TRUE(overlay.set_clickable_areas({{50, 0, 20, 100}}));
            application->post([&] { display().click(160, 160); });
        } else if (clicks.size() == 3) {
            application->post([&] { display().click(110, 160); });
        } else {
            // The overlay was clicked twice by now, and the focus must still be where game.focus()
            // put it.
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

// The source reports dragend if nothing took the link, the other page reports dragenter if the
// link was offered to it. Whichever comes first ends the run, and only "refused" passes.
TEST_F(Windows, ADraggedLinkFindsNoPlace) {
    pages["link.html"] = page(R"(
        document.body.innerHTML = "<a href='tarnivel://localhost/other.html' style='position: fixed; inset: 0'>link</a>";
        ondragstart = () => invoke("dragged");
        ondragend = () => finish("refused");
        invoke("ready");
    )");
    pages["index.html"] = page("ondragenter = () => finish('offered to the page'); invoke('ready');");
    // Written by the command handler and read by the thread that moves the pointer.
    std::atomic<bool> is_dragged = false;
    TaskPool pointer;
    const auto drag = [&](const Scope& scope) {
        display().move_pointer(100, 150);
        // The button goes down inside the link's window, which spans 50 to 349. The pointer then
        // sweeps from 101 to 200 and starts over until the page reports its drag. Only then does
        // it jump to 600, inside the other window, which begins at 550. A cancelled scope makes
        // sleep() false and ends either loop.
        display().press();
        // The page begins to drag once the pointer has moved a little.
        for (int x = 101; !is_dragged && scope.sleep(10ms); x = x < 200 ? x + 1 : 101) display().move_pointer(x, 150);
        for (int x = 600; x < 700 && scope.sleep(5ms); ++x) display().move_pointer(x, 150);
        display().release();
    };
    commands["dragged"] = [&](Invocation invocation) {
        is_dragged = true;
        invocation.resolve({});
    };
    int ready = 0;
    commands["ready"] = [&](Invocation invocation) {
        invocation.resolve({});
        if (++ready == 2) pointer.start("drag", drag);
    };
    const Json found = run([&] {
        for (const auto& [page, left] : {std::pair("link.html", 50), {"index.html", 550}})
            open({.label = page,
                  .page = page,
                  .size = {300, 200},
                  .position = LogicalPosition{double(left), 50},
                  .decorated = false});
    });
    EXPECT_EQ(found, Json("refused"));
    // The pointer thread is stopped first, so that it cannot press or move any more. It may have
    // been stopped in the middle of a drag, so the button is released once more for the tests that
    // follow.
    pointer.stop_all();
    display().release();
}

// The getters are read right after the setters, before the loop has had a turn. They have to tell
// what was asked for, even though the X server may not have carried it out yet.
TEST_F(Windows, KnowAtOnceWhatWasAskedOfThem) {
    pages["index.html"] = page("setTimeout(() => invoke('ready', [innerWidth, innerHeight]));");
    std::vector<std::string> events;
    WebWindow window;
    commands["ready"] = [&](Invocation invocation) {
        EXPECT_EQ(invocation.arguments().to_text(), "[300,200]") << "hidden pages are laid out at their real size";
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
        // A label belongs to one window at a time, and a second one is refused with an error.
        EXPECT_EQ(application->create_window({.label = "main"}).error().text(),
                  "a window labelled main exists already");
        window.on_event([&](const WebWindow&, const WindowEvent& event) {
            // Other sizes may be reported on the way, so events are passed over until the last
            // size asked for is reached. Then the server itself must agree on place and size.
            if (event.kind != WindowEvent::Kind::resized || window.inner_size() != PhysicalSize{350, 250}) return;
            EXPECT_EQ(bounds(window), (Bounds{210, 120, 350, 250}));
            finish("done");
        });
    });
}

// An overlay moved from outside has to return to the place last asked for. That is tried once as
// it was opened, at 100, 80, and once with a place set while it was hidden, 210, 120, which must
// not fall back to the first.
TEST_F(Windows, OverlaysStayWhereTheyWerePut) {
    pages["index.html"] = page("");
    WebWindow overlay;
    // As when the toolkit forgets a move
    const auto displace = [&] {
        XMoveWindow(x_, overlay.native_handle().value(), 300, 300);
        XSync(x_, False);
    };
    const auto is_at = [&](int x, int y) {
        // x and y are copied, since the returned function is called long after is_at has returned.
        // Both the server and the window's own answer have to match.
        return [&, x, y] {
            const Bounds now = bounds(overlay);
            return now.x == x && now.y == y && overlay.outer_position() == PhysicalPosition{x, y};
        };
    };
    run([&] {
        overlay = open({.label = "overlay", .size = {50, 50}, .position = LogicalPosition{100, 80}, .overlay = true});
        displace();
        when(is_at(100, 80), [&] {
            EXPECT_TRUE(overlay.hide());
            EXPECT_TRUE(overlay.set_position(PhysicalPosition{210, 120}));
            EXPECT_TRUE(overlay.show());
            displace();
            when(is_at(210, 120), [&] { finish("done"); });
        });
    });
}

// A window that takes its place at the top without asking the window manager, as some window managers do with all.
class RudeWindow {
public:
    // With override_redirect set, the window manager does not step in when the window is mapped or
    // raised, so it lands on top at once. WM_STATE is the property by which window managers mark
    // the windows they manage; this window sets it for itself. Xlib takes data of format 32 as an
    // array of long, even where a long has 64 bits.
    explicit RudeWindow(::Display* x, unsigned long colour = 0) : x_(x) {
        XSetWindowAttributes attributes{};
        attributes.override_redirect = True;
        attributes.background_pixel = colour;
        id_ = XCreateWindow(x, DefaultRootWindow(x), 0, 0, 300, 300, 0, CopyFromParent, InputOutput, nullptr,
                            CWOverrideRedirect | CWBackPixel, &attributes);
        const Atom managed = XInternAtom(x, "WM_STATE", False);
        const long normal[] = {1, 0};
        XChangeProperty(x, id_, managed, managed, 32, PropModeReplace, reinterpret_cast<const unsigned char*>(normal),
                        2);
        XStoreName(x, id_, "rude");
        XMapRaised(x, id_);
        // Waits until the server has handled the requests, so that what follows on other
        // connections finds the window there.
        XSync(x, False);
    }
    ~RudeWindow() {
        XDestroyWindow(x_, id_);
        XSync(x_, False);
    }
    void raise() {
        XRaiseWindow(x_, id_);
        XSync(x_, False);
    }
    WindowId id() const { return id_; }

private:
    ::Display* x_;
    ::Window id_;
};

// A higher layer lies above a lower one, and both above a window that raises itself. The attached
// overlay has the highest layer, 3, but is not always on top: after stay_above() it lies over the
// rude window and still below the other two.
TEST_F(Windows, OverlaysStayAboveOthersInTheirOrder) {
    pages["index.html"] = page("");
    std::optional<RudeWindow> rude;
    WebWindow upper, lower, attached;
    const auto overlay = [&](const char* label, int layer, bool on_top) {
        return open({.label = label, .size = {50, 50}, .always_on_top = on_top, .overlay = true, .layer = layer});
    };
    const auto in_order = [&] {
        const WindowId top = upper.native_handle().value(), middle = lower.native_handle().value();
        return lies_above(top, middle) && lies_above(middle, rude->id());
    };
    const auto above_its_own = [&] {
        const WindowId id = attached.native_handle().value();
        return lies_above(id, rude->id()) && lies_above(lower.native_handle().value(), id);
    };
    run([&] {
        upper = overlay("upper", 2, true);
        lower = overlay("lower", 1, true);
        attached = overlay("attached", 3, false);
        rude.emplace(x_);
        // The rude window has just been mapped on top, so this holds only once the overlays have
        // come up again.
        when(in_order, [&] {
            rude->raise();
            when(in_order, [&] {
                EXPECT_TRUE(attached.stay_above(rude->id()));
                when(above_its_own, [&] {
                    rude->raise();
                    // Raising it a second time must bring back the whole order: upper, lower,
                    // attached, rude.
                    when([&] { return in_order() && above_its_own(); }, [&] { finish("done"); });
                });
            });
        });
    });
}

// A panel lies below the figure, and that below the game, whoever comes to the front.
TEST_F(Windows, OverlaysGoUpAndDownBelowAnotherWindow) {
    pages["index.html"] = page("");
    std::optional<RudeWindow> game, other;
    WebWindow figure, panel;
    const auto id = [](const WebWindow& window) -> WindowId { return window.native_handle().value(); };
    // Checks four windows through three neighbouring pairs: top, figure, panel, bottom.
    const auto in_order = [&](WindowId top, WindowId bottom) {
        return lies_above(top, id(figure)) && lies_above(id(figure), id(panel)) && lies_above(id(panel), bottom);
    };
    run([&] {
        other.emplace(x_);
        game.emplace(x_);
        figure = open({.label = "figure", .size = {50, 50}, .always_on_top = true, .overlay = true});
        panel = open({.label = "panel", .size = {50, 50}, .always_on_top = true, .overlay = true});
        // First both overlays have to be above the game, so that the order awaited later cannot be
        // there from the start.
        when([&] { return lies_above(id(panel), game->id()); },
             [&] {
                 for (const WebWindow& window : {figure, panel}) EXPECT_TRUE(window.set_always_on_top(false));
                 EXPECT_TRUE(figure.stay_below(game->id()));
                 EXPECT_TRUE(panel.stay_below(id(figure)));
                 when([&] { return in_order(game->id(), other->id()); },
                      [&] {
                          // This leaves the game on top with the other window directly below it.
                          // The figure and the panel must move in between again.
                          other->raise();
                          game->raise();
                          when([&] { return in_order(game->id(), other->id()); },
                               [&] {
                                   // Being on top once more has to win over the earlier
                                   // stay_below(), and the figure rises above the game.
                                   EXPECT_TRUE(figure.set_always_on_top(true));
                                   when([&] { return lies_above(id(figure), game->id()); }, [&] { finish("done"); });
                               });
                      });
             });
    });
}

// The game is blue and the overlay red, so one pixel tells which of them lies on top. The click
// falls where the overlay is seen, at 150, 180, but has to arrive at the game. Had the overlay
// taken it, the run would end with "overlay clicked".
TEST_F(Windows, OverlaysStayOverAFullScreenGameThatGetsAllClicks) {
    pages["game.html"] = page("document.body.style.background = '#00f'; onclick = () => invoke('clicked');");
    pages["index.html"] = page("document.body.style.background = '#f00'; onclick = () => finish('overlay clicked');");
    WebWindow game, overlay;
    commands["clicked"] = [&](const Invocation&) {
        EXPECT_EQ(game.is_focused(), true);
        EXPECT_EQ(display().colour_at(150, 180), 0xFF0000u) << "the overlay is still there";
        finish("game clicked");
    };
    const Json found = run([&] {
        game = open({.label = "game", .page = "game.html", .size = {400, 300}});
        overlay = open({.label = "overlay",
                        .size = {100, 100},
                        .position = LogicalPosition{100, 100},
                        .always_on_top = true,
                        .takes_focus = false,
                        .click_through = true,
                        .overlay = true});
        EXPECT_TRUE(game.focus());
        const auto shown = [&] { return display().colour_at(150, 180) == 0xFF0000u && game.is_focused() == true; };
        when(shown, [&] {
            make_full_screen(game);
            // Blue this far to the right and down shows that the game has been made full screen.
            // Clicking earlier would test the small window only.
            when([&] { return display().colour_at(1200, 700) == 0x0000FFu; }, [&] { display().click(150, 180); });
        });
    });
    EXPECT_EQ(found, Json("game clicked"));
}

// The red panel covers 100 to 119 both ways, so 110, 110 samples the panel and 150, 150 the
// transparent part beside it. The game behind is blue.
TEST_F(Windows, TransparentOnesNeverHideTheGame) {
    constexpr std::uint32_t blue = 0x0000FF, red = 0xFF0000, black = 0;
    pages["index.html"] = "<body style='margin:0'><div style='width:20px;height:20px;background:#f00'>";
    std::optional<RudeWindow> game;
    WebWindow overlay;
    const auto seen = [&](std::uint32_t panel, std::uint32_t beside) {
        return [=] { return display().colour_at(110, 110) == panel && display().colour_at(150, 150) == beside; };
    };
    run([&] {
        game.emplace(x_, blue);
        overlay = open_transparent({100, 100});
        // Without a compositor nothing blends the overlay with the game, and its transparent part
        // comes out black. Limiting the window to the area of the panel lets the game show beside
        // it.
        when(seen(red, black), [&] {
            EXPECT_TRUE(overlay.set_visible_areas({{{0, 0, 20, 20}}}));
            when(seen(red, blue), [&] {
                display().start_compositor();
                // With a compositor the transparent part shows the game even though no areas are
                // set.
                EXPECT_TRUE(overlay.set_visible_areas({}));
                when(seen(red, blue), [&] {
                    // An empty list differs from no list: it says that nothing is to be seen.
                    // While the compositor runs the panel stays, and once it has stopped the whole
                    // overlay gives way to the game.
                    EXPECT_TRUE(overlay.set_visible_areas(std::vector<Bounds>()));
                    when(seen(red, blue), [&] {
                        display().stop_compositor();
                        when(seen(blue, blue), [&] { finish("done"); });
                    });
                });
            });
        });
    });
}

// The square starts out 60 pixels high, from 100 to 159 on the screen, so both samples, at 110 and
// 150 down, are red. Cut to 20 pixels it ends at 119 and the lower sample must turn blue; with the
// square gone both must. A pixel left over from an earlier frame would stay red. The will-change
// style asks the engine for a layer of its own.
TEST_F(Windows, TransparentOnesKeepNothingOfWhatHasGone) {
    pages["index.html"] = page(R"(
        document.body.innerHTML = '<p style="position:fixed;inset:0 auto auto 0;margin:0;width:60px;height:60px;' +
                                  'background:#f00;will-change:transform"></p>';
        window.shrink = () => (document.querySelector('p').style.height = '20px');
        window.clear = () => document.body.replaceChildren();)");
    std::optional<RudeWindow> game;
    WebWindow overlay;
    const auto seen = [&](std::uint32_t above, std::uint32_t below) {
        return [=] { return display().colour_at(110, 110) == above && display().colour_at(110, 150) == below; };
    };
    constexpr std::uint32_t blue = 0x0000FF, red = 0xFF0000;
    display().start_compositor();
    run([&] {
        game.emplace(x_, blue);
        overlay = open_transparent({200, 200});
        when(seen(red, red), [&] {
            EXPECT_TRUE(overlay.evaluate("shrink()"));
            when(seen(red, blue), [&] {
                EXPECT_TRUE(overlay.evaluate("clear()"));
                when(seen(blue, blue), [&] { finish("done"); });
            });
        });
    });
    display().stop_compositor();
}

// It takes more memory than the pages themselves.
TEST_F(Windows, LoadADrawingLibraryOnlyForLayers) {
    if (has_graphics_card()) GTEST_SKIP() << "its driver is loaded anyway";
    pages["index.html"] = "<body style='margin:0;background:#f00'>";
    // Looks through the memory maps of the web processes below this one. One with the library is
    // enough, and a process whose maps cannot be read counts as not having it.
    const auto is_loaded = [] {
        const auto has_it = [](const ProcessEntry& process) {
            const auto mapped = read_file(fmt::format("/proc/{}/maps", process.pid));
            return mapped && mapped->contains("swrast_dri.so");
        };
        return std::ranges::any_of(find_own_descendants([](auto name) { return name == "WebKitWebProcess"; }), has_it);
    };
    const auto shown = [] { return display().colour_at(110, 110) == 0xFF0000; };
    run([&] {
        const WebWindow plain = open({.label = "plain", .position = LogicalPosition{100, 100}, .decorated = false});
        // The plain window has to be on screen before the library is looked for, or its absence
        // would prove nothing. The handle is copied into the next step because plain ends with the
        // function given to run().
        when([=] { return shown() && !is_loaded(); },
             [&, plain] {
                 // The plain window is just as red at this point, so it has to go before the
                 // transparent one is looked for.
                 EXPECT_TRUE(plain.destroy());
                 display().start_compositor();
                 open_transparent({100, 100});
                 when([=] { return shown() && is_loaded(); }, [&] { finish("done"); });
             });
    });
    display().stop_compositor();
}

// The thread is joined inside the function given to run(), so its calls must come back while that
// function is still waiting. The results are checked in a posted task, which takes a copy of the
// handle as the thread's own ends with it.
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
                      // The list is still empty at the first request, which is refused, and no
                      // longer at the second, which passes. The decision goes back through the
                      // event, so it must be made before the handler returns.
                      event.refuse_close = events.empty();
                      events.emplace_back(event.refuse_close ? "refused" : "closed");
                      if (event.refuse_close) application->post([window] { EXPECT_TRUE(window.close()); });
                  } else if (event.kind == WindowEvent::Kind::destroyed) {
                      // When the event arrives, the window must already be missing from the
                      // application's list.
                      EXPECT_TRUE(application->windows().empty());
                      finish("done");
                  }
              }});
    });
    EXPECT_EQ(events, (std::vector<std::string>{"refused", "closed"}));
}

// The button goes down at 120, 130, which is 20, 30 into the window. With the pointer at 420, 330
// in the end, the window belongs at 400, 300. Measured from where the pointer was when the page
// asked, 160, 150, the grip would be 60, 50 and the window would end at 360, 280.
TEST_F(Windows, OverlaysFollowThePointerWhenDragged) {
    pages["index.html"] = page(R"(
        onmousedown = async () => {
            await tarnivel.invoke("pressed");
            await tarnivel.window.startDragging();
            invoke("dragging");
        };
        invoke("ready");
    )");
    // A quick hand: the pointer has moved on when the page asks.
    commands["pressed"] = [](Invocation invocation) {
        // Moved before the command is resolved, because the page asks for the drag only after
        // that.
        display().move_pointer(160, 150);
        invocation.resolve({});
    };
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
                  // Moves to other places on the way are passed over; a window that stops
                  // elsewhere never ends the run.
                  if (event.kind == WindowEvent::Kind::moved && window.outer_position() == PhysicalPosition{400, 300})
                      finish("done");
              }});
    });
}

}
