/*
 * Carries calls on a window handle, from whichever thread makes them, to the native window. A
 * request notes the wanted state in the locked facts, where there is a fact for it, and then
 * queues the native action with the application's user-interface thread. Questions copy their
 * answer out of the same facts and don't touch the native window, so a move followed by a question
 * gives the new position even while the action still waits its turn. Once the facts say closed,
 * requests and questions fail alike.
 */
#include "platform/web_view/web_window.hpp"
#include <cmath>
#include "platform/web_view/application_state.hpp"
#include "platform/web_view/linux/native_window.hpp"

namespace tarnivel {

namespace {
constexpr const char* closed = "window closed";

// Notes what is asked for, so that questions see it at once, and has it carried out.
template <class Note, class Act>
Result<> request(const std::shared_ptr<WebWindow::State>& state, Note note, Act act) {
    // The state refers to its application only weakly. Locking it here keeps the queue alive for
    // the rest of the call, and an application that has gone counts as a closed window.
    auto application = state ? state->application.lock() : nullptr;
    if (!application) return fail(closed);
    {
        // The check and the note share one lock, so nothing is noted on a window that another
        // thread has just closed. The lock ends with this block: on the user-interface thread the
        // request below can run at once, and its action may need the facts itself.
        auto facts = state->facts.lock();
        if (facts->closed) return fail(closed);
        note(*facts);
    }
    application->ui.request([state, act = std::move(act)]() mutable {
        // Success only means that the action was queued. Without a native window when its turn
        // comes, it is skipped silently.
        if (state->native) act(*state->native);
    });
    return {};
}

template <class Act>
Result<> request(const std::shared_ptr<WebWindow::State>& state, Act act) {
    return request(
        state, [](WindowFacts&) {}, std::move(act));
}

// The same for what is answered: also when the window went away before its turn came.
template <class T, class Act>
Result<> request_answer(const std::shared_ptr<WebWindow::State>& state, std::function<void(Result<T>)> answered,
                        Act act) {
    auto application = state ? state->application.lock() : nullptr;
    // A failure returned here means that the callback isn't called. After success, a window that
    // has gone by then is reported through the callback instead.
    if (!application || state->facts.lock()->closed) return fail(closed);
    application->ui.request([state, answered = std::move(answered), act = std::move(act)] {
        if (state->native)
            act(*state->native, answered);
        else
            answered(fail(closed));
    });
    return {};
}

// Returns a copy made under the lock, so the answer stays valid when the fact changes later. The
// application isn't needed for this, only a state that isn't closed.
template <class T>
Result<T> ask(const std::shared_ptr<WebWindow::State>& state, T WindowFacts::*fact) {
    if (!state) return fail(closed);
    auto facts = state->facts.lock();
    if (facts->closed) return fail(closed);
    return (*facts).*fact;
}

// Rounds to the nearest pixel, halves away from zero: 10 at a scale of 1.25 is 12.5 and gives 13,
// and -10 gives -13.
int physical(double logical, double scale) { return int(std::lround(logical * scale)); }
}

WebWindow::State::State(WindowOptions asked, std::weak_ptr<Application::State> owner)
    : options(std::move(asked)), application(std::move(owner)) {
    // Fills the facts from the options, so that questions have answers before there is a native
    // window.
    auto known = facts.lock();
    known->visible = options.visible;
    known->always_on_top = options.always_on_top;
    known->click_through = options.click_through;
    known->title = options.title;
    // The scale has to be known before the sizes and positions below are worked out with it: 800
    // by 600 at 1.5 becomes 1200 by 900.
    if (const auto state = application.lock()) known->scale = state->scale * enlargement();
    // Inner and outer values start out equal; no frame is reckoned with here.
    known->inner_size =
        known->outer_size = {physical(options.size.width, known->scale), physical(options.size.height, known->scale)};
    if (options.position)
        known->inner_position = known->outer_position = {physical(options.position->x, known->scale),
                                                         physical(options.position->y, known->scale)};
    if (options.on_event) handlers.add(options.on_event);
}

WebWindow::State::~State() = default;

// The state must be owned by a shared pointer, since the handlers get a handle made from it. They
// share one event by reference, which is how a handler's refuse_close gets back to the caller.
void WebWindow::State::tell(WindowEvent& event) {
    guarded([&] { handlers.notify(WebWindow(shared_from_this()), event); });
}

const std::string& WebWindow::label() const {
    // Gives an empty handle something to return a reference to. Otherwise the reference points
    // into the state and lives only as long as that does.
    static const std::string none;
    return state_ ? state_->options.label : none;
}

Result<> WebWindow::show() const {
    return request(
        state_, [](auto& facts) { facts.visible = true; }, [](auto& window) { window.show(); });
}
Result<> WebWindow::hide() const {
    return request(
        state_, [](auto& facts) { facts.visible = false; }, [](auto& window) { window.hide(); });
}
Result<> WebWindow::focus() const {
    return request(state_, [](auto& window) { window.focus(); });
}
Result<> WebWindow::set_minimised(bool on) const {
    // An overlay is unknown to the window manager. It is refused whatever the value of on, and
    // before the check for a closed window.
    if (state_ && state_->options.overlay) return fail("an overlay can't be minimised");
    return request(
        state_, [on](auto& facts) { facts.minimised = on; }, [on](auto& window) { window.minimise(on); });
}
Result<> WebWindow::set_maximised(bool on) const {
    if (state_ && state_->options.overlay) return fail("an overlay can't be maximised");
    return request(
        state_, [on](auto& facts) { facts.maximised = on; }, [on](auto& window) { window.maximise(on); });
}
Result<> WebWindow::close() const {
    auto application = state_ ? state_->application.lock() : nullptr;
    if (!application || state_->facts.lock()->closed) return fail(closed);
    // Posted as a task and not made as a request, because asking runs the handlers, which may be
    // anybody's code. Nothing is marked as closed yet, as a handler can still refuse.
    application->ui.post([state = state_] {
        if (state->native) state->native->ask_to_close();
    });
    return {};
}
Result<> WebWindow::destroy() const {
    auto application = state_ ? state_->application.lock() : nullptr;
    // Setting the mark and reading its old value happen under one lock, so of several calls only
    // the first goes on. From here on, requests and questions fail, though the native window is
    // still there.
    if (!application || std::exchange(state_->facts.lock()->closed, true)) return fail(closed);
    application->ui.request([state = state_, application = application.get()] {
        application->forget(*state);
        // The page that asks for it may still be waiting in the window's own code, so that goes a little later.
        auto native = std::exchange(state->native, nullptr);
        // The window leaves the screen now, while the task below still holds on to it. That task
        // tells the handlers from the main loop, when their handle already answers as closed.
        if (native) native->disappear();
        application->ui.post([state, native] { state->tell(WindowEvent::Kind::destroyed); });
    });
    return {};
}

Result<> WebWindow::set_position(PhysicalPosition position) const {
    // Capturing by reference is fine for a note, which runs before the request returns. The action
    // may run much later and therefore takes its own copy.
    auto note = [&](auto& facts) { facts.outer_position = facts.inner_position = position; };
    return request(state_, note, [position](auto& window) { window.move(position); });
}
Result<> WebWindow::set_position(LogicalPosition position) const {
    // The scale is read now, not when the action runs: (100, 50) at 1.25 is noted and queued as
    // (125, 63), even if the scale changes in between.
    double by = TRY(scale());
    return set_position(PhysicalPosition{physical(position.x, by), physical(position.y, by)});
}
Result<> WebWindow::set_size(PhysicalSize size) const {
    auto note = [&](auto& facts) { facts.outer_size = facts.inner_size = size; };
    return request(state_, note, [size](auto& window) { window.resize(size); });
}
Result<> WebWindow::set_size(LogicalSize size) const {
    double by = TRY(scale());
    return set_size(PhysicalSize{physical(size.width, by), physical(size.height, by)});
}
// The limit is handed on in logical pixels, unlike a size or position, and isn't noted in the
// facts.
Result<> WebWindow::set_minimum_size(std::optional<LogicalSize> size) const {
    return request(state_, [size](auto& window) { window.set_minimum_size(size); });
}
Result<> WebWindow::set_maximum_size(std::optional<LogicalSize> size) const {
    return request(state_, [size](auto& window) { window.set_maximum_size(size); });
}
Result<> WebWindow::centre() const {
    return request(state_, [](auto& window) { window.centre(); });
}
Result<> WebWindow::set_resizable(bool on) const {
    return request(state_, [on](auto& window) { window.set_resizable(on); });
}
Result<> WebWindow::set_always_on_top(bool on) const {
    auto note = [on](auto& facts) { facts.always_on_top = on; };
    return request(state_, note, [on](auto& window) { window.set_always_on_top(on); });
}
Result<> WebWindow::stay_above(unsigned long other) const {
    if (TRY(ask(state_, &WindowFacts::stays_above)) == other) return {};
    // Each of the two requests clears the other's fact, so the last one counts. The action carries
    // no handle: the other window is passed on through the facts alone.
    return request(
        state_, [other](auto& facts) { facts.stays_above = other, facts.stays_below = 0; },
        [](auto& window) { window.restack(); });
}
Result<> WebWindow::stay_below(unsigned long other) const {
    if (TRY(ask(state_, &WindowFacts::stays_below)) == other) return {};
    return request(
        state_, [other](auto& facts) { facts.stays_below = other, facts.stays_above = 0; },
        [](auto& window) { window.restack(); });
}
Result<> WebWindow::set_takes_focus(bool on) const {
    return request(state_, [on](auto& window) { window.set_takes_focus(on); });
}
Result<> WebWindow::set_click_through(bool on) const {
    auto note = [on](auto& facts) { facts.click_through = on; };
    return request(state_, note, [on](auto& window) { window.set_click_through(on); });
}
Result<> WebWindow::set_clickable_areas(std::vector<Bounds> areas) const {
    // Clickable areas replace a window that lets all clicks through, so is_click_through() answers
    // false from now on.
    auto note = [](auto& facts) { facts.click_through = false; };
    return request(state_, note, [areas = std::move(areas)](auto& window) { window.set_clickable_areas(areas); });
}
Result<> WebWindow::set_visible_areas(std::optional<std::vector<Bounds>> areas) const {
    // Asking for the same areas again queues nothing. This must come before the note, which moves
    // the areas into the facts.
    if (TRY(ask(state_, &WindowFacts::visible_areas)) == areas) return {};
    const auto note = [&](auto& facts) { facts.visible_areas = std::move(areas); };
    return request(state_, note, [](auto& window) { window.cut_to_visible_areas(); });
}
Result<> WebWindow::set_zoom(double factor) const {
    // The test for finite values is needed beside the comparison: NaN <= 0 is false, and infinity
    // is greater than 0.
    if (!std::isfinite(factor) || factor <= 0) return fail("invalid zoom");
    auto note = [factor](auto& facts) { facts.zoom = factor; };
    return request(state_, note, [factor](auto& window) { window.page().set_zoom(factor); });
}
Result<> WebWindow::start_dragging() const {
    return request(state_, [](auto& window) { window.start_dragging(); });
}

Result<std::optional<std::vector<Bounds>>> WebWindow::visible_areas() const {
    return ask(state_, &WindowFacts::visible_areas);
}
Result<bool> WebWindow::is_visible() const { return ask(state_, &WindowFacts::visible); }
Result<bool> WebWindow::is_minimised() const { return ask(state_, &WindowFacts::minimised); }
Result<bool> WebWindow::is_maximised() const { return ask(state_, &WindowFacts::maximised); }
Result<bool> WebWindow::is_focused() const { return ask(state_, &WindowFacts::focused); }
Result<bool> WebWindow::is_always_on_top() const { return ask(state_, &WindowFacts::always_on_top); }
Result<bool> WebWindow::is_click_through() const { return ask(state_, &WindowFacts::click_through); }
Result<std::string> WebWindow::title() const { return ask(state_, &WindowFacts::title); }
Result<double> WebWindow::scale() const { return ask(state_, &WindowFacts::scale); }
Result<double> WebWindow::zoom() const { return ask(state_, &WindowFacts::zoom); }
Result<PhysicalPosition> WebWindow::outer_position() const { return ask(state_, &WindowFacts::outer_position); }
Result<PhysicalSize> WebWindow::outer_size() const { return ask(state_, &WindowFacts::outer_size); }
Result<PhysicalPosition> WebWindow::inner_position() const { return ask(state_, &WindowFacts::inner_position); }
Result<PhysicalSize> WebWindow::inner_size() const { return ask(state_, &WindowFacts::inner_size); }
Result<std::string> WebWindow::url() const { return ask(state_, &WindowFacts::url); }
Result<unsigned long> WebWindow::native_handle() const {
    auto handle = TRY(ask(state_, &WindowFacts::handle));
    // Zero stands for a window that hasn't been made, and becomes an error so that callers don't
    // use it as a handle.
    if (!handle) return fail("window not made yet");
    return handle;
}

Result<> WebWindow::load(std::string page) const {
    // No fact is noted for the page, so asking for it doesn't by itself change what url() answers.
    return request(state_, [page = std::move(page)](auto& window) { window.page().load(page); });
}
Result<> WebWindow::show_document(std::string html) const {
    return request(state_, [html = std::move(html)](auto& window) { window.page().show_document(html); });
}
Result<> WebWindow::reload() const {
    return request(state_, [](auto& window) { window.page().reload(); });
}
Result<> WebWindow::renew_process() const {
    return request(state_, [](auto& window) { window.page().renew_process(); });
}
Result<> WebWindow::evaluate(std::string script) const {
    // The empty callback discards the outcome, so an error in the script goes unnoticed by the
    // caller. Only a closed window shows in the returned result.
    return evaluate(std::move(script), [](const Result<Json>&) {});
}
Result<> WebWindow::evaluate(std::string script, std::function<void(Result<Json>)> answered) const {
    return request_answer(state_, std::move(answered), [script = std::move(script)](auto& window, auto answer) {
        window.page().evaluate(script, std::move(answer));
    });
}
Result<> WebWindow::take_picture(std::function<void(Result<std::string>)> answered,
                                 std::optional<PageArea> part) const {
    return request_answer(state_, std::move(answered),
                          [part](auto& window, auto answer) { window.page().take_picture(part, std::move(answer)); });
}

void WebWindow::on_event(WindowEventHandler handler) const {
    // An empty handle drops the handler without a word. A closed window still accepts one, as the
    // facts aren't looked at.
    if (state_) state_->handlers.add(std::move(handler));
}

}
