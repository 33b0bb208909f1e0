#include "coach/runtime/advice/told_plan.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/match_documents.hpp"
#include "services/bridge/ws_messages.hpp"

namespace tarnivel::coach {

void tell_opening_brief(const bridge::ServiceContext& services, const Json& brief) {
    services.bridge.area<bridge::MatchDocuments>().lock()->opening_brief = brief;
    bridge::tell_everyone(services, "opening-brief-update", brief);
}

void repeat_opening_brief(const bridge::ServiceContext& services) {
    if (!bridge::is_game_running_phase(bridge::current_gameflow_phase(services.bridge))) return;
    Json brief = services.bridge.area<bridge::MatchDocuments>().lock()->opening_brief;
    if (!brief.is_null()) bridge::emit_to_overlay_main(services.application, "opening-brief-update", std::move(brief));
}

}
