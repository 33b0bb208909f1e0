#include "services/lcu/client_link.hpp"
#include "base/core/missing.hpp"
#include "platform/web_view/application.hpp"
#include "services/lcu/detector.hpp"

namespace tarnivel::lcu {

void start_lcu_detector(const bridge::ServiceContext& context) {
    auto link = std::make_shared<ClientLink>(context);
    context.application.managed().manage(link);
    context.tasks.start("League client detector",
                        [link = link.get()](Scope& scope) { run_lcu_detector_loop(*link, scope); });
}

void refresh_sgp_config(const bridge::ServiceContext&) { missing<"lcu: match history servers">(); }

}
