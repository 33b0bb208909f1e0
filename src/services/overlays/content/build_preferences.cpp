#include "services/overlays/content/build_preferences.hpp"
#include <algorithm>
#include "base/core/numbers.hpp"

namespace tarnivel::overlays {

namespace {

constexpr std::string_view setting = "buildOverlay";
constexpr auto longest_preview = 30s;

struct Number {
    std::string_view key;
    double usual, least, most;
};
constexpr std::string_view scale_key = "scale";  // in hundredths; the others are whole numbers
constexpr Number numbers[] = {{"offsetX", 0, -8192, 8192},
                              {"offsetY", 0, -8192, 8192},
                              {scale_key, 1, 0.8, 1.5},
                              {"transparency", 58, 20, 85},
                              {"displaySeconds", 8, 3, 15}};
constexpr std::string_view switches[] = {"autoGold", "autoRecall"};
constexpr std::string_view tried_out[] = {"offsetX", "offsetY", scale_key};

Json kept_in_bounds(const Number& number, const Json& value) {
    const double kept = std::clamp(value.as_f64().value_or(number.usual), number.least, number.most);
    if (number.key == scale_key) return std::round(kept * 100) / 100;
    return rounded_i64(kept);
}

bool is_valid(const Json::Member& member) {
    if (std::ranges::find(switches, member.key) != std::end(switches)) return member.value.as_bool().has_value();
    return std::ranges::find(numbers, member.key, &Number::key) != std::end(numbers) && member.value.is_number();
}

}

Json normalize_build_overlay_preferences(const Json& preferences) {
    Json normal = Json::object();
    for (const Number& number : numbers) normal.set(number.key, kept_in_bounds(number, preferences[number.key]));
    for (std::string_view key : switches) normal.set(key, preferences[key].as_bool().value_or(false));
    return normal;
}

bool validate_build_overlay_patch(const Json& patch) {
    return patch.is_object() && !patch.empty() && std::ranges::all_of(patch.members(), is_valid);
}

Json load_build_overlay_preferences(const settings::Settings& settings) {
    return normalize_build_overlay_preferences(*settings.read_setting_value(setting));
}

Result<Json> BuildPreferences::save_build_overlay_preferences(const Json& patch) {
    if (!validate_build_overlay_patch(patch)) return fail("invalid_build_overlay_preferences");
    std::lock_guard changing(changing_);
    Json preferences = load_build_overlay_preferences(settings_);
    for (const auto& [key, value] : patch.members()) preferences.set(key, value);
    preferences = normalize_build_overlay_preferences(preferences);
    if (!settings_.commit_setting_value(setting, preferences)) return fail("build_overlay_preferences_save_failed");
    tell_("main", "build-overlay-preferences-updated", preferences);
    publish_build_overlay_style();
    return preferences;
}

Json BuildPreferences::effective_build_overlay_preferences() const {
    Json preferences = load_build_overlay_preferences(settings_);
    const auto preview = preview_.lock();
    if (*preview)
        for (std::string_view key : tried_out) preferences.set(key, (*preview)->preferences[key]);
    return preferences;
}

Json BuildPreferences::build_overlay_style_payload() const {
    const Json preferences = effective_build_overlay_preferences();
    return Json::object({{"revision", style_revision_.load()},
                         {"scale", preferences["scale"]},
                         {"transparency", preferences["transparency"]}});
}

void BuildPreferences::set_build_overlay_preview(const Json& preferences) {
    Json normal = normalize_build_overlay_preferences(preferences);
    std::lock_guard changing(changing_);
    bool looks_different;
    {
        const auto preview = preview_.lock();
        looks_different = !*preview || (*preview)->preferences[scale_key] != normal[scale_key];
        *preview = Preview{std::move(normal), *preview ? (*preview)->began : clock_.now()};
    }
    if (looks_different) publish_build_overlay_style();
}

void BuildPreferences::clear_build_overlay_preview() { end_preview(Duration::min()); }
void BuildPreferences::expire_build_overlay_preview() { end_preview(longest_preview); }

void BuildPreferences::end_preview(Duration from_age) {
    std::lock_guard changing(changing_);
    {
        const auto preview = preview_.lock();
        if (!*preview || clock_.now() - (*preview)->began < from_age) return;
        preview->reset();
    }
    publish_build_overlay_style();
}

void BuildPreferences::publish_build_overlay_style() {
    ++style_revision_;
    tell_("overlay-build", "build-overlay-style", build_overlay_style_payload());
    style_changed_.raise();
}

}
