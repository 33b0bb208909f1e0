#include "commands/matches/lcu_runtime.hpp"
#include "base/core/text.hpp"
#include "base/core/urls.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/player_inspector.hpp"
#include "services/lcu/client_http.hpp"
#include "services/lcu/client_link.hpp"
#include "services/lcu/detector_status.hpp"
#include "services/lcu/runtime_catalog.hpp"

namespace tarnivel::commands {

namespace {

Json list_lcu_clients(Application& application) {
    Json clients = Json::array();
    if (auto* link = application.managed().find<lcu::ClientLink>()) {
        const auto selection = link->selection.lock();
        for (const lcu::ClientChoice& choice : selection->choices()) clients.push(choice.to_json());
    }
    return Json::object({{"clients", std::move(clients)}});
}

Result<Json> select_lcu_client_candidate(Application& application, std::string_view id) {
    auto* link = application.managed().find<lcu::ClientLink>();
    if (!link) return fail("lcu_selection_unavailable");
    if (!link->selection.lock()->select(id)) return fail("lcu_selection_expired");
    link->redetect.raise();
    return Json::object({{"success", true}});
}

Result<lcu::LcuConnection> connected_client(const lcu::ClientLink& link) {
    auto connection = bridge::current_lcu_connection(link.bridge);
    if (!connection) return fail("LCU credentials unavailable");
    return *std::move(connection);
}

Result<Json> runtime_catalog(lcu::ClientLink& link, const Scope& scope, bool refresh) {
    if (!refresh) {
        Json stored = link.bridge.inner.lock()->lcu_runtime_catalog;
        if (stored.is_object()) return stored;
    }
    return lcu::refresh_lcu_runtime_catalogs(link, scope, TRY(connected_client(link)));
}

Result<Json> visible_challenge_profile(const lcu::ClientLink& link, const Scope& scope, std::string_view puuid) {
    if (!bridge::is_inspected_player(link.bridge, puuid))
        return Json::object({{"success", false}, {"error", "player_not_visible_in_current_roster"}});
    const lcu::LcuConnection connection = TRY(connected_client(link));
    Json profile =
        TRY(lcu::lcu_get_json(scope, *link.http, connection,
                              fmt::format("/lol-challenges/v1/summary-player-data/player/{}", encode_segment(puuid))));
    return Json::object(
        {{"success", true}, {"puuid", puuid}, {"data", std::move(profile)}, {"source", "lcu-challenges"}});
}

}

void add_lcu_runtime_commands(CommandRegistry& registry) {
    registry.add("runtime_get_lcu_diagnostic", [](CommandCall& call) -> Result<Json> {
        return lcu::lcu_detector_status(call.application.managed().get<bridge::BridgeState>());
    });
    registry.add("runtime_request_lcu_redetect", [](CommandCall& call) -> Result<Json> {
        return Json::object({{"success", true}, {"requested", lcu::redetect_lcu_client(call.application)}});
    });
    registry.add("runtime_list_lcu_clients",
                 [](CommandCall& call) -> Result<Json> { return list_lcu_clients(call.application); });
    registry.add("runtime_select_lcu_client", [](CommandCall& call) {
        return select_lcu_client_candidate(call.application, call.text("candidateId"));
    });
    registry.add("lcu_runtime_get_catalog", [](CommandCall& call) {
        return runtime_catalog(call.application.managed().get<lcu::ClientLink>(), call.scope,
                               call["refresh"].as_bool() == true);
    });
    registry.add("lcu_runtime_get_visible_challenge_profile", [](CommandCall& call) {
        return visible_challenge_profile(call.application.managed().get<lcu::ClientLink>(), call.scope,
                                         trim(call.text("puuid")));
    });
}

}
