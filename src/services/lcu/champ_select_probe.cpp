/*
 * Asks the client over HTTP for its normal champion-select session and for the team builder's, and
 * stores what it finds. Each answer is judged as found, missing or unknown, and the two judgements
 * together drive a miss counter in the bridge. One find resets it, two misses raise it, and
 * anything else leaves it alone. A stored select is ended only after repeated misses, so a single
 * empty answer doesn't wipe it.
 */
#include "services/lcu/champ_select_probe.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/announce.hpp"
#include "services/lcu/champ_select.hpp"
#include "services/lcu/champ_select_end.hpp"
#include "services/lcu/champion_catalog.hpp"
#include "services/lcu/client_data.hpp"
#include "services/lcu/client_http.hpp"
#include "services/lcu/gameflow.hpp"
#include "services/lcu/mayhem_select.hpp"

namespace tarnivel::lcu {

namespace {

constexpr log::Target target{"tarnivel_app_lib::lcu"};
// Misses one to three are only logged; the fourth ends a stored select. A find in between starts
// the count again.
constexpr std::uint32_t misses_to_clear = 4;

// A client that doesn't answer says nothing about its champion select.
enum class Seen { found, missing, unknown };

// Not found and bad request are real answers, so they count as a miss. Other errors leave the
// question open.
Seen after_error(const Error& error) { return is_not_found_or_bad_request(error) ? Seen::missing : Seen::unknown; }

void take_session(ClientLink& link, const Json& session) {
    // An unchanged session only refreshes the Mayhem context, so repeated probes don't send the
    // same event and start the same backfill again.
    if (session == current_primary_champ_select_session(link.bridge))
        return refresh_mayhem_champ_select_context(link.bridge, session);
    if (!store_champ_select_session(link.bridge, session)) return;
    emit_champ_select_session(link, session);
    start_champion_catalogue_backfill(link, session);
    refresh_mayhem_champ_select_context(link.bridge, session);
    publish_lcu_update(link);
}

Seen probe_session(ClientLink& link, const Scope& scope, const LcuConnection& connection, std::string_view reason) {
    const auto session = lcu_get_json(scope, *link.http, connection, resource::champ_select_session);
    if (!session) {
        log::debug(target, "LCU HTTP champ-select probe missed normal session",
                   {{"err", session.error().text()}, {"reason", reason}});
        return after_error(session.error());
    }
    // A successful answer without content counts as a miss, just like a not-found.
    if (!bridge::is_filled_object(*session)) return Seen::missing;
    take_session(link, *session);
    return Seen::found;
}

Seen probe_team_builder(ClientLink& link, const Scope& scope, const LcuConnection& connection,
                        std::string_view reason) {
    const auto answer = lcu_get_json(scope, *link.http, connection, resource::team_builder_session);
    if (!answer) {
        log::debug(target, "LCU HTTP champ-select probe missed team-builder session",
                   {{"err", answer.error().text()}, {"reason", reason}});
        return after_error(answer.error());
    }
    if (!apply_teambuilder_champ_select_session(link, *answer)) return Seen::missing;
    // Runs even when the session is the same as before, so in Mayhem each find by this probe
    // refreshes the context and publishes.
    if (bridge::is_current_session_mayhem(link.bridge)) {
        refresh_mayhem_context_from_store(link.bridge);
        publish_lcu_update(link);
    }
    return Seen::found;
}

void count_miss(ClientLink& link, std::string_view reason) {
    const std::uint32_t misses = bump_champ_select_miss_count(link.bridge);
    // The count goes on rising while no session is stored, hence the comparison with >= and not
    // with an exact number.
    if (misses >= misses_to_clear && bridge::has_champ_select_session(link.bridge)) {
        clear_stale_champ_select(link, reason);
        reset_champ_select_miss_count(link.bridge);
        return;
    }
    log::debug(target, "LCU HTTP champ-select miss debounced",
               {{"miss_count", misses}, {"threshold", misses_to_clear}, {"reason", reason}});
}

}

void probe_champ_select_http(ClientLink& link, const Scope& scope, const LcuConnection& connection,
                             std::string_view reason) {
    const Seen session = probe_session(link, scope, connection, reason);
    // Asked even when the normal session was found, because the two are stored separately and
    // either may have changed.
    const Seen team_builder = probe_team_builder(link, scope, connection, reason);
    if (session == Seen::found || team_builder == Seen::found)
        reset_champ_select_miss_count(link.bridge);
    else if (session == Seen::missing && team_builder == Seen::missing)
        count_miss(link, reason);
}

bool apply_teambuilder_champ_select_session(ClientLink& link, const Json& data) {
    const auto session = team_builder_champ_select_session(data);
    if (!session) return false;
    // An empty list leaves the ids stored earlier in place.
    if (auto ids = champion_id_list((*session)["teambuilderSubsetChampionIds"]); !ids.empty())
        store_teambuilder_subset_champion_ids(link.bridge, std::move(ids));
    // Must be compared before storing, since afterwards the stored session would be the new one.
    const bool differs = *session != current_teambuilder_session(link.bridge);
    const bool changed = store_teambuilder_session(link.bridge, *session) && differs;
    refresh_mayhem_champ_select_context(link.bridge, *session);
    if (changed) {
        start_champion_catalogue_backfill(link, *session);
        publish_lcu_update(link);
    }
    // True means that the data was a champion select, not that anything changed.
    return true;
}

}
