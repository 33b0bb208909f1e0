#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"
#include "services/settings/settings_document.hpp"

// The user's choices of newer coach features for each role, kept under `betaCoachFeatures`.
namespace tarnivel::settings {

class Settings;

// Whatever is stored, as one complete document: five roles with four switches each, the quests' difficulty and their
// display. A middle lane with everything off comes from an old fault and is switched on again, unless the document has
// been migrated since.
Json normalize_beta_coach_features(const Json& stored, bool status_lights_migrated);
std::string_view normalize_beta_quest_difficulty(const Json& value);

// Whether the lane status lights were switched off by default in these settings: `betaCoachFeaturesMigrations`.
bool status_lights_migrated(const Json& migrations);

// Does that, once for each settings document; nothing when it has been done.
std::optional<SettingsDocument> migrate_beta_coach_features(const SettingsDocument& document);

// Whether a developer has switched on the capture of raw events and answers.
bool quest_debug_flags(const Settings& settings);

}
