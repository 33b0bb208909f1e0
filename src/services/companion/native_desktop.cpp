/*
 * Carries out what the companion asks of the desktop, on real web windows. Windows are addressed
 * by label and looked up anew for each request, so no handle is kept here that could outlive its
 * window. Queries turn a failed answer into a plain fallback, whereas commands hand the error
 * back. A window is created hidden, with one event handler that reports movement and loss of focus
 * to the followers and ends the listening of a page that has gone.
 */
#include "services/companion/native_desktop.hpp"
#include "platform/system/pointer.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/init_script.hpp"
#include "services/overlays/windows/window_placement.hpp"
#include "services/settings/client_locale.hpp"
#include "services/voice/voice_input.hpp"

namespace tarnivel::companion {

namespace {

// What a page was listening to, no other will ever ask for. A microphone that is just being opened makes this wait.
void end_hearing_of(const bridge::ServiceContext& context, const std::string& label) {
    // Without a voice service there is nothing to end. The task runs after this function has
    // returned, so it has its own copy of the label; the service is held by a bare pointer and has
    // to outlive the task.
    auto* const voice = context.application.managed().find<voice::VoiceInput>();
    if (voice)
        context.tasks.start("companion page left",
                            [voice, label](const Scope&) { voice->game.leave_companion_page(label); });
}

}

// A window that isn't there is a handle of none, whose every request fails.
WebWindow NativeDesktop::window(std::string_view label) const {
    return context_.application.window(label).value_or(WebWindow());
}

CompanionDesktop::Visibility NativeDesktop::visibility(std::string_view label) const {
    // Three outcomes come from one result: "!visible" asks whether there was an answer, "*visible"
    // is the answer. Any failed query thus reads as missing, not as hidden.
    const auto visible = window(label).is_visible();
    return !visible ? Visibility::missing : *visible ? Visibility::visible : Visibility::hidden;
}

bool NativeDesktop::is_focused(std::string_view label) const { return window(label).is_focused().value_or(false); }

bool NativeDesktop::is_always_on_top(std::string_view label) const {
    return window(label).is_always_on_top().value_or(false);
}

// Without a rectangle there is no placement, but an unknown scale alone is taken as 1.
std::optional<CompanionDesktop::Placement> NativeDesktop::placement(std::string_view label) const {
    const WebWindow placed = window(label);
    const auto rect = overlays::window_logical_rect(placed);
    if (!rect) return {};
    return Placement{*rect, placed.scale().value_or(1)};
}

Result<> NativeDesktop::create(const Surface& surface, std::string_view persona, const LogicalRect& rect,
                               Followers followers) {
    // The page can't do without this script, so its absence ends the call before a window exists.
    const auto* script = context_.application.managed().find<bridge::InitScript>();
    if (!script) return fail("InitScript state not initialised");
    const std::string_view locale = settings::client_locale_from_settings(context_.settings);
    // The window starts invisible, so show has to be called separately. The handler runs after
    // create has returned: it owns the followers and a copy of the context, and takes just the
    // focus flag from surface, which is a reference that may be gone by then.
    TRY(context_.application.create_window({
        .label = std::string(surface.label),
        .page = surface_page(surface, persona, locale),
        .title = surface_title(surface, locale),
        .size = {rect.width, rect.height},
        .position = LogicalPosition{rect.x, rect.y},
        .resizable = false,
        .decorated = false,
        .transparent = true,
        .always_on_top = true,
        .in_taskbar = false,
        .takes_focus = surface.takes_focus,
        .visible = false,
        .overlay = true,
        // What the overlays show is about the match; the figure never hides it.
        .layer = surface.label == pet ? -2 : -1,
        .scripts = {surface_marker(surface), script->text},
        .web_process = "companion",
        .on_event =
            [followers = std::move(followers), context = context_, takes_focus = surface.takes_focus](
                const WebWindow& window, const WindowEvent& event) {
                using Kind = WindowEvent::Kind;
                // Resizing counts as movement too, since it also shifts the edges that others may
                // be placed against.
                if (event.kind == Kind::moved || event.kind == Kind::resized) followers.moved();
                if (event.kind == Kind::unfocused) followers.left();
                // No window manager gives these windows the keyboard.
                if (event.kind == Kind::pressed && takes_focus) static_cast<void>(window.focus());
                // A new load replaces the page and an ended process loses it while the window
                // remains, so waiting for the window's destruction alone would leave the old
                // page's listening in place.
                if (event.kind == Kind::load_started || event.kind == Kind::process_ended ||
                    event.kind == Kind::destroyed)
                    end_hearing_of(context, window.label());
            },
    }));
    return {};
}

// This and the commands below pass the window's own result on, so a label without a window gives
// an error, not a silent success.
Result<> NativeDesktop::show(std::string_view label) { return window(label).show(); }
Result<> NativeDesktop::hide(std::string_view label) { return window(label).hide(); }
Result<> NativeDesktop::close(std::string_view label) { return window(label).destroy(); }

Result<> NativeDesktop::set_minimum_size(std::string_view label, std::optional<LogicalSize> size) {
    return window(label).set_minimum_size(size);
}
Result<> NativeDesktop::move(std::string_view label, LogicalPosition position) {
    return window(label).set_position(position);
}
Result<> NativeDesktop::resize(std::string_view label, LogicalSize size) { return window(label).set_size(size); }
Result<> NativeDesktop::set_takes_focus(std::string_view label, bool on) { return window(label).set_takes_focus(on); }
Result<> NativeDesktop::focus(std::string_view label) { return window(label).focus(); }
Result<> NativeDesktop::start_dragging(std::string_view label) { return window(label).start_dragging(); }

Result<> NativeDesktop::set_click_through(std::string_view label, bool on) {
    return window(label).set_click_through(on);
}
Result<> NativeDesktop::set_clickable_areas(std::string_view label, std::vector<Bounds> areas) {
    return window(label).set_clickable_areas(std::move(areas));
}
// No list and an empty list are different requests, and both are passed on as they are.
Result<> NativeDesktop::set_visible_areas(std::string_view label, std::optional<std::vector<Bounds>> areas) {
    return window(label).set_visible_areas(std::move(areas));
}

std::optional<LogicalPosition> NativeDesktop::pointer() const {
    // The first call gives a reader of the pointer, the second reads it at once.
    const auto pointer = watch_pointer()();
    const Monitors screens = monitors();
    // Written as a negated comparison so that a scale that is not a number is refused along with
    // zero and negative ones, before it is divided by.
    if (!pointer || screens.empty() || !(screens.front().scale > 0)) return {};
    // With a scale of 1.5, a pointer at 1500, 900 becomes 1000, 600. The scale is that of the
    // first screen in the list.
    return LogicalPosition{pointer->x / screens.front().scale, pointer->y / screens.front().scale};
}

Result<> NativeDesktop::set_always_on_top(std::string_view label, bool on) {
    return window(label).set_always_on_top(on);
}
Result<> NativeDesktop::stay_below(std::string_view label, WindowId other) { return window(label).stay_below(other); }

std::optional<WindowId> NativeDesktop::native_handle(std::string_view label) const {
    // The reason for a failure is dropped here; callers learn just that there is no handle.
    const auto handle = window(label).native_handle();
    return handle ? std::optional<WindowId>(*handle) : std::nullopt;
}

// Pages of hidden windows stay awake, so the engine itself never tells them that they are seen again.
Result<> NativeDesktop::announce_showing(std::string_view label) {
    // The event is made by hand and doesn't alter document.visibilityState, so a page has to react
    // to the event itself.
    return window(label).evaluate("document.dispatchEvent(new Event('visibilitychange'))");
}

Result<> NativeDesktop::tell(std::string_view label, std::string_view channel, Json value) {
    return bridge::send_event(context_.application, label, channel, std::move(value));
}

}
