#include "services/lcu/client_link.hpp"
#include "base/core/log.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/detector.hpp"
#include "services/lcu/detector_status.hpp"

namespace tarnivel::lcu {

static constexpr log::Target target{"tarnivel_app_lib::lcu::sgp"};

// Whichever part of the link is started first makes it.
static ClientLink& link_of(const bridge::ServiceContext& context) {
    ManagedObjects& managed = context.application.managed();
    if (!managed.find<ClientLink>()) managed.manage(std::make_shared<ClientLink>(context));
    return managed.get<ClientLink>();
}

void start_lcu_detector(const bridge::ServiceContext& context) {
    context.tasks.start("League client detector",
                        [&link = link_of(context)](Scope& scope) { run_lcu_detector_loop(link, scope); });
}

bool redetect_lcu_client(Application& application) {
    const Json diagnostic = Json::object({{"connected", false},
                                          {"status", "waiting"},
                                          {"reason", "manual-redetect-requested"},
                                          {"currentSummoner", nullptr}});
    auto& bridge = application.managed().get<bridge::BridgeState>();
    bridge::set_current_lcu_connection(bridge, {});
    set_lcu_detector_status(bridge, false, diagnostic);
    bridge::emit_to_all(application, "lcu-diagnostic", diagnostic);

    auto* link = application.managed().find<ClientLink>();
    if (link) link->redetect.raise();
    return link != nullptr;
}

void refresh_sgp_config(const bridge::ServiceContext& context) {
    context.tasks.start("match history servers", [&link = link_of(context)](const Scope& scope) {
        const auto refreshed = link.sgp_servers.refresh_sgp_runtime_config(scope, *link.http);
        if (!refreshed && !scope.stopping())
            log::debug(target, "initial SGP runtime config refresh failed; using cache/builtin",
                       {{"err", refreshed.error().text()}});
    });
}

}
