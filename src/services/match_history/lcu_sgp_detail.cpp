#include "services/match_history/lcu_sgp_detail.hpp"
#include "services/lcu/lcu_sgp_circuit.hpp"

namespace tarnivel::match_history {

using lcu::SgpError;

lcu::SgpResult<> fetch_sgp_game_detail(lcu::ClientLink& link, const Scope& scope, const lcu::SgpAccess& access,
                                       std::int64_t game_id) {
    if (lcu::sgp_circuit_open(link))
        return std::unexpected(
            SgpError{.kind = SgpError::Kind::Http, .text = std::string(lcu::sgp_circuit_open_error), .status = 503});
    auto summary = lcu::fetch_sgp_match_summary(link, scope, access, game_id);
    if (summary)
        lcu::reset_sgp_circuit(link);
    else if (summary.error().kind != SgpError::Kind::Unauthorized && scope.check())
        lcu::record_sgp_failure(link, "detail", lcu::describe_sgp_error(summary.error()));
    return summary;
}

}
