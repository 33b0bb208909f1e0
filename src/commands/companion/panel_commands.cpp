#include "commands/companion/panel_commands.hpp"
#include <limits>
#include "base/core/text.hpp"
#include "services/companion/companion_panels.hpp"

namespace tarnivel::commands {

namespace {

using companion::CompanionPanels;

// Flags that are missing or no booleans stay unset, which keeps "not mentioned" apart from false.
companion::SurfacePatch patch_in(const CommandCall& call) {
    companion::SurfacePatch patch{.focusable = call["focusable"].as_bool(),
                                  .always_on_top = call["alwaysOnTop"].as_bool(),
                                  .click_through = call["clickThrough"].as_bool()};
    if (const auto layer = call["layerMode"].as_text()) patch.layer = companion::parse_companion_layer_mode(*layer);
    // A key of nothing but spaces counts as not given.
    if (const std::string_view key = trim(call.text("boundsKey")); !key.empty()) patch.bounds_key = key;
    return patch;
}

companion::PanelSizes::Wish size_in(const CommandCall& call) {
    // NaN marks a height that is missing or no number; 0 would look like a height that the page
    // had asked for.
    return {.height = call["height"].as_f64().value_or(std::numeric_limits<double>::quiet_NaN()),
            .mode = call.text("layoutMode"),
            .reason = call.text("reason")};
}

}

void add_panel_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    companion::RuntimeStore& store = companion::companion_runtime_store(context.bridge);
    // The panels are looked up at each call, not at registration, so they may be added to the
    // application later, but before the first of these commands arrives.
    const auto add = [&](std::string_view name, auto act) {
        registry.add(name, [act](CommandCall& call) -> Result<Json> {
            return act(call.application.managed().get<CompanionPanels>(), call);
        });
    };
    add("companion_shell_set_panel_visible", [&store](CompanionPanels& panels, CommandCall& call) -> Result<Json> {
        // Without a boolean "visible" the panel is hidden. The store is turned into JSON only
        // after this has succeeded.
        TRY(panels.visibility.set(call.text("key"), call["visible"].as_bool().value_or(false), patch_in(call),
                                  call.text("reason")));
        return store.to_json();
    });
    add("companion_reply_panel_hide", [&store](CompanionPanels& panels, CommandCall& call) -> Result<Json> {
        TRY(panels.reply.hide(call.text("reason")));
        return store.to_json();
    });
    add("companion_input_panel_resize",
        [](CompanionPanels& panels, CommandCall& call) { return panels.sizes.resize_input(size_in(call)); });
    add("companion_reply_panel_resize", [](CompanionPanels& panels, CommandCall& call) {
        return panels.sizes.resize_reply(call.text("itemId"), size_in(call));
    });
    add("companion_menu_panel_set_layout", [](CompanionPanels& panels, CommandCall& call) {
        return panels.sizes.set_menu_layout(call.text("layoutMode"), call.text("reason"));
    });
    add("companion_input_focus_report", [](CompanionPanels& panels, CommandCall& call) {
        // Generation and attempt say which request for the keyboard the page is answering; when
        // missing they are 0, and a missing "focused" counts as not focused.
        return panels.windows.keyboard().take_report({.generation = call["generation"].as_u64().value_or(0),
                                                      .attempt = call["attempt"].as_u64().value_or(0),
                                                      .focused = call["focused"].as_bool().value_or(false),
                                                      .reason = call.text("reason")});
    });
}

}
