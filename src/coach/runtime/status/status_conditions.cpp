/*
 * Gathers settings, client state and the user's reminder rules into one plain value for the rest
 * of the tick. Switches that depend on each other are combined here, so later stages test a single
 * flag. The main case is the jungle call light: if the user's rules already light up for a call,
 * the coach's own status lights are turned off.
 */
#include "coach/runtime/status/status_conditions.hpp"
#include <algorithm>
#include "base/game/condition_kinds.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/reminders/library/game_rules.hpp"
#include "coach/reminders/rules/rule_roles.hpp"
#include "coach/runtime/live_state.hpp"
#include "coach/runtime/voice_permission_runtime.hpp"
#include "services/bridge/coach_documents.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/runtime_evidence.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/runtime_load_policy.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

// The names must match exactly. Any other call gives empty text, which the rule check below takes
// as having no light.
std::string_view jungle_call_light_colour(std::string_view call) {
    if (call == "gank" || call == "rescue" || call == "countergank") return "green";
    if (call == "gank_almost" || call == "wave_short") return "yellow";
    if (call == "gank_skip" || call == "self_state" || call == "ally_changed") return "red";
    return {};
}

// One rule is enough, but it has to meet everything at once: enabled, with a light object, meant
// for the role, and with a condition on a call that has a colour. A rule on "gank" counts; one on
// a call missing from the table above doesn't. An absent "enabled" reads as off.
bool jungle_call_lights_in_rules(MatchRole role, const Json& rules) {
    auto lights_for_call = [](const Json& condition) {
        return condition_kind(condition) == ConditionKind::jungle_call &&
               !jungle_call_light_colour(condition["call"].as_text().value_or("")).empty();
    };
    return role == MatchRole::jungle && std::ranges::any_of(rules.items(), [&](const Json& rule) {
               return rule["enabled"].as_bool() == true && rule["light"].is_object() &&
                      rule_applies_to_role(rule, match_role_label(role)) &&
                      std::ranges::any_of(rule["conditions"].items(), lights_for_call);
           });
}

StatusConditions read_status_conditions(const CoachServices& services, const GuardedLiveState& live, MatchRole role,
                                        bool requests_are_ready) {
    const settings::Settings& settings = services.settings;
    const bool live_bubbles = role_feature_enabled(settings, role, "liveBubbles");
    const bool is_spoken = player_wants_to_hear(services, live, Json());
    // The role is tested first so that the rules are loaded only for a jungler.
    const bool in_rules =
        role == MatchRole::jungle && jungle_call_lights_in_rules(role, *load_game_reminder_rules(services));
    // Own lights and lights in rules are never both true. Returns need the voice, live bubbles and
    // their own setting, while opponents need no voice, so those cards still appear when the coach
    // is silent. A missing reminder light preference counts as off.
    StatusConditions conditions{
        .in_game = is_playing(bridge::current_gameflow_phase(services.bridge)),
        .smooth_mode = settings::smooth_mode_enabled(settings),
        .status_lights = !in_rules && role_feature_enabled(settings, role, "statusLights"),
        .lights_in_rules = in_rules,
        .live_bubbles = live_bubbles,
        .returns_are_spoken = is_spoken && live_bubbles && settings::system_reminder_enabled(settings, "returns"),
        .opponents_are_told = live_bubbles && settings::system_reminder_enabled(settings, "opponents"),
        .reminder_lights = settings::read_reminder_preferences(settings)["reminderLightEnabled"].as_bool() == true,
        .requests_are_ready = requests_are_ready,
        .locale = settings::client_locale_from_settings(settings),
        .transport_generation = bridge::lcu_transport_status(services.bridge).generation,
        .map_id = bridge::current_map_id(services.bridge)};
    // In smooth mode the evidence isn't fetched and the context keeps its default value.
    if (!conditions.smooth_mode) conditions.bridge_context = bridge::fresh_runtime_evidence(services.bridge);
    // Other roles keep an empty plan, so whoever reads it must allow for that.
    if (role == MatchRole::jungle) conditions.coach_plan = bridge::current_match_plan(services.bridge).coach_plan;
    return conditions;
}

}
