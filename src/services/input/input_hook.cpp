#include "services/input/input_hook.hpp"
#include "base/core/log.hpp"
#include "base/core/missing.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/input/shortcut_keys.hpp"

namespace tarnivel::input {

namespace {

constexpr log::Target target{"tarnivel_app_lib::input_hook"};

void run_shortcut_action(const settings::ShortcutBinding&) {
    missing<"input: shortcuts that do more than tell pages">();
}

void trigger_shortcut(Application& application, const settings::ShortcutBinding& binding) {
    const std::string_view name = front_end_name(binding.action);
    if (name.empty()) return run_shortcut_action(binding);
    bridge::emit_to_all(application, "shortcut-triggered", name);
}

}

void start_input_hook(const bridge::ServiceContext& context, std::function<void(std::uint32_t key)> pressed) {
    auto hook = KeyHook::open();
    if (!hook) return log::error(target, "the keyboard can't be followed", {{"error", hook.error().text()}});
    auto keys = std::make_shared<ShortcutKeys>(
        [&application = context.application](const auto& binding) { trigger_shortcut(application, binding); });
    context.application.managed().manage(keys);
    reload_shortcut_bindings(context);
    const auto follow = [keys, pressed = std::move(pressed)](const KeyAction& action) {
        if (action.is_press) pressed(action.key);
        keys->follow(action);
    };
    context.tasks.start("input-hook", [follow, hook = std::shared_ptr<KeyHook>(*std::move(hook))](const Scope& scope) {
        if (auto served = hook->serve(scope, follow); !served)
            log::warn(target, "the keyboard isn't followed any more", {{"error", served.error().text()}});
    });
}

void reload_shortcut_bindings(const bridge::ServiceContext& context) {
    auto* const keys = context.application.managed().find<ShortcutKeys>();
    if (!keys) return;
    auto bindings = settings::load_effective_shortcut_bindings(context.settings);
    log::info(target, "input_hook: shortcut bindings reloaded", {{"count", bindings.size()}});
    keys->install_shortcut_bindings(std::move(bindings));
}

void set_overlays_visible_flag(bool) { missing<"input: keys that belong to a visible overlay">(); }

}
