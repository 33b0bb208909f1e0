#pragma once
#include "base/core/observers.hpp"
#include "services/settings/settings.hpp"

namespace tarnivel::settings {

// Changes the player's shortcuts. A change that would leave two actions on the same keys is refused as a whole.
class ShortcutSettings {
public:
    explicit ShortcutSettings(Settings& settings) : settings_(settings) {}

    // The patch names actions and their new combinations. Returns all shortcuts, or fails with
    // "shortcut_registry_invalid:" and the report of what collides.
    Result<Json> save_shortcut_settings(Json patch);

    // The same check without the change; the report as pages get it.
    Result<Json> inspect_shortcut_conflicts(Json patch) const;

    Observers<const Json&> saved;  // with all shortcuts, after the write

private:
    Settings& settings_;
};

}
