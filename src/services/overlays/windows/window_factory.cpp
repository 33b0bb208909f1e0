/*
 * Makes the overlay windows and carries out all that is done to them afterwards: showing, hiding,
 * stacking, cutting to shape and deciding who gets the mouse. A window is made hidden and
 * click-through; a show then settles mouse and stacking before it appears and goes over both again
 * afterwards. Each mouse request also cuts the main overlay anew, which is how a change of the
 * game phase reaches its shape. The methods share the panels last reported for the main overlay
 * and a table of the mouse setting per label, each behind its own lock.
 */
#include "services/overlays/windows/window_factory.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "services/bridge/game_window.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/init_script.hpp"
#include "services/diagnostics/webview_failures.hpp"
#include "services/overlays/content/labels.hpp"
#include "services/overlays/places/monitor_areas.hpp"

namespace tarnivel::overlays {

namespace {

constexpr log::Target log_target{"tarnivel_app_lib::overlays::window_factory"};

// The root element may not exist yet when this runs, and reading its style would then throw.
constexpr const char* transparent_page =
    "if(document.documentElement)document.documentElement.style.background='transparent'";
constexpr const char* console_page = "window.__TARN_FORCE_OVERLAY_CONSOLE__=true;window.__TARN_OVERLAY_CONSOLE__=true;";

}

// Members are initialised in the order they are declared, so program_ is filled before
// host_failures_ takes the restart function from it. The parameter has been moved from by then and
// must not be used there.
WindowFactory::WindowFactory(const bridge::ServiceContext& context, Program program)
    : context_(context),
      program_(std::move(program)),
      native_calls_(context.bridge.clock()),
      host_failures_(context.application, context.settings, program_.request_full_restart) {}

// Only the size is limited, not the position: with a largest width of 2560, a rect 3000 wide gives
// a window of 2560 at the same x. The mouse setting chosen here is the one a new window has until
// the first policy call.
WindowOptions WindowFactory::overlay_window_options(std::string_view label, std::string url,
                                                    const LogicalRect& rect) const {
    const PhysicalSize largest = largest_overlay_size(current_monitors());
    WindowOptions options{
        .label = std::string(label),
        .page = std::move(url),
        .title = fmt::format("Tarnivel — {}", label),
        .size = {std::min(rect.width, double(largest.width)), std::min(rect.height, double(largest.height))},
        .minimum_size = min_size_for_label(label),
        .position = LogicalPosition{rect.x, rect.y},
        .resizable = !draft_panel_from_label(label),
        .decorated = false,
        .transparent = true,
        .always_on_top = overlay_should_stay_on_top(label),
        .in_taskbar = false,
        .takes_focus = false,
        .visible = false,
        .click_through = true,
        .overlay = true,
        .layer = overlay_layer(label),
        // What becomes of the main window's page must not show in the match, and the other way round.
        .web_process = fmt::format("overlays {}", web_processes_.load()),
        .on_event = navigation_failure_notice()};
    options.scripts.emplace_back(transparent_page);
    if (label == "overlay-main") options.scripts.emplace_back(console_page);
    // Needs the managed object to exist; create_overlay_window has looked for it before it calls
    // this.
    options.scripts.push_back(context_.application.managed().get<bridge::InitScript>().text);
    return options;
}

Result<WebWindow> WindowFactory::create_overlay_window(std::string_view label, std::string url,
                                                       const LogicalRect& rect) {
    Application& application = context_.application;
    // For a window that exists, url and rect are ignored: neither its page nor its place changes.
    if (auto window = application.window(label)) {
        log::debug(log_target, "overlay window already exists, returning handle", {{"label", label}});
        return *window;
    }
    if (!application.managed().find<bridge::InitScript>()) return fail("InitScript state not initialised");
    // An entry may be left from an earlier window of this label. If it said false, the first
    // request for false would count as done, and the new window, made click-through, would never
    // get the mouse.
    mouse_ignored_.lock()->erase(std::string(label));
    const WebWindow window = TRY(in(fmt::format("failed to build overlay window {}", label),
                                    application.create_window(overlay_window_options(label, std::move(url), rect))));
    if (auto* failures = application.managed().find<diagnostics::WebviewFailures>())
        failures->install_process_failure_observer(window);
    // Until the page has drawn something, nothing of the window may be seen: it would be a black block on the game.
    if (one_of(label,
               {"overlay-mayhem", "overlay-mayhem-draft", "overlay-economy", "overlay-lane", "overlay-postgame"}))
        static_cast<void>(window.set_visible_areas(std::vector<Bounds>()));
    // An empty list hides the whole overlay during a match until the new page reports its panels.
    // Outside a match it changes nothing that can be seen, as cut_to_panels passes no list then.
    if (label == "overlay-main")
        window.on_event([this](const WebWindow& loading, const WindowEvent& event) {
            // The panels of the page before have gone, however that came.
            if (event.kind == WindowEvent::Kind::load_started) set_main_overlay_panels(loading, {});
        });
    // The handlers and the posted check hold a bare pointer to this factory, so it has to outlive
    // the windows' events and the queue.
    window.on_event([this](const WebWindow& lost, const WindowEvent& event) {
        if (event.kind == WindowEvent::Kind::page_lost) host_failures_.record_overlay_host_failure(lost.label());
    });
    // Behind the making itself, which may still stand in the same queue.
    application.post([this, window] {
        // This asks whether is_visible has an answer, not whether the answer is yes, so a window
        // that is still hidden is checked too.
        if (window.is_visible() && !window.native_handle()) host_failures_.record_overlay_host_failure(window.label());
    });
    return window;
}

Result<> WindowFactory::show_overlay_window(const WebWindow& window, bool click_through) {
    if (program_.is_launcher_active()) return fail(std::string(still_starting));
    const bool ignore = click_through || is_ingame_only_overlay(window.label());
    // A visible window needs no native show, but its mouse and its stacking may be out of date.
    // Unknown visibility counts as hidden here, so the full way is taken.
    if (window.is_visible().value_or(false)) {
        TRY(apply_overlay_mouse_policy_with_retry(window, ignore, "already_visible"));
        reassert_overlay_topmost(window, true);
        return {};
    }
    // This can fail with the window already on the screen, when the mouse policy after the show
    // fails. So it is made click-through and hidden again, and the caller gets the first error,
    // not one from the clearing up.
    auto shown = reveal(window, ignore);
    if (shown) return shown;
    if (auto safe = apply_overlay_mouse_policy(window, true); !safe)
        log::warn(log_target, "failed to restore click-through after overlay reveal failure",
                  {{"label", window.label()}, {"fallback_error", safe.error().text()}});
    static_cast<void>(hide_if_visible(window));
    return shown;
}

// The mouse is settled before the show, so that the window doesn't take clicks in its first
// moment. The second policy call usually ends at the known setting, but it does reach the window
// if a match has begun in between. The first stacking call acts even if the hidden window already
// counts as topmost, the second only if it doesn't.
Result<> WindowFactory::reveal(const WebWindow& window, bool ignore) {
    TRY(apply_overlay_mouse_policy_with_retry(window, ignore, "before_show"));
    reassert_overlay_topmost(window, true);
    native_calls_.record_overlay_native_call(window.label(), NativeCallKind::show);
    TRY(in(fmt::format("show overlay {}", window.label()), window.show()));
    TRY(apply_overlay_mouse_policy_with_retry(window, ignore, "after_show"));
    reassert_overlay_topmost(window, false);
    return {};
}

Result<> WindowFactory::hide_overlay_window(const WebWindow& window) {
    // Unknown visibility counts as visible here, so hiding is tried rather than left out.
    if (!window.is_visible().value_or(true)) return {};
    native_calls_.record_overlay_native_call(window.label(), NativeCallKind::hide);
    return in(fmt::format("hide overlay {}", window.label()), window.hide());
}

// The window is hidden even if its mouse setting failed. If both fail, the error of the mouse
// setting is the one returned.
Result<> WindowFactory::hide_if_visible(const WebWindow& window) {
    if (!window.is_visible().value_or(true)) return {};
    const auto ignored = apply_overlay_mouse_policy(window, true);
    const auto hidden = hide_overlay_window(window);
    return ignored ? hidden : ignored;
}

Result<> WindowFactory::hide_registered_overlay_window(std::string_view label) {
    const auto window = context_.application.window(label);
    if (!window) return fail(fmt::format("overlay window not registered: {}", label));
    return hide_if_visible(*window);
}

std::vector<WebWindow> WindowFactory::overlay_windows() const {
    auto windows = context_.application.windows();
    std::erase_if(windows, [](const WebWindow& window) { return !window.label().starts_with("overlay-"); });
    return windows;
}

void WindowFactory::end_overlay_windows() {
    // Counted up before anything is destroyed: a window made during the loop already belongs to
    // "overlays 2" and not to the process of "overlays 1" that is ending.
    ++web_processes_;
    for (const WebWindow& window : overlay_windows()) static_cast<void>(window.destroy());
}

// The panels are kept in any phase. If they are reported before a match, the next mouse request
// after its start cuts the window to them.
void WindowFactory::set_main_overlay_panels(const WebWindow& window, std::vector<Bounds> panels) {
    *main_overlay_panels_.lock() = std::move(panels);
    // The lock above ended with its statement, which it must, since cut_to_panels locks the same
    // list to copy it.
    cut_to_panels(window);
}

void WindowFactory::cut_to_panels(const WebWindow& window) {
    if (window.label() != main_overlay) return;  // the pages of others cut their windows themselves
    // No list and an empty list differ: unset leaves the overlay whole, while an empty list during
    // a match shows nothing of it.
    std::optional<std::vector<Bounds>> areas;
    if (lies_on_the_game(window)) areas = main_overlay_panels_.copy();
    static_cast<void>(window.set_visible_areas(std::move(areas)));
}

// At other times the main overlay is a panel itself.
bool WindowFactory::lies_on_the_game(const WebWindow& window) const {
    return window.label() == main_overlay && is_loading_or_playing(bridge::current_gameflow_phase(context_.bridge));
}

// The cut comes before the early return below, so it happens even when the mouse setting stays the
// same.
Result<> WindowFactory::apply_overlay_mouse_policy(const WebWindow& window, bool requested_ignore) {
    cut_to_panels(window);  // a match may have begun since it was shown
    const std::string& label = window.label();
    // Held across the request, which never waits, so that the last decision is also the last one carried out.
    auto known = mouse_ignored_.lock();
    // The request can only add to this: false for the main overlay still becomes true during a
    // match, and true is never turned into false.
    const bool ignore = requested_ignore || lies_on_the_game(window) || is_ingame_only_overlay(label);
    if (const auto entry = known->find(label); entry != known->end() && entry->second == ignore) return {};
    // Forgotten before the call and noted again only after success. If the call fails, the setting
    // is unknown and the next request goes to the window, whichever value it wants.
    known->erase(label);
    native_calls_.record_overlay_native_call(label, NativeCallKind::mouse_ignore);
    TRY(in(fmt::format("set_ignore_cursor_events on {}", label), window.set_click_through(ignore)));
    known->emplace(label, ignore);
    return {};
}

// The second try reaches the window because a failed first one leaves no entry behind. Only the
// error of the second is returned; the first is just logged.
Result<> WindowFactory::apply_overlay_mouse_policy_with_retry(const WebWindow& window, bool requested_ignore,
                                                              std::string_view stage) {
    const auto first = apply_overlay_mouse_policy(window, requested_ignore);
    if (first) return first;
    log::warn(log_target, "overlay mouse policy apply failed; retrying once",
              {{"label", window.label()},
               {"ignored", requested_ignore},
               {"stage", stage},
               {"first_error", first.error().text()}});
    return in(fmt::format("retry overlay mouse policy during {}", stage),
              apply_overlay_mouse_policy(window, requested_ignore));
}

// With force_all, all overlays are asked to let the mouse through. Without it, only visible ones
// that aren't ingame-only may take it, and the main overlay still not during a match. A window
// that fails is listed and doesn't stop the others.
WindowFactory::AppliedPolicies WindowFactory::reapply_overlay_mouse_policies(bool force_all) {
    AppliedPolicies policies;
    for (const WebWindow& window : overlay_windows()) {
        const std::string& label = window.label();
        const bool shown = !force_all && window.is_visible().value_or(false);
        const auto applied = apply_overlay_mouse_policy(window, !shown || is_ingame_only_overlay(label));
        if (!applied)
            log::warn(log_target, "apply_mouse_ignored_to_window failed",
                      {{"label", label}, {"err", applied.error().text()}});
        (applied ? policies.applied : policies.failed).push_back(label);
    }
    return policies;
}

// A topmost window is left alone if it is visible. If it is hidden, it is set again only with
// force_when_hidden, as before a show. An unknown state counts as not topmost, so the call is
// made.
void WindowFactory::reassert_overlay_topmost(const WebWindow& window, bool force_when_hidden) {
    if (!overlay_should_stay_on_top(window.label())) return stay_above_client(window);
    const bool visible = window.is_visible().value_or(false);
    if (window.is_always_on_top().value_or(false) && (visible || !force_when_hidden)) return;
    native_calls_.record_overlay_native_call(window.label(), NativeCallKind::topmost);
    static_cast<void>(window.set_always_on_top(true));
}

// The result tells only of the topmost call, not of whether there was a client window to stay
// above.
Result<> WindowFactory::set_overlay_topmost(const WebWindow& window, bool on) {
    if (!on) stay_above_client(window);
    return window.set_always_on_top(on);
}

void WindowFactory::stay_above_client(const WebWindow& window) {
    if (const auto client = bridge::followed_league_client(context_.bridge))
        static_cast<void>(window.stay_above(parse_handle_text(client->handle)));
}

// Labels that aren't draft panels have no pin and stay on top; the setting is read for draft
// panels alone.
bool WindowFactory::overlay_should_stay_on_top(std::string_view label) const {
    const auto panel = draft_panel_from_label(label);
    return !panel || draft_panel_pinned(context_.settings, *panel);
}

// The rule of reapply_overlay_mouse_policies without a window, with main_mouse_ignored in place of
// force_all. It doesn't look at the game phase, which apply_overlay_mouse_policy adds.
bool overlay_mouse_policy_for(std::string_view label, bool visible, bool main_mouse_ignored) {
    return main_mouse_ignored || !visible || is_ingame_only_overlay(label);
}

LogicalSize min_size_for_label(std::string_view label) {
    if (draft_panel_from_label(label)) return {320, 400};
    if (label == "overlay-lane") return {320, 40};  // folded
    if (label == "overlay-bp-queue") return {240, 24};
    return {120, 80};
}

}
