#pragma once
#include <bitset>
#include <functional>
#include "platform/system/key_hook.hpp"
#include "services/settings/shortcut_bindings.hpp"

namespace tarnivel::input {

// Makes shortcuts of the keys and buttons that go down and up.
class ShortcutKeys {
public:
    using Binding = settings::ShortcutBinding;
    struct Parts {
        std::function<void(const Binding&)> triggered;        // on the press, or once all of its keys are up again
        std::function<void(const Binding&, bool down)> held;  // also the end of a hold that others have ended before
    };
    explicit ShortcutKeys(Parts parts) : parts_(std::move(parts)) {}

    void install_shortcut_bindings(std::vector<Binding> bindings) { bindings_ = std::move(bindings); }

    void follow(const KeyAction& action);
    void only_watch(const KeyAction& action);  // nothing comes of it, but it is known to be held
    void forget_pending() { pending_.reset(); }

    std::uint8_t modifiers() const;  // settings::ShortcutCombo::Modifier

private:
    void match_shortcut(const KeyAction& action);

    const Parts parts_;
    std::vector<Binding> bindings_;
    std::bitset<256> down_;
    std::optional<Binding> pending_;  // pressed, and triggered when its keys are up
};

bool is_modifier_key(std::uint32_t key);

// What the pages call the action; empty for one that isn't theirs.
std::string_view front_end_name(std::string_view action);

}
