#pragma once
#include <optional>
#include "services/settings/settings.hpp"

namespace tarnivel::settings {

// Moves stored combinations that are still the old defaults to the new ones for the left hand, once for each settings
// document; nothing when it has been done.
std::optional<SettingsDocument> migrate_left_hand_defaults(const SettingsDocument& document);

}
