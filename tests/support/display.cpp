/*
 * Runs an Xvfb server, an openbox window manager and, on request, a picom compositor as child
 * processes, and plays the user over an X connection of its own. The constructor starts server,
 * manager and connection in this order and tries again until the manager is seen to keep track of
 * windows. The same connection then sends faked input, reads pixels and watches for the
 * compositor. The end goes the other way round: compositor, connection, manager, server.
 */
#include "support/display.hpp"
#include <X11/Xatom.h>
#include <X11/Xutil.h>
#include <X11/extensions/XTest.h>
#include <X11/extensions/Xrandr.h>
#include <fcntl.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>
#include <csignal>
#include <fstream>
#include <optional>
#include <stdexcept>
#include <vector>
#include "base/core/atomic_file.hpp"
#include "base/core/hashing.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::test {

namespace {
// Starts a program that writes a line when it is ready, and returns its process and that line.
std::pair<int, std::string> start(const std::vector<std::string>& command) {
    std::vector<char*> arguments;
    for (const std::string& argument : command) arguments.push_back(const_cast<char*>(argument.c_str()));
    arguments.push_back(nullptr);

    int ready[2];
    // O_CLOEXEC keeps both ends out of the started program. The copy that dup2 makes as its
    // standard output has no such flag and stays open.
    if (pipe2(ready, O_CLOEXEC) != 0) throw std::runtime_error("no pipe");
    int process = fork();
    if (process == 0) {
        // Survives exec, and acts when the thread that forked ends, so a display must be made on a
        // thread that outlives it.
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        // The reading end is closed after the first line. An ignored signal stays ignored after
        // exec, so later output can't kill the program.
        signal(SIGPIPE, SIG_IGN);
        dup2(ready[1], 1);
        dup2(open("/dev/null", O_RDWR), 2);
        execvp(arguments[0], arguments.data());
        _exit(127);
    }
    // While this end was open here, a child that failed would never bring the read loop below to
    // its end.
    close(ready[1]);
    std::string line;
    char next = 0;
    while (read(ready[0], &next, 1) == 1 && next != '\n') line += next;
    close(ready[0]);
    if (next != '\n') throw std::runtime_error("could not start " + command[0]);
    return {process, line};
}

// Waits until the process is gone, so no zombie stays, and leaves 0 to say so. It must not be 0
// before: kill would then signal the whole process group.
void end(int& process, int signal) {
    kill(process, signal);
    waitpid(std::exchange(process, 0), nullptr, 0);
}

// "(openbox) S" while it sleeps; "T" is stopped, "Z" has ended.
std::string state_of(int process) {
    std::ifstream file(fmt::format("/proc/{}/stat", process));
    std::string number, name, state;
    file >> number >> name >> state;
    return name + " " + state;
}

// To all displays of this process, for whatever is started from here. Without it every user of this machine could use
// them, and have their window manager start programs as this one.
const fs::path& key() {
    // Made once, at the first call, and before the file that lies in it; it stays until the
    // program ends.
    static const TemporaryFolder folder;
    static const fs::path file = [] {
        // The length is given because the text has zero bytes in it, where it would otherwise end.
        constexpr std::string_view for_any_display("\xff\xff\0\0\0\0\0\x12MIT-MAGIC-COOKIE-1\0\x10", 28);
        const fs::path path = folder.path() / "key";
        replace_file(path, std::string(for_any_display) + random_bytes(16), {.only_owner = true}).value();
        ::setenv("XAUTHORITY", path.c_str(), 1);
        return path;
    }();
    return file;
}

::Display* x11(void* connection) { return static_cast<::Display*>(connection); }

// The windows that the window manager looks after; nothing while it hasn't told of any yet.
std::optional<unsigned long> managed_windows(::Display* display) {
    // Stays None if the root window has no such property, which tells "not yet" from a list with 0
    // windows.
    Atom type = None;
    int format = 0;
    unsigned long count = 0, more = 0;
    unsigned char* list = nullptr;
    XGetWindowProperty(display, DefaultRootWindow(display), XInternAtom(display, "_NET_CLIENT_LIST", False), 0, 100,
                       False, XA_WINDOW, &type, &format, &count, &more, &list);
    if (list) XFree(list);
    return type == None ? std::nullopt : std::optional(count);
}
}

// A window manager may sleep over what it has received. Nothing wakes it then, and another one is quickly there.
Display::Display(int width, int height) {
    constexpr int most_tries = 3;
    // A failed try ends both processes before the next one. That matters after the last too, as no
    // destructor runs when a constructor throws.
    for (int tries = 0; tries < most_tries; ++tries) {
        open(width, height);
        if (has_window_manager()) return;
        close();
    }
    throw std::runtime_error("no window manager");
}

Display::~Display() {
    // Has to come first, since it watches over the connection whether the compositor has gone.
    stop_compositor();
    close();
}

void Display::open(int width, int height) {
    std::string screen = std::to_string(width) + "x" + std::to_string(height) + "x24";
    // Xvfb looks for a free display number itself and writes it to descriptor 1, which is the line
    // that start waits for. The call of key() also sets XAUTHORITY, which the manager and
    // XOpenDisplay need next.
    std::tie(server_, name_) =
        start({"Xvfb", "-displayfd", "1", "-nolisten", "tcp", "-auth", key(), "-screen", "0", screen});
    name_.insert(0, ":");
    manager_ = start({"env", "DISPLAY=" + name_, "openbox", "--startup", "echo ready"}).first;
    connection_ = XOpenDisplay(name_.c_str());
}

void Display::close() {
    if (connection_) XCloseDisplay(x11(std::exchange(connection_, nullptr)));
    end(manager_, SIGKILL);  // it may hear nothing else
    end(server_, SIGTERM);
}

const std::string& Display::name() const {
    was_asked_for = true;
    return name_;
}

void Display::move_pointer(int x, int y) {
    XTestFakeMotionEvent(x11(connection_), 0, x, y, CurrentTime);
    // Returns when the server has handled the event; the program under the pointer may still be
    // behind.
    XSync(x11(connection_), False);
}

void Display::press(unsigned button) {
    XTestFakeButtonEvent(x11(connection_), button, True, CurrentTime);
    XSync(x11(connection_), False);
}

void Display::release(unsigned button) {
    XTestFakeButtonEvent(x11(connection_), button, False, CurrentTime);
    XSync(x11(connection_), False);
}

void Display::click(int x, int y, unsigned button) {
    move_pointer(x, y);
    press(button);
    release(button);
}

void Display::press_key(unsigned long symbol) {
    XTestFakeKeyEvent(x11(connection_), XKeysymToKeycode(x11(connection_), symbol), True, CurrentTime);
    XSync(x11(connection_), False);
}

void Display::release_key(unsigned long symbol) {
    XTestFakeKeyEvent(x11(connection_), XKeysymToKeycode(x11(connection_), symbol), False, CurrentTime);
    XSync(x11(connection_), False);
}

void Display::use_keyboard_layout(const std::string& name) {
    const std::string choose = "setxkbmap -display " + name_ + " " + name;
    if (std::system(choose.c_str()) != 0) throw std::runtime_error("no keyboard layout " + name);
    // Xlib keeps its own key table until it is told of a change, and nobody reads events here.
    // Without this made-up notice press_key would go on with the codes of the old layout.
    XMappingEvent changed{};
    changed.type = MappingNotify;
    changed.display = x11(connection_);
    changed.request = MappingKeyboard;
    XRefreshKeyboardMapping(&changed);
}

bool Display::grab_keyboard() {
    // Fails if another client holds the keyboard. Nothing here gives it back, so it is held until
    // the connection closes.
    return XGrabKeyboard(x11(connection_), DefaultRootWindow(x11(connection_)), False, GrabModeAsync, GrabModeAsync,
                         CurrentTime) == GrabSuccess;
}

void Display::become(int width, int height) {
    ::Display* display = x11(connection_);
    const ::Window root = DefaultRootWindow(display);
    XRRScreenResources* screen = XRRGetScreenResourcesCurrent(display, root);
    const RRCrtc picture = screen->crtcs[0];
    std::string name = std::to_string(width) + "x" + std::to_string(height);
    XRRModeInfo mode{};
    mode.width = mode.hTotal = unsigned(width);
    mode.height = mode.vTotal = unsigned(height);
    // Gives 60 pictures a second: 1024 x 768 needs 60 * 1024 * 768 = 47185920 pixels a second.
    mode.dotClock = 60ul * mode.width * mode.height;
    mode.name = name.data();
    mode.nameLength = unsigned(name.size());
    const RRMode made = XRRCreateMode(display, root, &mode);
    XRRAddOutputMode(display, screen->outputs[0], made);
    // The picture is switched off first, because the server refuses a screen that is smaller than
    // what is shown on it. It comes back with the new mode once the size fits.
    XRRSetCrtcConfig(display, screen, picture, CurrentTime, 0, 0, None, RR_Rotate_0, nullptr, 0);
    XRRSetScreenSize(display, root, width, height, width / 4, height / 4);
    XRRSetCrtcConfig(display, screen, picture, CurrentTime, 0, 0, made, RR_Rotate_0, screen->outputs, 1);
    XRRFreeScreenResources(screen);
    XSync(display, False);
}

std::uint32_t Display::colour_at(int x, int y) {
    XImage* image = XGetImage(x11(connection_), DefaultRootWindow(x11(connection_)), x, y, 1, 1, AllPlanes, ZPixmap);
    const auto colour = static_cast<std::uint32_t>(XGetPixel(image, 0, 0) & 0xFFFFFF);
    XDestroyImage(image);
    return colour;
}

void Display::start_compositor() {
    // The empty line satisfies start at once, and exec lets picom take over the shell's process,
    // so that compositor_ is picom itself. Whether it works is found out by the wait below.
    const std::string command = "echo; exec picom --backend xrender --config /dev/null";
    compositor_ = start({"env", "DISPLAY=" + name_, "sh", "-c", command}).first;
    wait_for_compositor(true);
}

void Display::stop_compositor() {
    if (!compositor_) return;  // the test failed before it was started
    end(compositor_, SIGTERM);
    wait_for_compositor(false);
}

// It says that it is ready a little early. What it reads of a new window until then it only looks at with the next
// event, which may never come.
bool Display::has_window_manager() {
    ::Display* display = x11(connection_);
    const Window trial = XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 1, 1, 0, 0, 0);
    XMapWindow(display, trial);
    const auto manages = [&](unsigned long windows) {
        int place = 0;
        const auto is_so = [&] {
            if (managed_windows(display) == windows) return true;
            // Goes to 1, 0, 1 and so on, so each try is a real move that gives the manager
            // something to wake up for. When 0 windows are expected, the trial window is already
            // destroyed.
            if (windows) XMoveWindow(display, trial, ++place % 2, 0);
            XSync(display, False);
            return false;
        };
        if (eventually(is_so, 10s)) return true;
        const auto managed = managed_windows(display);
        fmt::print(stderr, "Display {} is given up: _NET_CLIENT_LIST should have {} windows and has {}; {}\n", name_,
                   windows, managed ? std::to_string(*managed) : "none yet", state_of(manager_));
        return false;
    };
    // Both steps must be seen, the window coming and going, so that a test begins with an empty
    // list.
    if (!manages(1)) return false;
    XDestroyWindow(display, trial);
    return manages(0);
}

void Display::wait_for_compositor(bool there) {
    // A compositor owns this selection while it runs, and the server takes it away when its
    // connection ends, so one check serves for start and stop.
    const Atom compositor = XInternAtom(x11(connection_), "_NET_WM_CM_S0", False);
    const auto is_there = [&] { return XGetSelectionOwner(x11(connection_), compositor) != None; };
    if (!eventually([&] { return is_there() == there; })) throw std::runtime_error("no compositor");
}

}
