/*
 * Carries out the commands by which a page handles events and its own window, and answers with
 * JSON or an error. run_window_operation finds the command in a table and hands the function there
 * a Call with the window, its state and the arguments. A missing argument ends the command before
 * the window is asked for anything. What the window returns becomes the answer through `done`,
 * `known` or `json`. Of the shared facts, the functions here touch just the set of events, under
 * its lock.
 */
#include "platform/web_view/window_operations.hpp"
#include <algorithm>
#include <cmath>
#include "platform/system/monitors.hpp"
#include "platform/web_view/window_state.hpp"

namespace tarnivel {

namespace {
// Holds references alone, one of them to a local of run_window_operation: an operation mustn't
// keep a Call for work after its return.
struct Call {
    Application& application;
    WebWindow::State& state;
    const WebWindow& window;
    const Json& arguments;

    Result<std::string> text(std::string_view name) const {
        if (auto value = arguments[name].as_text()) return std::string(*value);
        return fail(fmt::format("missing text {}", name));
    }
    Result<bool> on() const {
        if (auto value = arguments["on"].as_bool()) return *value;
        return fail("missing bool on");
    }
    Result<std::pair<double, double>> numbers(std::string_view first, std::string_view second) const {
        auto a = arguments[first].as_f64(), b = arguments[second].as_f64();
        if (a && b) return std::pair(*a, *b);
        return fail(fmt::format("missing numbers {} and {}", first, second));
    }
};

// For operations that have nothing to tell: success becomes a default Json, so that the page gets
// an answer either way.
Result<Json> done(const Result<>& result) {
    if (!result) return std::unexpected(result.error());
    return Json();
}

template <class T>
Result<Json> known(const Result<T>& result) {
    if (!result) return std::unexpected(result.error());
    return Json(*result);
}

// Whole pixels that hold an area told by its left, top, right and bottom edge.
Result<std::vector<Bounds>> areas_of(const Json& list) {
    // An empty list gives an empty vector and isn't an error; a single bad area rejects the whole
    // list.
    std::vector<Bounds> areas;
    for (const Json& area : list.items()) {
        const auto left = area[0].as_f64(), top = area[1].as_f64(), right = area[2].as_f64(), bottom = area[3].as_f64();
        constexpr double largest = 32767;
        // The comparisons are negated as a whole because those with NaN are false: written as
        // `*left > *right`, NaN would pass. The limit, which infinity fails too, keeps the
        // conversions to int below in range. Edges may coincide: 10 to 10 gives width 0.
        if (!left || !top || !right || !bottom || !(*left <= *right && *top <= *bottom) ||
            !(std::max({std::abs(*left), std::abs(*top), std::abs(*right), std::abs(*bottom)}) <= largest))
            return fail("not an area");
        // Rounds outwards by edges, not by size: 10.4 to 20.2 becomes x 10 and width 21 - 10 = 11,
        // while a width of 9.8 rounded to 10 would end at 20 and cut the rest off. std::floor
        // matters left of zero, where a bare cast would turn -0.5 into 0 instead of -1.
        const int x = static_cast<int>(std::floor(*left)), y = static_cast<int>(std::floor(*top));
        areas.push_back({x, y, static_cast<int>(std::ceil(*right)) - x, static_cast<int>(std::ceil(*bottom)) - y});
    }
    return areas;
}

Json json(PhysicalPosition position) { return Json::object({{"x", position.x}, {"y", position.y}}); }
Json json(PhysicalSize size) { return Json::object({{"width", size.width}, {"height", size.height}}); }

Result<Json> monitors(const Call&) {
    Json list = Json::array();
    for (const Monitor& monitor : TRY(list_monitors())) {
        const auto& [all, work] = std::tie(monitor.bounds, monitor.work_area);
        list.push(Json::object({{"name", monitor.name},
                                {"position", json(PhysicalPosition{all.x, all.y})},
                                {"size", json(PhysicalSize{all.width, all.height})},
                                {"workPosition", json(PhysicalPosition{work.x, work.y})},
                                {"workSize", json(PhysicalSize{work.width, work.height})},
                                {"scaleFactor", monitor.scale},
                                {"primary", monitor.primary}}));
    }
    return list;
}

using Operation = Result<Json> (*)(const Call&);
// The keys are views of literals, which last as long as the program. The functions are plain
// pointers, so a lambda here can't capture: what it needs comes in the Call. Those with TRY spell
// out their return type, since its early return of an error would get in the way of deducing it.
const std::unordered_map<std::string_view, Operation> operations{
    {"plugin:event|listen",
     [](const Call& call) -> Result<Json> {
         // A set keeps a name once: after two listens to the same event, one unlisten removes it.
         call.state.facts.lock()->events.insert(TRY(call.text("event")));
         return Json();
     }},
    {"plugin:event|unlisten",
     [](const Call& call) -> Result<Json> {
         call.state.facts.lock()->events.erase(TRY(call.text("event")));
         return Json();
     }},
    {"plugin:event|emit",
     [](const Call& call) -> Result<Json> {
         return done(call.application.emit(TRY(call.text("event")), call.arguments["payload"]));
     }},
    {"plugin:event|emit_to",
     [](const Call& call) -> Result<Json> {
         return done(
             call.application.emit_to(TRY(call.text("window")), TRY(call.text("event")), call.arguments["payload"]));
     }},

    {"plugin:window|close", [](const Call& call) { return done(call.window.close()); }},
    {"plugin:window|show", [](const Call& call) { return done(call.window.show()); }},
    {"plugin:window|hide", [](const Call& call) { return done(call.window.hide()); }},
    {"plugin:window|minimize", [](const Call& call) { return done(call.window.set_minimised(true)); }},
    {"plugin:window|unminimize", [](const Call& call) { return done(call.window.set_minimised(false)); }},
    {"plugin:window|maximize", [](const Call& call) { return done(call.window.set_maximised(true)); }},
    {"plugin:window|unmaximize", [](const Call& call) { return done(call.window.set_maximised(false)); }},
    {"plugin:window|set_focus", [](const Call& call) { return done(call.window.focus()); }},
    {"plugin:window|start_dragging", [](const Call& call) { return done(call.window.start_dragging()); }},
    {"plugin:window|set_size",
     [](const Call& call) -> Result<Json> {
         // Logical, whereas outer_size and inner_size answer with a PhysicalSize: a page that sets
         // a size it has read must convert it first.
         auto [width, height] = TRY(call.numbers("width", "height"));
         return done(call.window.set_size(LogicalSize{width, height}));
     }},
    {"plugin:window|set_position",
     [](const Call& call) -> Result<Json> {
         auto [x, y] = TRY(call.numbers("x", "y"));
         return done(call.window.set_position(LogicalPosition{x, y}));
     }},
    {"plugin:window|set_always_on_top",
     [](const Call& call) -> Result<Json> { return done(call.window.set_always_on_top(TRY(call.on()))); }},
    {"plugin:window|set_ignore_cursor_events",
     [](const Call& call) -> Result<Json> { return done(call.window.set_click_through(TRY(call.on()))); }},

    {"plugin:window|set_visible_areas",
     [](const Call& call) -> Result<Json> {
         // The list is read to its end before the window hears of it, so a bad area changes
         // nothing.
         return done(call.window.set_visible_areas(TRY(areas_of(call.arguments["areas"]))));
     }},

    {"plugin:window|title", [](const Call& call) { return known(call.window.title()); }},
    {"plugin:window|is_visible", [](const Call& call) { return known(call.window.is_visible()); }},
    {"plugin:window|is_minimized", [](const Call& call) { return known(call.window.is_minimised()); }},
    {"plugin:window|is_maximized", [](const Call& call) { return known(call.window.is_maximised()); }},
    {"plugin:window|is_focused", [](const Call& call) { return known(call.window.is_focused()); }},
    {"plugin:window|scale_factor", [](const Call& call) { return known(call.window.scale()); }},
    {"plugin:window|outer_position",
     [](const Call& call) -> Result<Json> { return json(TRY(call.window.outer_position())); }},
    {"plugin:window|outer_size", [](const Call& call) -> Result<Json> { return json(TRY(call.window.outer_size())); }},
    {"plugin:window|inner_size", [](const Call& call) -> Result<Json> { return json(TRY(call.window.inner_size())); }},
    {"plugin:window|available_monitors", monitors},
};
}

bool run_window_operation(Application& application, WebWindow::State& window, Invocation& invocation) {
    auto found = operations.find(invocation.command());
    if (found == operations.end()) return false;
    // Taken after the lookup, so that a command unknown here keeps its arguments for whoever is
    // asked next. The variable has to outlive the call below, which refers to it.
    Json arguments = invocation.take_arguments();
    // An operation's failure is an answer, too: the page gets the error, and the caller still
    // hears true.
    invocation.answer(found->second({application, window, invocation.window(), arguments}));
    return true;
}

}
