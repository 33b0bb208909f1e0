/*
 * Registers the commands through which pages open, place and drag the companion's native window
 * and set how it takes the mouse. The local `add` helper wraps a handler so that each call fetches
 * `CompanionWindows` from the application's managed state, runs the handler on it and sends the
 * result through `answer`, which lets the windows complete a success and reduces an error to its
 * message. Opening the settings and setting the fullscreen layer policy go to the registry
 * directly, because they build their replies themselves.
 */
#include "commands/companion/window_commands.hpp"
#include "base/core/text.hpp"
#include "services/bridge/bridge.hpp"
#include "services/companion/companion_windows.hpp"
#include "services/companion/habits.hpp"
#include "services/companion/window_layers.hpp"

namespace tarnivel::commands {

namespace {

using companion::CompanionWindows;

// Pages know these errors by their outermost text.
Result<Json> answer(const CompanionWindows& windows, Result<Json> result) {
    if (!result) return fail(result.error().message());
    return windows.complete(std::move(*result));
}

// Changes the policy in the runtime store first, then in the habits, and only then applies the
// layers and takes the snapshot, so the reply shows the state after the change. A missing or
// non-boolean flag counts as false.
Json set_layer_policy(const bridge::ServiceContext& context, const CommandCall& call) {
    companion::RuntimeStore& store = companion::companion_runtime_store(context.bridge);
    std::string_view reason = trim(call.text("reason"));
    // A reason that is absent, not a text or only blanks gets this default, so the store and the
    // layers are handed a non-empty one.
    if (reason.empty()) reason = "fullscreen_layer_policy_updated";
    const bool above = call["alwaysOnTopDuringBorderlessFullscreen"].as_bool().value_or(false);
    companion::store_shell_set_fullscreen_layer_policy(store, above, reason);
    companion::change_habits(context.settings, [above](companion::Habits& habits) { habits.is_above_games = above; });
    Json layers = companion::apply_companion_window_layers(context, reason);
    Json snapshot = store.to_json();
    // Braced lists are evaluated from left to right: "policy" has to be read out of the snapshot
    // before the last member moves it away.
    return Json::object({{"schemaVersion", "tarnivel_companion_fullscreen_layer_policy_result_v1"},
                         {"success", true},
                         {"policy", snapshot["windowShell"]["fullscreenLayerPolicy"]},
                         {"layerResult", std::move(layers)},
                         {"runtimeSnapshot", std::move(snapshot)}});
}

}

void add_companion_window_commands(CommandRegistry& registry, const bridge::ServiceContext& context,
                                   std::function<Result<>()> show_main_window) {
    // `act` is captured by value because the registry keeps the closure long after this function
    // has returned.
    const auto add = [&](std::string_view name, auto act) {
        registry.add(name, [act](CommandCall& call) -> Result<Json> {
            auto& windows = call.application.managed().get<CompanionWindows>();
            return answer(windows, act(windows, call));
        });
    };
    using Answer = Result<Json>;
    add("companion_open_native_window",
        [](CompanionWindows& windows, CommandCall& call) { return windows.open(call.text("persona")); });
    add("companion_close_native_window", [](CompanionWindows& windows, CommandCall&) { return windows.hide(); });
    add("companion_reset_native_window_bounds",
        [](CompanionWindows& windows, CommandCall&) { return windows.reset(); });
    add("companion_get_native_window_state",
        [](CompanionWindows& windows, CommandCall&) -> Answer { return windows.state(); });
    add("companion_set_anchor_presentation_mode", [](CompanionWindows& windows, CommandCall& call) -> Answer {
        return windows.set_presentation(call.text("mode"), call.text("reason"));
    });

    add("companion_get_pointer_policy",
        [](CompanionWindows& windows, CommandCall&) -> Answer { return windows.pointer().state(); });
    add("companion_set_pointer_policy", [](CompanionWindows& windows, CommandCall& call) {
        // Each call states both flags: one that sends only clickThrough = true also turns
        // region_hit_test off.
        return windows.pointer().set_policy({.click_through = call["clickThrough"].as_bool().value_or(false),
                                             .region_hit_test = call["regionHitTest"].as_bool().value_or(false)});
    });
    add("companion_update_interactive_regions",
        [](CompanionWindows& windows, CommandCall& call) { return windows.pointer().update_regions(call["payload"]); });
    add("companion_start_native_window_drag",
        [](CompanionWindows& windows, CommandCall&) { return windows.pointer().start_drag(); });
    add("companion_move_native_window_by", [](CompanionWindows& windows, CommandCall& call) {
        // A missing delta counts as 0, so a page can move the window along one axis alone.
        return windows.pointer().move_by(call["deltaX"].as_f64().value_or(0), call["deltaY"].as_f64().value_or(0));
    });

    registry.add("companion_open_settings", [show = std::move(show_main_window)](CommandCall& call) -> Result<Json> {
        // If the main window can't be shown, its error is returned here and the event isn't sent.
        TRY(show());
        bridge::emit_to_window(call.application, "main", "companion-open-settings",
                               Json::object({{"group", call.text("group")}}));
        return Json::object({{"success", true}});
    });
    registry.add("companion_shell_set_fullscreen_layer_policy",
                 [context](CommandCall& call) -> Result<Json> { return set_layer_policy(context, call); });
}

}
