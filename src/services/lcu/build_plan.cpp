#include "services/lcu/build_plan.hpp"
#include "base/game/match_fields.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/build_plan_check.hpp"
#include "services/lcu/client_link.hpp"
#include "services/settings/client_locale.hpp"

namespace tarnivel::lcu {

const Json& recommended_setup_of(const Json& plan) {
    return first_present_key(plan, {"recommendedSetup", "recommended_setup"});
}

const Json& recommended_build_of(const Json& plan) {
    return first_present_key(plan, {"recommendedBuild", "recommended_build"});
}

const Json& setup_member(const Json& plan, std::string_view key) {
    const Json* const member = recommended_setup_of(plan).find(key);
    return member ? *member : plan[key];
}

bool is_english_client_locale(const settings::Settings& settings) {
    return settings::client_locale_from_settings(settings) == "en-US";
}

Json write_failure(std::string_view error) { return Json::object({{"success", false}, {"error", error}}); }

Json answer_or_failure(Result<Json> answer) {
    return answer ? *std::move(answer) : write_failure(answer.error().text());
}

Result<PlanWriting> PlanWriting::begin(ClientLink& link, const Scope& scope, const Json& plan) {
    auto connection = bridge::current_lcu_connection(link.bridge);
    if (!connection) return fail("lcu_not_connected");
    return PlanWriting{scope, *link.http, *std::move(connection), plan};
}

Result<> PlanWriting::check_champion() const { return fetch_bp_champ_select_session(scope, http, connection, plan); }

}
