#include "commands/matches/player_inspector.hpp"
#include "services/bridge/bridge.hpp"
#include "services/lcu/inspector.hpp"
#include "services/lcu/inspector/page_requests.hpp"
#include "services/overlays/content/desired_overlays.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/settings/overlay_toggles.hpp"

namespace tarnivel::commands {

namespace {

constexpr std::string_view draft_team_window = "overlay-draft-team";

lcu::ClientLink& link_of(const CommandCall& call) { return call.application.managed().get<lcu::ClientLink>(); }

// The team panel may ask only while it is meant to be seen.
bool draft_team_overlay_wanted(const lcu::ClientLink& link) {
    return settings::read_overlay_toggles(link.settings)["draftTeamStandalone"].as_bool() == true &&
           overlays::draft_overlays_eligible(link.settings, link.bridge) &&
           !link.bridge.area<overlays::OverlayState>().lock()->manually_hidden_overlays.contains(draft_team_window);
}

bool inspector_window_allowed(const CommandCall& call) {
    return call.window.label() != draft_team_window || draft_team_overlay_wanted(link_of(call));
}

}

void add_player_inspector_commands(CommandRegistry& registry) {
    registry.add("player_inspector_get_all", [](CommandCall& call) -> Result<Json> {
        return lcu::resolve_inspector_query_stage(link_of(call).bridge);
    });
    registry.add("player_inspector_set_match_history_tag", [](CommandCall& call) -> Result<Json> {
        bridge::emit_to_all(call.application, "player-inspector-tag-update", call["tag"]);
        return Json::object({{"success", true}, {"tag", call["tag"]}});
    });
    registry.add("player_inspector_reload", [](CommandCall& call) -> Result<Json> {
        if (!inspector_window_allowed(call)) return Json();
        return lcu::reload_player_inspector(link_of(call), call.scope);
    });
    registry.add("player_inspector_reload_player", [](CommandCall& call) {
        return lcu::reload_inspected_player(link_of(call), call.scope, call.text("puuid"));
    });
    registry.add("player_inspector_set_active", [](CommandCall& call) -> Result<Json> {
        const bool active = call["active"].as_bool() == true;
        if (active && !inspector_window_allowed(call)) return Json();
        return lcu::set_player_inspector_active(link_of(call), call.scope, call.window.label(), active);
    });
}

}
