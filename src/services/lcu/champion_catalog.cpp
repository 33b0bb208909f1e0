/*
 * Fills the bridge's champion catalogue with keys and names from the client. The summary load
 * hands over a whole list at once, while the backfill fetches single champions that a session
 * names and the catalogue lacks. The backfill runs as a task of the link and then refreshes the
 * Mayhem context and publishes an update, so that new names get used.
 */
#include "services/lcu/champion_catalog.hpp"
#include <set>
#include "base/core/log.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/champion_catalog.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/announce.hpp"
#include "services/lcu/client_http.hpp"
#include "services/lcu/mayhem_select.hpp"

namespace tarnivel::lcu {

namespace {

constexpr log::Target target{"tarnivel_app_lib::lcu"};

bridge::ChampionEntry entry_of(const Json& champion) {
    return {std::string(champion["alias"].as_text().value_or("")),
            std::string(champion["name"].as_text().value_or(""))};
}

std::set<std::int64_t> unknown_champions(const bridge::BridgeState& state, const Json& session) {
    std::set<std::int64_t> ids;
    // Held until the ids are collected and released on return, so no HTTP request is made under
    // this lock.
    auto inner = state.inner.lock();
    auto add = [&](std::int64_t id) {
        // A missing championId arrives as 0. Zero and negative ids must be dropped before the
        // cast, which would turn -1 into a huge unsigned number.
        if (id > 0 && !inner->champion_catalog.contains(static_cast<std::uint64_t>(id))) ids.insert(id);
    };
    for (const char* list : {"myTeam", "theirTeam", "benchChampions"})
        for (const Json& entry : session[list].items()) add(entry["championId"].as_i64().value_or(0));
    // In Mayhem the offered champions are taken from the bridge, not from the session passed in.
    if (bridge::is_current_session_mayhem(*inner))
        for (const std::int64_t id : inner->teambuilder_subset_champion_ids) add(id);
    return ids;
}

void backfill_champion_cache(ClientLink& link, const Scope& scope, const Json& session) {
    const auto connection = bridge::current_lcu_connection(link.bridge);
    if (!connection) return;
    const auto ids = unknown_champions(link.bridge, session);
    if (ids.empty()) return;

    log::info(target, "backfilling champion cache", {{"count", ids.size()}});
    for (const std::int64_t id : ids) {
        const auto champion = lcu_get_json(scope, *link.http, *connection, resource::champion_detail(id));
        // Checked before the error, so a request that fails during shutdown isn't logged. Entries
        // inserted so far stay.
        if (scope.stopping()) return;
        if (!champion) {
            log::warn(target, "champion detail fetch failed", {{"champion_id", id}, {"e", champion.error().text()}});
            continue;
        }
        // Without an alias nothing is stored, so the champion stays unknown and is asked for again
        // by the next backfill.
        if (auto entry = entry_of(*champion); !entry.key.empty())
            bridge::insert_champion_catalog_entry(link.bridge, static_cast<std::uint64_t>(id), std::move(entry));
    }
}

}

void load_champion_summary(ClientLink& link, const Scope& scope, const LcuConnection& connection) {
    const auto summary = lcu_get_json(scope, *link.http, connection, resource::champion_summary);
    if (!summary) {
        if (!scope.stopping()) log::warn(target, "champion_summary fetch failed", {{"err", summary.error().text()}});
        return;
    }
    bridge::ChampionEntries champions;
    for (const Json& champion : summary->items()) {
        const std::int64_t id = champion["id"].as_i64().value_or(0);
        // Rows without a positive id or an alias are left out; if an id comes twice, the later row
        // wins.
        if (auto entry = entry_of(champion); id > 0 && !entry.key.empty())
            champions[static_cast<std::uint64_t>(id)] = std::move(entry);
    }
    log::info(target, "champion cache loaded", {{"count", champions.size()}});
    bridge::store_champion_catalog(link.bridge, std::move(champions));
}

void start_champion_catalogue_backfill(ClientLink& link, Json session) {
    // The task owns its copy of the session, as the caller's may be gone when it runs. The link is
    // only referenced and must outlive the task.
    link.tasks.start("champion catalogue", [&link, session = std::move(session)](const Scope& scope) {
        backfill_champion_cache(link, scope, session);
        refresh_mayhem_context_from_store(link.bridge);
        publish_lcu_update(link);
    });
}

}
