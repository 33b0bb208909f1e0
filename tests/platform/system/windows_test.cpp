/*
 * Opens real GTK windows on a test desktop and checks what the window functions tell of them:
 * order, state, bounds, icon and monitor. The window manager answers requests some time later, so
 * the tests serve events until the awaited state is there. The later monitor tests start displays
 * of their own, set the screen mode, the desktop's settings or the text resolution over a separate
 * X connection, and then ask for the monitors anew.
 */
#include "platform/system/windows.hpp"
#include <gtest/gtest.h>
#include <xcb/randr.h>
#include <algorithm>
#include <ranges>
#include "platform/system/desktop.hpp"
#include "platform/system/linux/x_connection.hpp"
#include "platform/system/monitors.hpp"
#include "platform/system/png_pictures.hpp"
#include "platform/system/process_snapshot.hpp"
#include "platform/system/window_icon.hpp"
#include "support/display.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

using test::OwnWindow;
using test::serve_until;

class Windows : public testing::Test {
protected:
    void SetUp() override { test::use_desktop(); }

    // A window that isn't found gives a default DesktopWindow, so the conditions below can ask for
    // a state without first checking that the window is known.
    static DesktopWindow look(const OwnWindow& window) { return find_window(window.id()).value_or(DesktopWindow{}); }
    static bool in_front(const OwnWindow& window) { return active_window() == window.id() && look(window).visible; }
};

TEST_F(Windows, AreListedFromTheTopDown) {
    const OwnWindow lower("下面的窗口"), upper("Upper");
    ASSERT_TRUE(serve_until([&] { return in_front(upper) && look(lower).visible; }));

    const auto listed = list_windows();
    ASSERT_TRUE(listed);
    std::vector<std::string> titles;
    for (const DesktopWindow& window : *listed)
        if (window.pid == own_process_id()) titles.push_back(window.title);
    EXPECT_EQ(titles, (std::vector<std::string>{"Upper", "下面的窗口"}));

    const DesktopWindow found = look(upper);
    EXPECT_EQ(found.pid, own_process_id());
    EXPECT_FALSE(found.minimized || found.full_screen);
    // GTK's own answer is the measure here, as the window manager chooses where the window goes.
    int x = 0, y = 0;
    ::gdk_window_get_origin(::gtk_widget_get_window(GTK_WIDGET(upper.get())), &x, &y);
    EXPECT_EQ(found.bounds, (Bounds{x, y, 300, 200}));
}

TEST_F(Windows, TellWhatBecomesOfThem) {
    const OwnWindow window("Changing");
    ASSERT_TRUE(serve_until([&] { return in_front(window); }));
    ::gtk_window_fullscreen(window.get());
    EXPECT_TRUE(serve_until([&] { return look(window).full_screen; }));
    EXPECT_EQ(look(window).bounds, list_monitors()->front().bounds);
    EXPECT_TRUE(is_d3d_fullscreen_active());
    ::gtk_window_unfullscreen(window.get());
    EXPECT_TRUE(serve_until([&] { return !look(window).full_screen; }));
    EXPECT_FALSE(is_d3d_fullscreen_active());
    ::gtk_window_iconify(window.get());
    EXPECT_TRUE(serve_until([&] { return look(window).minimized; }));
    // A minimised window still counts as visible; a hidden one, as in the test below, doesn't.
    EXPECT_TRUE(look(window).visible);
    EXPECT_EQ(find_window(1), std::nullopt);

    EXPECT_FALSE(look(window).belongs_to_desktop);
    ::gdk_window_set_type_hint(::gtk_widget_get_window(GTK_WIDGET(window.get())), GDK_WINDOW_TYPE_HINT_DOCK);
    EXPECT_TRUE(serve_until([&] { return look(window).belongs_to_desktop; }));
}

TEST_F(Windows, ComeBackToTheFront) {
    const OwnWindow window("Wanted"), other("Other");
    struct Case {
        const char* name;
        std::function<void()> put_away;
        std::function<bool()> is_away;
    };
    const Case cases[] = {
        {"covered", [&] { ::gtk_window_present(other.get()); }, [&] { return in_front(other); }},
        {"minimised", [&] { ::gtk_window_iconify(window.get()); }, [&] { return look(window).minimized; }},
        {"hidden", [&] { ::gtk_widget_hide(GTK_WIDGET(window.get())); }, [&] { return !look(window).visible; }},
    };
    for (const Case& c : cases) {
        ASSERT_TRUE(serve_until([&] { return look(window).visible && look(other).visible; })) << c.name;
        c.put_away();
        ::gdk_display_sync(::gdk_display_get_default());
        // Without this wait, the window could still be in front from before, and the check after
        // restoring would pass too early.
        ASSERT_TRUE(serve_until(c.is_away)) << c.name;
        EXPECT_TRUE(restore_and_focus(window.id())) << c.name;
        EXPECT_TRUE(serve_until([&] { return in_front(window) && !look(window).minimized; })) << c.name;
    }
    EXPECT_EQ(restore_and_focus(1).error().cause(), "not_found");
}

TEST_F(Windows, HaveTheIconOfTheirProgram) {
    const OwnWindow window("With an icon");
    GList* icons = nullptr;
    // Three sizes in different colours, so that the colour tells which one was taken. For 32 dots
    // it must be the one of 64, not the nearer 16 or the largest, and it must come out scaled to
    // 32 by 32.
    for (const auto& [size, colour] : {std::pair(16, 0xff0000ffu), std::pair(64, 0x1f4f9f80u), std::pair(128, 0u)}) {
        GdkPixbuf* const icon = ::gdk_pixbuf_new(GDK_COLORSPACE_RGB, true, 8, size, size);
        ::gdk_pixbuf_fill(icon, colour);
        icons = ::g_list_append(icons, icon);
    }
    ::gtk_window_set_icon_list(window.get(), icons);
    ::g_list_free_full(icons, ::g_object_unref);
    // Until then it has the one that some window managers give to all.
    const std::vector<std::uint8_t> next_larger{0x1f, 0x4f, 0x9f, 0x80};
    EXPECT_TRUE(serve_until([&] {
        const auto file = window_icon(window.id(), 32);
        // An icon that isn't there yet gives an empty picture, so the condition just fails and is
        // tried again.
        const RgbaPicture icon = file ? read_png(*file).value() : RgbaPicture();
        return icon.width == 32 && icon.height == 32 &&
               std::ranges::equal(icon.pixels | std::views::take(4), next_larger);
    }));
    EXPECT_TRUE(look(window).has_icon);
    EXPECT_EQ(window_icon(1, 32).error().text(), "application_icon_source_unavailable");
}

TEST_F(Windows, NeedADisplay) {
    const test::Variable none("DISPLAY", std::nullopt);
    EXPECT_EQ(list_windows().error().cause(), "no_display");
    EXPECT_EQ(list_monitors().error().cause(), "no_display");
    EXPECT_EQ(active_window(), std::nullopt);
}

TEST_F(Windows, LieOnMonitors) {
    const auto monitors = list_monitors();
    ASSERT_TRUE(monitors);
    ASSERT_EQ(monitors->size(), 1u);
    EXPECT_EQ(monitors->front().bounds, (Bounds{0, 0, 1280, 800}));
    EXPECT_EQ(monitors->front().work_area, monitors->front().bounds);
    EXPECT_TRUE(monitors->front().primary);
    EXPECT_EQ(monitors->front().scale, 1);
    EXPECT_EQ(monitors->front().refresh_hz, std::nullopt) << "a virtual one has none";
}

// As a monitor has it: 83.5 MHz for 1680 by 831 dots, the margins included
void give_screen_a_mode() {
    const XConnection display = XConnection::open().value();
    xcb_connection_t* const to = display.get();
    const std::string_view name = "test";
    const xcb_randr_mode_info_t info{.width = 1280,
                                     .height = 800,
                                     .dot_clock = 83'500'000,
                                     .hsync_start = 1352,
                                     .hsync_end = 1480,
                                     .htotal = 1680,
                                     .vsync_start = 803,
                                     .vsync_end = 809,
                                     .vtotal = 831,
                                     .name_len = 4};
    const Reply<xcb_randr_create_mode_reply_t> mode(
        ::xcb_randr_create_mode_reply(to, ::xcb_randr_create_mode(to, display.root(), info, 4, name.data()), nullptr));
    // The timestamp in this reply is sent back with the new configuration, since the server
    // refuses one that rests on outdated resources.
    const Reply<xcb_randr_get_screen_resources_current_reply_t> resources(
        ::xcb_randr_get_screen_resources_current_reply(to, ::xcb_randr_get_screen_resources_current(to, display.root()),
                                                       nullptr));
    // If this fails, only this function ends; the test that called it goes on.
    ASSERT_TRUE(mode && resources && resources->num_outputs && resources->num_crtcs);
    const xcb_randr_output_t output = ::xcb_randr_get_screen_resources_current_outputs(resources.get())[0];
    const xcb_randr_crtc_t crtc = ::xcb_randr_get_screen_resources_current_crtcs(resources.get())[0];
    ::xcb_randr_add_output_mode(to, output, mode->mode);
    // A mode has to belong to an output before a CRTC can show it there, so the order of these two
    // requests counts.
    const Reply<xcb_randr_set_crtc_config_reply_t> done(::xcb_randr_set_crtc_config_reply(
        to, ::xcb_randr_set_crtc_config(to, crtc, 0, resources->config_timestamp, 0, 0, mode->mode, 1, 1, &output),
        nullptr));
    ASSERT_TRUE(done);
    EXPECT_EQ(done->status, 0);
}

TEST(Monitors, TellHowOftenTheyDraw) {
    const test::Display display(1280, 800);
    const test::Variable name("DISPLAY", display.name());
    EXPECT_FALSE(list_monitors()->front().refresh_hz);
    give_screen_a_mode();
    // 83'500'000 / (1680 * 831) = 59.81, told as 60. The margins count: 1280 by 800 alone would
    // give 81.5.
    EXPECT_EQ(list_monitors()->front().refresh_hz, 60);
}

// The program that keeps the desktop's settings for all toolkits.
class SettingsKeeper {
public:
    explicit SettingsKeeper(std::string_view settings) {
        // This window is never shown. It only carries the settings as a property and owns the
        // selection by which others find it.
        const xcb_window_t window = ::xcb_generate_id(display_.get());
        ::xcb_create_window(display_.get(), 0, window, display_.root(), 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY,
                            XCB_COPY_FROM_PARENT, 0, nullptr);
        const auto atoms = display_.atoms(std::array{"_XSETTINGS_S0", "_XSETTINGS_SETTINGS"});
        ::xcb_change_property(display_.get(), XCB_PROP_MODE_REPLACE, window, atoms[1], atoms[1], 8,
                              static_cast<std::uint32_t>(settings.size()), settings.data());
        ::xcb_set_selection_owner(display_.get(), window, atoms[0], XCB_CURRENT_TIME);
        display_.finish();
    }

private:
    // The server drops the window and the selection with this connection, so the settings last as
    // long as the keeper.
    XConnection display_ = XConnection::open().value();
};

TEST(Monitors, AreScaledAsTheDesktopSays) {
    const test::Display display;
    // With GDK_SCALE unset, the scale has to come from the desktop's settings.
    const test::Variable name("DISPLAY", display.name()), scale("GDK_SCALE", std::nullopt);
    EXPECT_EQ(list_monitors()->front().scale, 1);
    using namespace std::string_view_literals;
    // The zeros are part of the data, so the text needs its sv ending: taken as a plain C string,
    // it would end at the first byte. Two other settings stand before the scaling factor, and a
    // reader has to step over them.
    const SettingsKeeper keeper(
        "\0\0\0\0\5\0\0\0\3\0\0\0"
        "\1\0\5\0Theme\0\0\0\1\0\0\0\3\0\0\0abc\0"
        "\2\0\4\0Tint\1\0\0\0\1\1\2\2\3\3\4\4"
        "\0\0\27\0Gdk/WindowScalingFactor\0\1\0\0\0\2\0\0\0"sv);
    EXPECT_EQ(list_monitors()->front().scale, 2);
}

// As "Large text" does, and most desktops for every screen that has many pixels
TEST(Monitors, AreScaledWithTextsAsFarAsAWholePageHasRoom) {
    struct Case {
        int width, height;
        const char* dpi;
        const char* pixels;
        double expected;
    };
    // The scale is dpi / 96, at least 1, and only as large as leaves 1280 by 720 for a page. On
    // 1920 by 1080, 120 / 96 = 1.25 fits, 192 / 96 = 2 is cut to 1.5, since 1920 / 1.5 = 1280, and
    // 72 / 96 = 0.75 becomes 1. GDK_SCALE isn't cut: "2" holds even on 1280 by 720.
    const Case cases[] = {{1920, 1080, "96", {}, 1},  {1920, 1080, "120", {}, 1.25}, {1920, 1080, "192", {}, 1.5},
                          {2560, 1440, "192", {}, 2}, {1280, 720, "144", {}, 1},     {1280, 720, "144", "2", 2},
                          {1920, 1080, "72", {}, 1}};
    for (const Case& c : cases) {
        const test::Display display(c.width, c.height);
        const test::Variable name("DISPLAY", display.name()),
            scale("GDK_SCALE", c.pixels ? std::optional<std::string>(c.pixels) : std::nullopt),
            texts("GDK_DPI_SCALE", std::nullopt);
        {
            // The text is put on the root window, which isn't this client's own, so it stays when
            // the connection closes at the end of the block.
            const XConnection to = XConnection::open().value();
            const std::string resources = fmt::format("Xft.antialias:\t1\nXft.dpi:\t{}\n", c.dpi);
            ::xcb_change_property(to.get(), XCB_PROP_MODE_REPLACE, to.root(), XCB_ATOM_RESOURCE_MANAGER,
                                  XCB_ATOM_STRING, 8, static_cast<std::uint32_t>(resources.size()), resources.data());
            to.finish();
        }
        EXPECT_DOUBLE_EQ(list_monitors()->front().scale, c.expected) << c.width << " at " << c.dpi;
    }
}

TEST(Monitors, AreFoundForARectangle) {
    const std::vector<Monitor> monitors{{.name = "left", .bounds = {0, 0, 1000, 800}},
                                        {.name = "right", .bounds = {1000, 0, 1000, 800}}};
    struct Case {
        Bounds bounds;
        const char* expected;
    };
    // The largest shared area decides: from 900 to 1200, 100 dots lie left and 200 right. A
    // rectangle that touches neither, even an empty one, goes to the nearest, so x = 2500 belongs
    // to the right.
    const Case cases[] = {{{900, 0, 300, 100}, "right"}, {{700, 0, 400, 100}, "left"}, {{2500, 100, 10, 10}, "right"},
                          {{-900, 100, 10, 10}, "left"}, {{1500, 900, 0, 0}, "right"}, {{100, -500, 10, 10}, "left"}};
    for (const Case& c : cases) EXPECT_EQ(monitor_for(monitors, c.bounds).name, c.expected) << c.bounds.x;
}

}
}
