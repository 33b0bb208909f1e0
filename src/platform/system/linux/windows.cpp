/*
 * Lists and describes the desktop's windows through the X server, and brings one to the front.
 * Requests go out in batches before their replies are read, so that a long list doesn't cost a
 * round trip for each question: WindowQuestions asks in its constructor and reads in answers(),
 * and frames_of() climbs the window tree a level at a time for all clients together.
 * top_level_windows() sets the order, which describe() keeps while dropping windows that give no
 * answer. No connection outlives a call.
 */
#include "platform/system/windows.hpp"
#include <map>
#include "base/core/text.hpp"
#include "platform/system/linux/restore_request.hpp"
#include "platform/system/linux/x_connection.hpp"

namespace tarnivel {

namespace {

// An atom is the server's number for a name. They are looked up again for each connection.
struct Atoms {
    xcb_atom_t client_list, active_window, name, pid, state, hidden, full_screen, wm_state, client_leader, restore,
        frame_extents, type, type_desktop, type_dock, icon;

    explicit Atoms(const XConnection& display) {
        static constexpr const char* names[] = {"_NET_CLIENT_LIST",
                                                "_NET_ACTIVE_WINDOW",
                                                "_NET_WM_NAME",
                                                "_NET_WM_PID",
                                                "_NET_WM_STATE",
                                                "_NET_WM_STATE_HIDDEN",
                                                "_NET_WM_STATE_FULLSCREEN",
                                                "WM_STATE",
                                                "WM_CLIENT_LEADER",
                                                restore_request,
                                                "_NET_FRAME_EXTENTS",
                                                "_NET_WM_WINDOW_TYPE",
                                                "_NET_WM_WINDOW_TYPE_DESKTOP",
                                                "_NET_WM_WINDOW_TYPE_DOCK",
                                                "_NET_WM_ICON"};
        const auto found = display.atoms(names);
        // Paired with `names` by position alone: a new atom needs its name and its field at the
        // same place in both lists.
        xcb_atom_t* const fields[] = {&client_list,   &active_window, &name,         &pid,           &state,
                                      &hidden,        &full_screen,   &wm_state,     &client_leader, &restore,
                                      &frame_extents, &type,          &type_desktop, &type_dock,     &icon};
        for (std::size_t i = 0; i < found.size(); ++i) *fields[i] = found[i];
    }
};

// A value of WM_STATE, where 0 means withdrawn and 1 normal.
constexpr std::uint32_t iconic_state = 3;

// All that is asked about one window, sent before any answer is read.
class WindowQuestions {
public:
    // Sends the requests and keeps only their cookies. A cookie yields its reply once, so
    // answers() is to be called once for each object, with the same display.
    WindowQuestions(const XConnection& display, const Atoms& atoms, xcb_window_t window)
        : window_(window),
          attributes_(::xcb_get_window_attributes(display.get(), window)),
          geometry_(::xcb_get_geometry(display.get(), window)),
          place_(::xcb_translate_coordinates(display.get(), window, display.root(), 0, 0)),
          name_(ask_property(display, window, atoms.name)),
          old_name_(ask_property(display, window, XCB_ATOM_WM_NAME)),
          class_(ask_property(display, window, XCB_ATOM_WM_CLASS)),
          pid_(ask_property(display, window, atoms.pid)),
          state_(ask_property(display, window, atoms.state)),
          wm_state_(ask_property(display, window, atoms.wm_state)),
          leader_(ask_property(display, window, atoms.client_leader)),
          frame_(ask_property(display, window, atoms.frame_extents)),
          type_(ask_property(display, window, atoms.type)),
          // Whether there is one, not its many points
          icon_(::xcb_get_property(display.get(), false, window, atoms.icon, XCB_ATOM_CARDINAL, 0, 1)) {}

    // Nothing for windows that have gone and for those that aren't meant to be seen.
    std::optional<DesktopWindow> answers(const XConnection& display, const Atoms& atoms) const {
        xcb_connection_t* const to = display.get();
        // The replies are fetched before the first return below, even for a window that is then
        // left out: xcb would hold on to unclaimed ones until the connection closes.
        const Reply<xcb_get_window_attributes_reply_t> attributes(
            ::xcb_get_window_attributes_reply(to, attributes_, nullptr));
        const Reply<xcb_get_geometry_reply_t> geometry(::xcb_get_geometry_reply(to, geometry_, nullptr));
        const Reply<xcb_translate_coordinates_reply_t> place(::xcb_translate_coordinates_reply(to, place_, nullptr));
        const Property name(display, name_), old_name(display, old_name_), names(display, class_), pid(display, pid_);
        const Property state(display, state_), wm_state(display, wm_state_), leader(display, leader_),
            frame(display, frame_), type(display, type_), icon(display, icon_);
        // A missing reply means that the window has gone in the meantime. Input-only windows never
        // show anything.
        if (!attributes || !geometry || !place || attributes->_class == XCB_WINDOW_CLASS_INPUT_ONLY) return {};

        const auto holds = [](const Property& list, xcb_atom_t wanted) {
            return std::ranges::find(list.numbers(), wanted) != list.numbers().end();
        };
        DesktopWindow found{.id = window_, .pid = pid.number()};
        // _NET_WM_NAME is UTF-8 by definition; the older WM_NAME only counts where that is
        // missing.
        found.title = name.exists() ? repair_utf8(name.text()) : old_title(old_name);
        found.class_name = class_name(names.text());
        // The geometry's own x and y are relative to the parent, which may be a frame. The
        // position is therefore the one translated to the root, and only the size comes from the
        // geometry.
        found.bounds = {place->dst_x, place->dst_y, geometry->width, geometry->height};
        found.with_frame = with_frame(found.bounds, frame.numbers());
        // Either sign is enough: the iconic state or the hidden one.
        found.minimized = wm_state.number() == iconic_state || holds(state, atoms.hidden);
        // A managed window on another desktop isn't mapped either.
        found.managed = wm_state.number() != 0;
        found.drawn = attributes->map_state == XCB_MAP_STATE_VIEWABLE;
        // So a minimized window still counts as visible, though it isn't drawn.
        found.visible = found.drawn || found.managed;
        found.has_icon = icon.exists();
        found.full_screen = holds(state, atoms.full_screen);
        found.belongs_to_desktop = holds(type, atoms.type_desktop) || holds(type, atoms.type_dock);

        // Nothing a user could recognise it by: neither a title nor a process.
        const bool unknown = found.title.empty() && found.pid == 0;
        // Toolkits keep a tiny hidden window of the program's name that stands for all others.
        const bool stands_for_others = !found.visible && leader.number() == window_;
        if (unknown || stands_for_others) return {};
        return found;
    }

private:
    // Titles from before UTF-8 are Latin-1.
    static std::string old_title(const Property& name) {
        // Some programs put UTF-8 into a property marked as Latin-1, so text that is valid UTF-8
        // is kept as such.
        if (name.type() != XCB_ATOM_STRING || is_utf8(name.text())) return repair_utf8(name.text());
        std::string title;
        // Latin-1 bytes equal the first 256 Unicode characters: 0xE9 is U+00E9. Without the cast a
        // signed char would make it negative.
        for (const char c : name.text()) append_character(title, static_cast<unsigned char>(c));
        return title;
    }

    // The extents come as left, right, top, bottom. A window of 800 by 600 at 100, 100 with
    // extents 1, 1, 30, 1 becomes 802 by 631 at 99, 70. With fewer than four numbers the bounds
    // stay as they are.
    static Bounds with_frame(Bounds bounds, std::span<const std::uint32_t> extents) {
        if (extents.size() < 4) return bounds;
        const auto side = [&](std::size_t i) { return static_cast<int>(extents[i]); };
        const int left = side(0), right = side(1), top = side(2), bottom = side(3);
        return {bounds.x - left, bounds.y - top, bounds.width + left + right, bounds.height + top + bottom};
    }

    // The property holds the instance's name and the class's, each with a terminator.
    static std::string class_name(std::string_view names) {
        // "xterm\0XTerm\0" gives "XTerm"; without a second part the name is empty.
        const auto parts = split(names, '\0');
        return parts.size() > 1 ? repair_utf8(parts[1]) : std::string();
    }

    xcb_window_t window_;
    xcb_get_window_attributes_cookie_t attributes_;
    xcb_get_geometry_cookie_t geometry_;
    xcb_translate_coordinates_cookie_t place_;
    xcb_get_property_cookie_t name_, old_name_, class_, pid_, state_, wm_state_, leader_, frame_, type_, icon_;
};

// The child of the root that each of the windows lies in: itself, or its frame.
std::map<xcb_window_t, xcb_window_t> frames_of(const XConnection& display, std::span<const xcb_window_t> clients) {
    // From the root's child to the client inside it, the direction in which top_level_windows()
    // looks things up.
    std::map<xcb_window_t, xcb_window_t> frames;
    std::vector<std::pair<xcb_window_t, xcb_window_t>> open;  // a client, and how far up it was followed
    for (const xcb_window_t client : clients) open.emplace_back(client, client);
    // Each round goes up one level and sends its queries together, so the waiting grows with the
    // depth of the nesting, not with the number of windows.
    while (!open.empty()) {
        std::vector<xcb_query_tree_cookie_t> asked;
        for (const auto& [client, at] : open) asked.push_back(::xcb_query_tree(display.get(), at));
        std::vector<std::pair<xcb_window_t, xcb_window_t>> next;
        for (std::size_t i = 0; i < open.size(); ++i) {
            const Reply<xcb_query_tree_reply_t> tree(::xcb_query_tree_reply(display.get(), asked[i], nullptr));
            const auto [client, at] = open[i];
            // The window has gone, or is the root itself: it gets no entry.
            if (!tree || tree->parent == XCB_WINDOW_NONE) continue;
            // For a client C in a frame F, the first round finds F as parent and goes on; the
            // second finds the root above F and stores F with C.
            if (tree->parent == display.root())
                frames[at] = client;
            else
                next.emplace_back(client, tree->parent);
        }
        open = std::move(next);
    }
    return frames;
}

// The program's own window, and the root's child that holds it. Without a frame both are the same.
struct TopLevel {
    xcb_window_t window, frame;
};

// From the top down.
std::vector<TopLevel> top_level_windows(const XConnection& display, const Atoms& atoms) {
    const auto asked = ::xcb_query_tree(display.get(), display.root());
    // Sent before the tree's reply is read, so both questions share one wait.
    const Property clients(display, ask_property(display, display.root(), atoms.client_list));
    const Reply<xcb_query_tree_reply_t> tree(::xcb_query_tree_reply(display.get(), asked, nullptr));
    if (!tree) return {};

    const auto frames = frames_of(display, clients.numbers());
    const std::span children(::xcb_query_tree_children(tree.get()), tree->children_len);
    std::vector<TopLevel> windows;
    // The server lists children from the bottom up, hence the walk backwards.
    for (auto child = children.rbegin(); child != children.rend(); ++child) {
        const auto client = frames.find(*child);
        // A child that holds no listed client stands for itself. Menus and other windows that
        // bypass the window manager come in this way.
        windows.push_back({client == frames.end() ? *child : client->second, *child});
    }
    return windows;
}

std::vector<DesktopWindow> describe(const XConnection& display, const Atoms& atoms, std::span<const TopLevel> windows) {
    std::vector<WindowQuestions> asked;
    asked.reserve(windows.size());
    // Every window's questions are sent in this loop; the next one reads the answers in the same
    // order.
    for (const TopLevel& top : windows) asked.emplace_back(display, atoms, top.window);
    std::vector<DesktopWindow> found;
    for (std::size_t i = 0; i < windows.size(); ++i) {
        auto window = asked[i].answers(display, atoms);
        if (!window) continue;
        // answers() doesn't know the frame, so it is added here from the same place in the list.
        window->frame = windows[i].frame;
        found.push_back(std::move(*window));
    }
    return found;
}

void send_message(const XConnection& display, xcb_window_t to, std::uint32_t mask, xcb_window_t window, xcb_atom_t type,
                  std::uint32_t first = 0) {
    xcb_client_message_event_t event{};
    event.response_type = XCB_CLIENT_MESSAGE;
    // The data counts as 32-bit numbers, which the server needs to know to swap bytes for a
    // receiver of other byte order.
    event.format = 32;
    event.window = window;
    event.type = type;
    event.data.data32[0] = first;
    ::xcb_send_event(display.get(), false, to, mask, reinterpret_cast<const char*>(&event));
}

}

Result<std::vector<DesktopWindow>> list_windows() {
    const XConnection display = TRY(XConnection::open());
    const Atoms atoms(display);
    return describe(display, atoms, top_level_windows(display, atoms));
}

std::optional<DesktopWindow> find_window(WindowId id) {
    // Checked before the cast below, which would cut the number down to another window's id.
    if (id > std::numeric_limits<xcb_window_t>::max()) return {};  // another system's
    const auto display = XConnection::open();
    if (!display) return {};
    const Atoms atoms(*display);
    return WindowQuestions(*display, atoms, static_cast<xcb_window_t>(id)).answers(*display, atoms);
}

std::optional<WindowId> active_window() {
    const auto display = XConnection::open();
    if (!display) return {};
    const Atoms atoms(*display);
    const Property active(*display, ask_property(*display, display->root(), atoms.active_window));
    // No window is active, or the window manager doesn't say.
    if (active.number() == 0) return {};
    return active.number();
}

bool is_d3d_fullscreen_active() {
    // Goes by the window manager's full-screen state alone, whatever the window is drawn with. No
    // active window, or one that vanishes between the two calls, gives false.
    const auto window = active_window().and_then(find_window);
    return window && window->full_screen;
}

// Takes one of three ways: the window manager is asked if it manages the window, a window shown
// without it is raised directly, and for a hidden one its own program gets a message.
Result<> restore_and_focus(WindowId id) {
    const XConnection display = TRY(XConnection::open());
    const Atoms atoms(display);
    const auto window = static_cast<xcb_window_t>(id);
    const Property managed(display, ask_property(display, window, atoms.wm_state));
    const Reply<xcb_get_window_attributes_reply_t> attributes(
        ::xcb_get_window_attributes_reply(display.get(), ::xcb_get_window_attributes(display.get(), window), nullptr));
    if (!attributes) return fail("not_found");

    constexpr std::uint32_t asked_by_user = 2;  // else the window manager may only mark it as urgent
    if (managed.number() != 0) {
        // Sent to the root with these masks, the event reaches the window manager, which decides
        // about raising and focus itself.
        send_message(display, display.root(), XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY,
                     window, atoms.active_window, asked_by_user);
    } else if (attributes->map_state == XCB_MAP_STATE_VIEWABLE) {
        // The server only gives the focus to a viewable window, which the condition above has made
        // sure of.
        const std::uint32_t above = XCB_STACK_MODE_ABOVE;
        ::xcb_configure_window(display.get(), window, XCB_CONFIG_WINDOW_STACK_MODE, &above);
        ::xcb_set_input_focus(display.get(), XCB_INPUT_FOCUS_PARENT, window, XCB_CURRENT_TIME);
    } else {
        // Unknown to the window manager: only its own program can show it.
        send_message(display, window, XCB_EVENT_MASK_NO_EVENT, window, atoms.restore);
    }
    // The messages bring no reply to wait for, so this has to come before the connection closes at
    // the end of the function.
    display.finish();
    return {};
}

}
