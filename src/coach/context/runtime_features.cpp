/*
 * Decides which coach features are on for which role, from the user's choices and the backend's
 * policy. read_switches() loads both, Switches::on() joins them, and flags_by_role() spreads any
 * such test over the five roles and four features. Whatever isn't told counts as on. The policy
 * can also be written out alone, in one fixed shape.
 */
#include "coach/context/runtime_features.hpp"
#include <algorithm>
#include "base/core/json_spellings.hpp"
#include "base/core/text.hpp"
#include "services/settings/beta_coach_features.hpp"
#include "services/settings/client_locale.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view roles[] = {"TOP", "JUNGLE", "MID", "ADC", "SUPPORT"};
constexpr std::string_view features[] = {"statusLights", "liveBubbles", "midLateMainline", "openingMainline"};

const Json& role_entry(const Json& document, std::string_view role) {
    // Takes the roles from a "roles" member or from the document itself, and in upper or lower
    // case: {"roles": {"TOP": …}} and {"top": …} both work. The lower case counts only where the
    // upper one holds no object.
    const Json& table = document["roles"].is_object() ? document["roles"] : document;
    const Json& entry = table[role];
    return entry.is_object() ? entry : table[ascii_lower(role)];
}

bool allows(const Json& document, std::string_view role, std::string_view feature) {
    // A missing entry, a missing feature and a value that isn't a boolean all end as true.
    return role_entry(document, role)[feature].as_bool().value_or(true);
}

bool policy_enabled(const Json& policy) { return policy["enabled"].as_bool().value_or(true); }

struct Switches {
    Json choices;
    settings::SettingValue policy;

    bool on(std::string_view role, std::string_view feature) const {
        // All three must agree. If the user allows a feature and the policy is enabled, a false
        // for that role in the policy still turns it off.
        return allows(choices, role, feature) && policy_enabled(*policy) && allows(*policy, role, feature);
    }
};

Switches read_switches(const settings::Settings& settings) {
    const auto choices = settings.read_setting_value("betaCoachFeatures");
    // The record of migrations is needed to read the choices: normalizing them depends on whether
    // the status lights were migrated.
    const auto migrations = settings.read_setting_value("betaCoachFeaturesMigrations");
    return {settings::normalize_beta_coach_features(*choices, settings::status_lights_migrated(*migrations)),
            settings.read_setting_value("aiFeaturePolicy")};
}

template <class IsOn>
Json flags_by_role(IsOn is_on) {
    Json table;
    for (std::string_view role : roles)
        for (std::string_view feature : features) table.member(role).set(feature, is_on(role, feature));
    return table;
}

}

bool role_feature_enabled(const settings::Settings& settings, MatchRole role, std::string_view feature) {
    // An unknown role or a name outside the list is answered with true before any setting is read.
    if (role == MatchRole::unknown || std::ranges::find(features, feature) == std::end(features)) return true;
    return read_switches(settings).on(match_role_label(role), feature);
}

Json load_runtime_features(const settings::Settings& settings) {
    // Read once, so that the twenty flags rest on the same choices and policy.
    const Switches switches = read_switches(settings);
    Json document = flags_by_role([&](auto role, auto feature) { return switches.on(role, feature); });
    for (const char* key : {"questDifficulty", "questDisplayMode"}) document.set(key, switches.choices[key]);
    return document;
}

Json normalize_ai_feature_policy(const Json& policy) {
    const Json* reason = policy.find("reason");
    const auto mayhem = policy["mayhemCompanionV2"].as_bool();
    Json document = Json::object({{"schema_version", "ai_feature_control_v1"},
                                  {"schemaVersion", "ai_feature_control_v1"},
                                  {"enabled", policy_enabled(policy)},
                                  {"mayhemCompanionV2", mayhem},
                                  {"reason", reason ? *reason : Json("")}});
    document.set("roles", flags_by_role([&](auto role, auto feature) { return allows(policy, role, feature); }));
    copy_both_spellings(document, policy, "updatedAt", "updated_at");
    copy_both_spellings(document, policy, "updatedBy", "updated_by");
    return document;
}

Json with_locale_field(const settings::Settings& settings, Json payload) {
    // Other payloads, null among them, have no place for the member and go back unchanged.
    if (payload.is_object()) payload.set("locale", settings::client_locale_from_settings(settings));
    return payload;
}

}
