#pragma once
#include <functional>
#include "base/core/async.hpp"
#include "platform/system/key_hook.hpp"
#include "services/settings/shortcut_bindings.hpp"

namespace tarnivel::input {

// Finds the shortcut that a pressed key completes. Only the shortcuts may be changed from another thread.
class ShortcutKeys {
public:
    using Bindings = std::vector<settings::ShortcutBinding>;
    using Pressed = std::function<void(const settings::ShortcutBinding&)>;
    explicit ShortcutKeys(Pressed pressed) : pressed_(std::move(pressed)) {}

    void install_shortcut_bindings(Bindings bindings) { *bindings_.lock() = std::move(bindings); }
    void follow(const KeyAction& action);

private:
    std::optional<settings::ShortcutBinding> match_shortcut(std::uint32_t key) const;

    const Pressed pressed_;
    Guarded<Bindings> bindings_;
    std::uint8_t modifiers_ = 0;  // those that are held
};

// What the pages call the action; empty for one that isn't theirs.
std::string_view front_end_name(std::string_view action);

}
