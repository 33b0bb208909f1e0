#include "commands/matches/lcu_runtime.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/lcu/client_link.hpp"
#include "services/lcu/detector_status.hpp"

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
}

}
