#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <poll.h>
#include <unistd.h>
#include <cstdio>
#include <fstream>
#include <string>
#include <utility>

// Stands in for the game's window: a blue one that says what reaches it. It takes its place from its arguments (x, y,
// width, height) and each line of its standard input, "x y width height", moves it; with a width of 0 it takes the
// whole screen, and below that it is minimised. "picture width height file" makes it show the pixels in that file,
// three bytes each and blue first, and is answered by "drawn". It ends with its input.
namespace {

constexpr unsigned long blue = 0x1f4f9f;

struct Place {
    int x = 0, y = 0, width = 0, height = 0;
};

class GameWindow {
public:
    explicit GameWindow(const Place& place) : display_(XOpenDisplay(nullptr)) {
        window_ = XCreateSimpleWindow(display_, DefaultRootWindow(display_), place.x, place.y, unsigned(place.width),
                                      unsigned(place.height), 0, 0, blue);
        XStoreName(display_, window_, "League of Legends (TM) Client");
        const long pid = getpid();
        XChangeProperty(display_, window_, atom("_NET_WM_PID"), XA_CARDINAL, 32, PropModeReplace,
                        reinterpret_cast<const unsigned char*>(&pid), 1);
        // Like the game it has no frame, and stands where it says.
        const unsigned long undecorated[5] = {2, 0, 0, 0, 0};
        XChangeProperty(display_, window_, atom("_MOTIF_WM_HINTS"), atom("_MOTIF_WM_HINTS"), 32, PropModeReplace,
                        reinterpret_cast<const unsigned char*>(undecorated), 5);
        XSizeHints hints{};
        hints.flags = USPosition | USSize;
        XSetWMNormalHints(display_, window_, &hints);
        XSelectInput(display_, window_, ButtonPressMask | KeyPressMask | FocusChangeMask | StructureNotifyMask);
        XMapRaised(display_, window_);
        XFlush(display_);
    }

    int connection() const { return ConnectionNumber(display_); }

    void move(const Place& place) {
        if (std::exchange(fills_screen_, place.width == 0) != fills_screen_) fill_screen(fills_screen_);
        if (fills_screen_) return;
        if (place.width < 0) {
            XIconifyWindow(display_, window_, DefaultScreen(display_));
        } else {
            XMapWindow(display_, window_);  // where it is minimised, this brings it back
            XMoveResizeWindow(display_, window_, place.x, place.y, unsigned(place.width), unsigned(place.height));
        }
        XFlush(display_);
    }

    // As its background, so that the display draws it again by itself.
    void show(const char* file, unsigned width, unsigned height) {
        std::ifstream input(file, std::ios::binary);
        std::string pixels(std::size_t{4} * width * height, '\0');
        for (std::size_t at = 0; at < pixels.size(); at += 4) input.read(&pixels[at], 3);
        const int screen = DefaultScreen(display_);
        XImage* const image =
            XCreateImage(display_, DefaultVisual(display_, screen), unsigned(DefaultDepth(display_, screen)), ZPixmap,
                         0, pixels.data(), width, height, 32, 0);
        const Pixmap picture =
            XCreatePixmap(display_, window_, width, height, unsigned(DefaultDepth(display_, screen)));
        XPutImage(display_, picture, DefaultGC(display_, screen), image, 0, 0, 0, 0, width, height);
        image->data = nullptr;
        XDestroyImage(image);
        XSetWindowBackgroundPixmap(display_, window_, picture);
        XFreePixmap(display_, picture);
        XClearWindow(display_, window_);
        XSync(display_, False);
        std::puts("drawn");
        std::fflush(stdout);
    }

    void tell_events() {
        while (XPending(display_)) {
            XEvent event;
            XNextEvent(display_, &event);
            if (event.type == ButtonPress) std::printf("click %d %d\n", event.xbutton.x, event.xbutton.y);
            if (event.type == KeyPress) std::printf("key %s\n", XKeysymToString(XLookupKeysym(&event.xkey, 0)));
            if (event.type == MapNotify) std::puts("shown");
            if (event.type == FocusIn) std::puts("focused");
            if (event.type == FocusOut) std::puts("unfocused");
            std::fflush(stdout);
        }
    }

private:
    Atom atom(const char* name) const { return XInternAtom(display_, name, False); }

    void fill_screen(bool on) {
        XEvent event{};
        event.xclient.type = ClientMessage;
        event.xclient.window = window_;
        event.xclient.message_type = atom("_NET_WM_STATE");
        event.xclient.format = 32;
        event.xclient.data.l[0] = on ? 1 : 0;
        event.xclient.data.l[1] = long(atom("_NET_WM_STATE_FULLSCREEN"));
        XSendEvent(display_, DefaultRootWindow(display_), False, SubstructureNotifyMask | SubstructureRedirectMask,
                   &event);
        XFlush(display_);
    }

    Display* display_;
    Window window_;
    bool fills_screen_ = false;
};

// False at the end of the input.
bool follow_input(GameWindow& window, std::string& text) {
    char bytes[256];
    const ssize_t count = read(0, bytes, sizeof bytes);
    if (count <= 0) return false;
    text.append(bytes, std::size_t(count));
    for (std::size_t end; (end = text.find('\n')) != std::string::npos; text.erase(0, end + 1)) {
        Place place;
        unsigned width = 0, height = 0;
        char file[256];
        if (std::sscanf(text.c_str(), "picture %u %u %255[^\n]", &width, &height, file) == 3)
            window.show(file, width, height);
        if (std::sscanf(text.c_str(), "%d %d %d %d", &place.x, &place.y, &place.width, &place.height) == 4)
            window.move(place);
    }
    return true;
}

}

int main(int count, char** arguments) {
    if (count != 5) return 2;
    GameWindow window(
        {std::stoi(arguments[1]), std::stoi(arguments[2]), std::stoi(arguments[3]), std::stoi(arguments[4])});
    pollfd sources[] = {{0, POLLIN, 0}, {window.connection(), POLLIN, 0}};
    std::string input;
    do {
        window.tell_events();
        poll(sources, 2, -1);
    } while (!(sources[0].revents & (POLLIN | POLLHUP)) || follow_input(window, input));
}
