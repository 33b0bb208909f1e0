/*
 * Decides whether the player really holds the champion that a build plan was made for. The
 * fetching function reads the gameflow phase and the session over HTTP and hands both to the
 * check, which works on plain values and makes no requests of its own. Failures come back as "bp_"
 * codes, so a caller can tell a missing champion select from a wrong champion. The account lookup
 * stands apart and shares only the HTTP helper.
 */
#include "services/lcu/build_plan_check.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"

namespace tarnivel::lcu {

// None when there are no such actions.
static std::optional<bool> has_completed_own_pick(const Json& session, std::int64_t cell) {
    // Stays empty until a pick of this cell turns up, then holds false until one of them is
    // completed. An open pick that comes later can't turn true back into false.
    std::optional<bool> completed;
    for (const Json& group : session["actions"].items())
        for (const Json& action : group.items())
            if (action["type"].as_text() == "pick" && json_i64_or_text(action["actorCellId"]) == cell)
                completed = completed.value_or(false) || action["completed"].as_bool() == true;
    return completed;
}

Result<std::int64_t> build_plan_config_champion_id(const Json& config) {
    const auto id = json_i64_or_text(config["championId"]);
    if (id.value_or(0) <= 0) return fail("bp_config_identity_missing");
    return *id;
}

bool build_plan_requires_selected_champion(const Json& config) {
    return config["requireSelectedChampion"].as_bool() == true;
}

Result<> check_build_plan_champion_selection(std::int64_t champion_id, GamePhase gameflow_phase, const Json& session) {
    if (champion_id < 1) return fail("bp_config_identity_missing");
    if (gameflow_phase != GamePhase::champ_select || !session.is_object()) return fail("bp_champ_select_unavailable");
    const auto cell = json_i64_or_text(session["localPlayerCellId"]);
    // Cell 0 is a valid seat, so only a missing or negative cell is refused.
    if (cell.value_or(-1) < 0) return fail("bp_champion_not_selected");

    const auto team = session["myTeam"].items();
    const auto self =
        std::ranges::find_if(team, [&](const Json& member) { return json_i64_or_text(member["cellId"]) == cell; });
    const auto picked = self == team.end() ? std::nullopt : json_i64_or_text((*self)["championId"]);
    // Compared with false instead of negated: a session without pick actions for this cell gives
    // none and passes, while a champion whose pick is still open is refused.
    if (picked.value_or(0) <= 0 || has_completed_own_pick(session, *cell) == false)
        return fail("bp_champion_not_selected");
    if (picked != champion_id) return fail("bp_champion_mismatch");
    return {};
}

Result<> fetch_bp_champ_select_session(const Scope& scope, HttpClient& http, const LcuConnection& connection,
                                       const Json& config) {
    if (!build_plan_requires_selected_champion(config)) return {};
    // A configuration without a usable champion id fails here, before the client is asked
    // anything.
    const std::int64_t champion_id = TRY(build_plan_config_champion_id(config));
    const auto phase = lcu_get_json(scope, http, connection, resource::gameflow_phase);
    if (!phase) return fail("bp_champ_select_unavailable");
    const auto session = lcu_get_json(scope, http, connection, resource::champ_select_session);
    if (!session) return fail("bp_champ_select_unavailable");
    return check_build_plan_champion_selection(champion_id, game_phase_named(phase->as_text().value_or("")), *session);
}

std::optional<std::string> fetch_current_summoner(const Scope& scope, HttpClient& http,
                                                  const LcuConnection& connection) {
    const auto summoner = lcu_get_json(scope, http, connection, resource::current_summoner);
    // The view only borrows its text, so the result is built as a string of its own.
    const std::string_view puuid = summoner ? trim((*summoner)["puuid"].as_text().value_or("")) : "";
    return puuid.empty() ? std::nullopt : std::optional<std::string>(puuid);
}

}
