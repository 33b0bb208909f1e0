/*
 * Loads the installer library with dlopen and drives it as an installer does: each call pushes its
 * arguments on a linked stack of UTF-16 texts and checks that the library pops exactly those. The
 * library finds the windows by the handles in these texts and changes how they look and behave.
 * The tests then send messages, let time pass and read single pixels of what the windows print
 * into a cairo surface. Windows and desktop settings are shared between test and library, so the
 * fixture sets the desktop back and destroys its main window for each test.
 */
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <cstdlib>
#include <cstring>
#include "plugin/exports.hpp"
#include "plugin/spring.hpp"
#include "support/surroundings.hpp"
#include "windows/windows.hpp"

// An installer loads the library by its file, calls it by names, and the tester looks at the pictures.
namespace tarnivel::installer {
namespace {

using Kind = Window::Kind;

struct Installer : testing::Test {
    // Tests change the work area and the animation setting, and the next one must not inherit
    // that. Members come first, so the main window already exists here.
    Installer() { desktop() = {}; }
    ~Installer() override { window.destroy(); }

    // The arguments in the order in which the library takes them
    void call(const char* name, const std::vector<std::string>& arguments) {
        // Loaded once and kept for all tests in the process. RTLD_NOW resolves the library's
        // functions at once, so a missing one is reported here rather than in the middle of a
        // test.
        static void* const library = ::dlopen(TN_INSTALLER_GRAPHICS, RTLD_NOW);
        // A failed ASSERT leaves only this function, and the calling test goes on.
        ASSERT_TRUE(library) << ::dlerror();
        const auto function = reinterpret_cast<InstallerCall*>(::dlsym(library, name));
        ASSERT_TRUE(function) << name;
        // Marks the bottom of the stack. It isn't from malloc, so the library must neither take
        // nor free it.
        Argument below{};
        Argument* top = &below;
        // Pushed from the last to the first, so that the first argument lies on top and is popped
        // first.
        for (std::size_t i = arguments.size(); i-- > 0;) {
            // Each char becomes one UTF-16 unit, which is right for ASCII only.
            const std::u16string text(arguments[i].begin(), arguments[i].end());
            // Room for the link, two bytes for each unit and two for the closing zero: with
            // pointers of 8 bytes, "900" takes 8 + 6 + 2 = 16.
            auto* argument = static_cast<Argument*>(std::malloc(sizeof(Argument*) + 2 * text.size() + 2));
            argument->next = top;
            std::memcpy(argument->text, text.c_str(), 2 * text.size() + 2);
            top = argument;
        }
        function(nullptr, 1024, nullptr, &top, nullptr);
        EXPECT_EQ(top, &below) << name << " takes its own arguments and no others";
    }

    // Decimal, whereas FramesStayOnTheDesktop writes its handle in hexadecimal: the library has to
    // read both.
    static std::string text(const Window& window) { return std::to_string(window.handle()); }

    // A picture of one moment. It doesn't follow the window, so the tests draw anew after each
    // change.
    struct Drawn {
        cairo_surface_t* surface;
        // A new ARGB32 surface is all zero, so a pixel that the window leaves out reads as 0,
        // which differs from opaque black.
        explicit Drawn(Window& window)
            : surface(
                  cairo_image_surface_create(CAIRO_FORMAT_ARGB32, window.client().width(), window.client().height())) {
            cairo_t* canvas = cairo_create(surface);
            window.print(canvas);
            cairo_destroy(canvas);
            // Cairo asks for this before the pixels are read directly.
            cairo_surface_flush(surface);
        }
        ~Drawn() { cairo_surface_destroy(surface); }
        // A copy would destroy the same surface twice.
        Drawn(const Drawn&) = delete;

        // The place must lie within the client area, as nothing checks it. The result reads
        // 0xAARRGGBB.
        std::uint32_t at(int x, int y) const {
            std::uint32_t colour = 0;
            std::memcpy(&colour,
                        cairo_image_surface_get_data(surface) + y * cairo_image_surface_get_stride(surface) + 4 * x, 4);
            return colour;
        }
        // Whether a part holds more than dark grounds
        bool has_bright(const Rect& part) const {
            // Looks at the blue byte alone, which is enough for greys: grounds such as 0x11 or
            // 0x34 stay below the limit and light text exceeds it. Pure red has no blue and
            // doesn't count.
            for (int y = part.top; y < part.bottom; ++y)
                for (int x = part.left; x < part.right; ++x)
                    if ((at(x, y) & 0xFF) > 0x90) return true;
            return false;
        }
    };

    Window& add(Kind kind, const Rect& place, std::string name = "", bool visible = true) {
        return Window::create(
            {.kind = kind, .parent = window.handle(), .place = place, .text = std::move(name), .visible = visible});
    }

    // Exists before the members of derived fixtures, which name it as their parent.
    Window& window = Window::create({.place = {0, 0, 600, 400}});
};

TEST_F(Installer, FramesStayOnTheDesktop) {
    struct Case {
        const char* name;
        std::optional<Rect> area;
        int x, y;
        Rect expected;
    };
    // A Rect holds edges, not sizes. Beyond the right, the frame of 900 by 600 moves back to 1920
    // - 900 = 1020 and 1040 - 600 = 440. If it's larger than the area, the left and upper edges
    // win: it starts at 10, 20 and sticks out at the other side. Without an area it stays where it
    // was.
    const Case cases[] = {
        {"where it was", Rect{0, 0, 1920, 1040}, 100, 50, {100, 50, 1000, 650}},
        {"beyond the right", Rect{0, 0, 1920, 1040}, 2020, 900, {1020, 440, 1920, 1040}},
        {"larger than the desktop", Rect{10, 20, 800, 500}, 300, 300, {10, 20, 910, 620}},
        {"no desktop known", std::nullopt, 5000, -10, {5000, -10, 5900, 590}},
    };
    for (const Case& c : cases) {
        desktop().work_area = c.area;
        window.set_place(Rect{0, 0, 10, 10}.moved(c.x, c.y));
        call("ResizeFrame", {fmt::format("{:#x}", window.handle()), "900", "600", "20"});
        EXPECT_EQ(window.place(), c.expected) << c.name;
    }
    const Drawn drawn(window);
    EXPECT_EQ(drawn.at(0, 0), 0u) << "round corners";
    EXPECT_NE(drawn.at(20, 0), 0u);

    // A handle that can't be read must not keep a function from popping all its arguments, 4, 17
    // or 2 of them, else the installer's stack would be out of step. The check is in call.
    for (const char* name : {"ResizeFrame", "StyleButton", "StyleLogo", "StyleOptions", "UpdateOptions"})
        call(name, std::vector<std::string>(std::string_view(name) == "ResizeFrame"    ? 4
                                            : std::string_view(name) == "StyleOptions" ? 17
                                                                                       : 2,
                                            "no window"));
}

TEST_F(Installer, ButtonsShowWhatTheyAreAndHowTheyStand) {
    struct Case {
        const char* word;
        std::uint32_t ground, hovered, pushed;  // left of the text
    };
    // Upper and lower case count: "primary" has a light ground, "Primary" a dark one.
    const Case cases[] = {
        {"primary", 0xFFF2F2F2, 0xFFFFFFFF, 0xFFD5D5D5},    {"Primary", 0xFF303030, 0xFF3C3C3C, 0xFF292929},
        {"disclosure", 0xFF111111, 0xFF222222, 0xFF303030}, {"close", 0xFF111111, 0xFF222222, 0xFF303030},
        {"checkbox", 0xFF222222, 0xFF2D2D2D, 0xFF2D2D2D},   {"reset", 0xFF222222, 0xFF2D2D2D, 0xFF343434},
        {"link", 0xFF111111, 0xFF2D2D2D, 0xFF343434},       {"path", 0xFF111111, 0xFF111111, 0xFF111111}};
    for (const Case& c : cases) {
        Window& button = add(Kind::button, {0, 0, 200, 40}, "Go");
        call("StyleButton", {text(button), c.word});
        // The first style stays: a primary button keeps 0xFFF2F2F2 and doesn't turn to the
        // 0xFF111111 of close.
        call("StyleButton", {text(button), "close"});  // too late
        const auto ground = [&] { return Drawn(button).at(60, 20); };
        EXPECT_EQ(ground(), c.ground) << c.word;
        button.send({.message = Message::mouse_move});
        // Drawn prints the window whether or not it asked for that, so only this shows that the
        // button wants to be repainted.
        EXPECT_TRUE(button.invalid()) << c.word;
        EXPECT_EQ(ground(), c.hovered) << c.word;
        button.send({.message = Message::button_down});
        EXPECT_EQ(ground(), c.pushed) << c.word;
        button.send({.message = Message::button_up});
        // After the click the pointer is still over the button, so it has to leave before the
        // ground at rest can return.
        button.send({.message = Message::mouse_leave});
        EXPECT_EQ(ground(), c.ground) << c.word << ": a click leaves no mark on the ground";
        button.destroy();
    }

    Window& box =
        Window::create({.kind = Kind::check_box, .parent = window.handle(), .place = {0, 0, 200, 40}, .font = {}});
    call("StyleButton", {text(box), "checkbox"});
    // This pixel lies within the mark's square, which turns from dark to light when checked.
    EXPECT_EQ(Drawn(box).at(8, 20), 0xFF181818u);
    box.check(true);
    EXPECT_EQ(Drawn(box).at(8, 20), 0xFFF2F2F2u) << "also without a font";
}

TEST_F(Installer, OnlyTheKeyboardMarksADisclosure) {
    // Takes the focus away in between, so that the click starts from a toggle without the mark.
    Window& other = add(Kind::button, {0, 50, 100, 90});
    Window& toggle = add(Kind::check_box, {0, 0, 200, 40}, "Options");
    call("StyleButton", {text(toggle), "disclosure"});
    toggle.take_focus();
    EXPECT_EQ(Drawn(toggle).at(20, 20), 0xFF606060u);
    other.take_focus();
    toggle.send({.message = Message::button_down});
    toggle.send({.message = Message::button_up});
    EXPECT_EQ(Drawn(toggle).at(20, 20), 0xFF111111u);
}

TEST_F(Installer, AButtonMayCloseItsWindow) {
    Window& dialog = Window::create({.place = {0, 0, 300, 200}});
    // Kept by value, since dialog and button are gone once the click is handled and their
    // references must not be used.
    const WindowHandle handle = dialog.handle();
    Window& button = Window::create(
        {.kind = Kind::button, .parent = handle, .place = {0, 0, 40, 40}, .clicked = [&] { dialog.destroy(); }});
    call("StyleButton", {text(button), "close"});
    button.send({.message = Message::button_down});
    // The click destroys the dialog while the library is still handling this message for its
    // button, so the library may not touch the button afterwards.
    button.send({.message = Message::button_up});
    EXPECT_FALSE(Window::find(handle));
}

// Lays out a small installer page with a toggle, a hidden panel, a header of logo and title, and
// one window that shows only while the options are closed. The windows are members, so they exist
// before the constructor styles them.
struct InstallerOptions : Installer {
    InstallerOptions() {
        // One plain colour that nothing else on the page has, by which logo_top finds the logo.
        cairo_surface_t* const red = cairo_image_surface_create(CAIRO_FORMAT_RGB24, 8, 8);
        cairo_t* const canvas = cairo_create(red);
        cairo_set_source_rgb(canvas, 1, 0, 0);
        cairo_paint(canvas);
        cairo_destroy(canvas);
        cairo_surface_write_to_png(red, (folder.path() / "logo.png").c_str());
        cairo_surface_destroy(red);

        call("StyleButton", {text(toggle), "disclosure"});
        call("StyleButton", {text(option), "checkbox"});
        call("StyleLogo", {text(logo), (folder.path() / "logo.png").string()});
        std::vector<std::string> handles;
        for (const Window* each : {&window, &toggle, &panel, &inner, &logo, &title, &closed})
            handles.push_back(text(*each));
        // The library tells the windows apart by their place in the list. Seven handles, two zeros
        // for windows this page lacks and the option make ten, and resize fills up to the 17 that
        // StyleOptions takes.
        handles.insert(handles.end(), {"0", "0", text(option)});
        handles.resize(17, "0");
        call("StyleOptions", handles);
    }
    // Has the library follow the toggle's present state, gliding there or, with "0", at once.
    void update(const char* animated = "1") { call("UpdateOptions", {text(window), animated}); }
    // Where the logo's upper edge is drawn now
    int logo_top() {
        const Drawn drawn(window);
        // Column 300 runs through the middle of the logo, which spans 280 to 320. The result is -1
        // if no row is red.
        for (int y = 0; y < 400; ++y)
            if (drawn.at(300, y) == 0xFFFF0000) return y;
        return -1;
    }

    test::TemporaryFolder folder;
    // A click runs update, as an installer's own handler would. Tests that set the state with
    // check call update themselves.
    Window& toggle = Window::create({.kind = Kind::check_box,
                                     .parent = window.handle(),
                                     .place = {200, 350, 400, 390},
                                     .text = "Options",
                                     .clicked = [this] { update(); }});
    Window& panel = add(Kind::plain, {100, 150, 500, 340}, "", false);
    Window& inner = add(Kind::plain, {120, 170, 480, 250}, "", false);
    Window& logo = add(Kind::plain, {280, 20, 320, 60});
    Window& title = add(Kind::plain, {100, 70, 500, 100}, "Tarnivel");
    Window& closed = add(Kind::plain, {100, 300, 200, 320});
    Window& option = add(Kind::check_box, {130, 180, 300, 210}, "Start with the system");
};

TEST(Spring, OpensInThirteenFrames) {
    Spring spring{.opens = true};
    std::vector<double> positions;
    while (!spring.is_settled()) {
        // 15 ms a frame, so the whole way takes 13 * 15 = 195 ms. The first three positions are
        // those that the next test counts on.
        spring.step(0.015);
        positions.push_back(std::round(spring.position * 1000) / 1000);
    }
    ASSERT_EQ(positions.size(), 13u);
    positions.resize(3);
    EXPECT_EQ(positions, (std::vector{0.117, 0.327, 0.524}));
}

TEST_F(InstallerOptions, ComeWhileTheHeaderGlidesUp) {
    // The logo's window is hidden although logo_top finds the logo: the main window draws the
    // header itself, and so can move it.
    EXPECT_FALSE(option.is_visible() || logo.is_visible() || title.is_visible());
    EXPECT_TRUE(closed.is_visible());
    // Closed, the header sits 46 lower, and the spring's position takes that away: 46 * (1 -
    // 0.117) = 40.6 gives 41, and 46 * (1 - 0.327) = 30.96 gives 31.
    EXPECT_EQ(logo_top(), 20 + 46);

    toggle.send({.message = Message::button_down});
    toggle.send({.message = Message::button_up});
    EXPECT_FALSE(option.is_visible() || closed.is_visible());
    let_time_pass(15);
    EXPECT_EQ(logo_top(), 20 + 41) << "at 0.117";
    let_time_pass(15);
    EXPECT_EQ(logo_top(), 20 + 31) << "at 0.327";
    EXPECT_FALSE(Drawn(window).has_bright({160, 180, 300, 220}));
    let_time_pass(5 * 15);
    EXPECT_TRUE(Drawn(window).has_bright({160, 180, 300, 220})) << "the options grow brighter";
    // Frames so far: 2, then 5, now 5 more, so 12. The option's real window comes only with the
    // thirteenth, and until then the main window paints its picture.
    let_time_pass(5 * 15);
    EXPECT_FALSE(option.is_visible());
    let_time_pass(15);
    EXPECT_TRUE(option.is_visible()) << "after thirteen frames";
    EXPECT_EQ(logo_top(), 20);
    EXPECT_EQ(Drawn(window).at(110, 300), 0xFF222222u);

    // Back in the middle of the way, from where it is
    toggle.check(false);
    update();
    let_time_pass(30);
    const int half_way = logo_top();
    toggle.check(true);
    update();
    // No time has passed since half_way was read, so turning round must not make the logo jump.
    EXPECT_EQ(logo_top(), half_way);
    let_time_pass(1000);
    EXPECT_TRUE(option.is_visible());
}

TEST_F(InstallerOptions, ComeAtOnceForWhoWantsThat) {
    // No time passes in this whole test, so whatever is seen has come without a single frame.
    toggle.send({.message = Message::key_down, .value = space_key});
    toggle.send({.message = Message::key_up, .value = space_key});
    EXPECT_TRUE(option.is_visible()) << "by the keyboard";

    // The focus is put on a window that is about to be hidden, so that it has to move to the
    // toggle.
    option.take_focus();
    toggle.check(false);
    update("0");
    EXPECT_TRUE(closed.is_visible()) << "as the installer asks for it";
    EXPECT_TRUE(toggle.has_focus()) << "what is hidden can't keep the focus";

    // update still asks for the animation here, so only the desktop's setting can prevent it.
    desktop().animates = false;
    toggle.check(true);
    update();
    EXPECT_TRUE(option.is_visible()) << "as the desktop's settings say";
}

}
}
