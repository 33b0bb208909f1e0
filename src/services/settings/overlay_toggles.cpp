#include "services/settings/overlay_toggles.hpp"
#include <algorithm>

namespace tarnivel::settings {

namespace {

constexpr std::pair<std::string_view, bool> toggles[] = {
    {"bp", true},
    {"lane", true},
    {"minimap", true},
    {"economy", true},
    {"mayhem", true},
    {"mayhemDraft", true},
    {"postgameRecall", true},
    {"buildRecommendations", true},
    {"draftBpStandalone", false},
    {"draftSummaryStandalone", false},
    {"draftChallengeStandalone", false},
    {"draftTeamStandalone", false},
};
constexpr std::size_t first_panel = 8;

}

Json read_overlay_toggles(const Settings& settings) {
    const auto stored = settings.read_setting_value("overlayToggles");
    Json read;
    for (const auto& [id, enabled] : toggles) read.set(id, stored[id].as_bool().value_or(enabled));
    return read;
}

std::optional<int> standalone_draft_panel(std::string_view toggle_id) {
    for (std::size_t i = first_panel; i < std::size(toggles); ++i)
        if (toggles[i].first == toggle_id) return static_cast<int>(i - first_panel);
    return {};
}

std::string_view draft_panel_toggle(int panel) { return toggles[first_panel + static_cast<std::size_t>(panel)].first; }

Result<Json> set_overlay_toggle(Settings& settings, std::string_view id, bool enabled) {
    if (std::ranges::find(toggles, id, &std::pair<std::string_view, bool>::first) == std::end(toggles)) return Json();
    Json changed;
    for (const auto& [known, by_default] : toggles) changed.set(known, by_default);
    TRY(settings.change_settings([&](SettingsDocument& document) -> Result<> {
        // Switches that this version doesn't know stay for the one that does.
        for (const auto& [key, value] : document["overlayToggles"].members()) changed.set(key, value);
        changed.set(id, enabled);
        document.set("overlayToggles", changed);
        return {};
    }));
    return changed;
}

}
