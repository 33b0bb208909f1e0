#pragma once
#include <string_view>
#include "base/game/roles.hpp"
#include "services/settings/settings.hpp"

// The coach's features that can be switched for each role: "statusLights", "liveBubbles", "openingMainline" and
// "midLateMainline". The user chooses, and a policy from the backend can switch off what rests on AI.
namespace tarnivel::coach {

// Only a switch that says so turns a feature off.
bool role_feature_enabled(const settings::Settings& settings, MatchRole role, std::string_view feature);

// All of it in one document, with the quests' difficulty and display
Json load_runtime_features(const settings::Settings& settings);

// The policy as one complete document, whatever the backend sent
Json normalize_ai_feature_policy(const Json& policy);

// A payload for the pages says in which language its texts are.
Json with_locale_field(const settings::Settings& settings, Json payload);

}
