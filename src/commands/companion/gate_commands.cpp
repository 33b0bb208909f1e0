/*
 * Writes what pages report about audio and availability into the companion's runtime store and
 * answers with the whole store as JSON. Quiet chosen in the menu is also kept in the settings as a
 * habit.
 */
#include "commands/companion/gate_commands.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "services/companion/habits.hpp"
#include "services/companion/runtime_store.hpp"

namespace tarnivel::commands {

namespace {

constexpr log::Target target{"tarnivel_app_lib::companion::commands"};

// An open microphone closes by itself once this says so, and nobody here waits for it.
Json apply_audio_control(const bridge::ServiceContext& context, const Json& control) {
    companion::RuntimeStore& store = companion::companion_runtime_store(context.bridge);
    companion::store_audio_control(store, control);
    // Taken after the control is stored, so the quiet read below is what the store now holds, not
    // what the page asked for.
    Json snapshot = store.to_json();
    // Other reasons change the running record only, and the saved habit stays as it was.
    if (one_of(control["reason"], {"menu_quiet_enabled", "menu_quiet_disabled"})) {
        const Json& quiet = snapshot["audioIngress"]["muted"];
        log::info(target, "companion quiet changed", {{"quiet", quiet}, {"source", "menu_click"}});
        // A "muted" that is no boolean is saved as not quiet.
        companion::change_habits(context.settings,
                                 [&](companion::Habits& habits) { habits.is_quiet = quiet.as_bool().value_or(false); });
    }
    return snapshot;
}

}

void add_gate_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    companion::RuntimeStore& store = companion::companion_runtime_store(context.bridge);
    registry.add("companion_audio_control_apply",
                 [context](CommandCall& call) { return apply_audio_control(context, call["payload"]); });
    registry.add("companion_availability_tick", [&store](CommandCall& call) {
        companion::store_availability_tick(store, call["payload"]);
        return store.to_json();
    });
    registry.add("companion_availability_patch", [&store](CommandCall& call) {
        companion::store_availability_patch(store, call["payload"]);
        return store.to_json();
    });
}

}
