/*
 * Opens, brings back and closes the one window in which the screen source is picked, found by its
 * label. A new window is built hidden and then shown and focused; an existing one is restored
 * instead. Both ways carry an undo that runs on an early return and is disarmed once everything
 * has worked. Closing hides at once and leaves the destruction to a background task.
 */
#include "services/companion/screen_picker.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/init_script.hpp"
#include "services/companion/runtime_store.hpp"
#include "services/companion/surfaces.hpp"
#include "services/settings/client_locale.hpp"

namespace tarnivel::companion {

namespace {

// Pages know these failures by the text alone.
Result<> named(std::string_view failure, const Result<>& result) {
    return result ? Result<>() : fail(std::string(failure));
}

Result<> bring_back(const WebWindow& picker) {
    // Read before anything is changed, for the undo needs the old state. A query that fails counts
    // as false, so a window whose visibility is unknown is hidden again if a later step fails.
    const bool was_visible = picker.is_visible().value_or(false), was_minimised = picker.is_minimised().value_or(false);
    AtExit undone([&] {
        if (!was_visible) static_cast<void>(picker.hide());
        if (was_minimised) static_cast<void>(picker.set_minimised(true));
    });
    if (was_minimised) TRY(named("unminimize existing companion screen picker", picker.set_minimised(false)));
    TRY(named("show existing companion screen picker", picker.show()));
    TRY(named("focus existing companion screen picker", picker.focus()));
    undone.disarm();
    return {};
}

// The init script must be registered with the application beforehand, or no window is made. The
// persona is copied out of the runtime record, so the store isn't held while the window is being
// created.
Result<WebWindow> build(const bridge::ServiceContext& context) {
    const auto* const script = context.application.managed().find<bridge::InitScript>();
    if (!script) return fail("InitScript state not initialised");
    const Surface& surface = *find_surface(screen_picker);
    const std::string persona = companion_runtime_store(context.bridge).read([](const RuntimeRecord& record) {
        return record.session.persona;
    });
    const std::string_view locale = settings::client_locale_from_settings(context.settings);
    auto built = context.application.create_window({.label = std::string(surface.label),
                                                    .page = surface_page(surface, persona, locale),
                                                    .title = surface_title(surface, locale),
                                                    .size = {1040, 760},
                                                    .minimum_size = LogicalSize{760, 560},
                                                    .centred = true,
                                                    .decorated = false,
                                                    .visible = false,
                                                    .scripts = {surface_marker(surface), script->text},
                                                    .web_process = "companion"});
    if (!built) return fail("failed to build companion screen picker");
    return built;
}

}

Result<bool> open_screen_picker_window(const bridge::ServiceContext& context) {
    if (const auto picker = context.application.window(screen_picker)) {
        TRY(bring_back(*picker));
        return true;
    }
    const WebWindow picker = TRY(build(context));
    // If showing or focusing fails, the new window is destroyed, so the next call builds one
    // afresh instead of finding a half-opened one.
    AtExit undone([&] { static_cast<void>(picker.destroy()); });
    TRY(named("show companion screen picker", picker.show()));
    TRY(named("focus companion screen picker", picker.focus()));
    undone.disarm();
    return false;
}

Result<> close_screen_picker(const bridge::ServiceContext& context) {
    const WebWindow picker = context.application.window(screen_picker).value_or(WebWindow());
    TRY(named("hide companion screen picker", picker.hide()));
    // The task holds its own copy of the window handle, as this function returns before the wait
    // is over. If the picker is shown again within the 80 ms, it stays. It also stays when its
    // visibility can't be read, since a failed result doesn't equal false.
    context.tasks.start("companion screen picker", [picker](const Scope& scope) {
        static_cast<void>(scope.sleep(80ms));
        // It may have been asked for again.
        if (picker.is_visible() == false) static_cast<void>(picker.destroy());
    });
    return {};
}

}
