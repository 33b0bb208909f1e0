#include "services/settings/beta_coach_features.hpp"
#include <algorithm>
#include <array>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "services/settings/debug_tools.hpp"

namespace tarnivel::settings {

namespace {

constexpr std::string_view migration = "lane_status_lights_default_off_2026_10";
constexpr std::array<std::string_view, 5> roles = {"TOP", "JUNGLE", "MID", "ADC", "SUPPORT"};
constexpr std::array<std::string_view, 4> features = {"openingMainline", "midLateMainline", "liveBubbles",
                                                      "statusLights"};

const Json& first_present(const Json& record, std::initializer_list<std::string_view> keys) {
    for (const Json* place : {&record, &record["settings"]})
        for (const std::string_view key : keys)
            if (const Json* found = place->find(key)) return *found;
    static const Json null;
    return null;
}

bool is_all_off(const Json& role) {
    return std::ranges::all_of(features, [&](auto feature) { return role[feature].as_bool() == false; });
}

Json normalize_role(std::string_view role, const Json& stored, bool status_lights_migrated) {
    const bool repair = !status_lights_migrated && role == "MID" && is_all_off(stored);
    Json normal;
    for (const std::string_view feature : features) {
        const bool by_default = feature != "statusLights" || role == "JUNGLE";
        normal.set(feature, repair || stored[feature].as_bool().value_or(by_default));
    }
    return normal;
}

std::string_view normalize_display_mode(const Json& value) {
    const std::string mode = ascii_lower(trim(value.as_text().value_or("")));
    if (mode == "minimal" || mode == "compact" || mode == "quiet") return "minimal";
    if (mode == "detailed" || mode == "full" || mode == "debug") return "detailed";
    return "standard";
}

}

std::string_view normalize_beta_quest_difficulty(const Json& value) {
    const std::string difficulty = ascii_lower(trim(value.as_text().value_or("")));
    if (difficulty == "easy" || difficulty == "light" || difficulty == "casual") return "easy";
    if (difficulty == "hard" || difficulty == "hardcore") return "hard";
    if (difficulty == "advanced") return "advanced";
    return "standard";
}

Json normalize_beta_coach_features(const Json& stored, bool status_lights_migrated) {
    const Json& by_role = stored["roles"].is_object() ? stored["roles"] : stored;
    Json normal;
    for (const std::string_view role : roles) {
        const Json* found = by_role.find(role);
        normal.set(role, normalize_role(role, found ? *found : by_role[ascii_lower(role)], status_lights_migrated));
    }
    normal.set("questDifficulty",
               normalize_beta_quest_difficulty(first_present(stored, {"questDifficulty", "quest_difficulty"})));
    normal.set("questDisplayMode",
               normalize_display_mode(first_present(stored, {"questDisplayMode", "quest_display_mode"})));
    return normal;
}

bool status_lights_migrated(const Json& migrations) {
    return std::ranges::any_of(migrations.items(), [](const Json& done) { return done.as_text() == migration; });
}

std::optional<SettingsDocument> migrate_beta_coach_features(const SettingsDocument& document) {
    if (status_lights_migrated(document["betaCoachFeaturesMigrations"])) return {};

    Json choices = normalize_beta_coach_features(document["betaCoachFeatures"], false);
    for (const std::string_view role : roles)
        if (role != "JUNGLE") choices.member(role).set("statusLights", false);
    Json migrations = document["betaCoachFeaturesMigrations"];
    migrations.push(migration);

    SettingsDocument migrated = document;
    migrated.set("betaCoachFeatures", std::move(choices));
    migrated.set("betaCoachFeaturesMigrations", std::move(migrations));
    return migrated;
}

bool quest_debug_flags(const Settings& settings) { return read_debug_tools(settings).raw_capture; }

}
