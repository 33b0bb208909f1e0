/*
 * Asks the client for its session, phase, champion select and team builder session, one after
 * another, and stores and announces the answers as they come. The order counts: the phase may
 * clear a stale champion select, so it is handled before the current one is stored, and the match
 * refresh reads the session and phase from the bridge. A request that fails is passed over and the
 * next one still runs. The catalogues load meanwhile in a task of their own.
 */
#include "services/lcu/initial_sync.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/tracker_bridge.hpp"
#include "services/lcu/announce.hpp"
#include "services/lcu/champ_select.hpp"
#include "services/lcu/champ_select_probe.hpp"
#include "services/lcu/champion_catalog.hpp"
#include "services/lcu/client_data.hpp"
#include "services/lcu/client_http.hpp"
#include "services/lcu/concurrent_requests.hpp"
#include "services/lcu/gameflow.hpp"
#include "services/lcu/inspector.hpp"
#include "services/lcu/mayhem_select.hpp"
#include "services/lcu/runtime_catalog.hpp"

namespace tarnivel::lcu {

namespace {

constexpr log::Target target{"tarnivel_app_lib::lcu"};

// Announces the phase even when it equals the stored one, unlike the poll road, so the pages hear
// it after each sync.
void take_phase(ClientLink& link, const std::string& word) {
    const GamePhase phase = game_phase_named(word);
    if (begins_another_match(phase)) clear_end_of_game_stats(link.bridge);
    // Both must be read before set_gameflow_phase, since the clearing below compares the old phase
    // with the new one.
    const GamePhase old_phase = bridge::current_raw_gameflow_phase(link.bridge);
    const bool has_champ_select = bridge::has_champ_select_session(link.bridge);
    bridge::set_gameflow_phase(link.bridge, word, "http");
    clear_stale_champ_select_on_transition(link, has_champ_select, old_phase, phase);
    if (auto told = bridge::retarget_tracker(phase); !told)
        log::warn(target, "initial_sync: failed to update tracker selection profile",
                  {{"err", told.error().text()}, {"phase", word}});
    emit_gameflow_phase(link, word);
    maybe_capture_end_of_game(link, phase);
}

struct ListsRequest {
    bool keeps_empty = false;  // an empty list replaces the stored one
    std::string_view subset_message, pickable_message;
};
// For the request made with the ordinary champion select session. An empty answer is stored, so
// ids from an earlier draft don't linger.
constexpr ListsRequest before_session{true, "initial_sync: teambuilder subset champion list fetched",
                                      "initial_sync: teambuilder pickable champion IDs fetched (lobby roster)"};
// For the request made once the team builder session is in. An empty answer counts as none here
// and leaves the stored ids alone.
constexpr ListsRequest after_session{false, "initial_sync: teambuilder subset champion list fetched after session",
                                     "initial_sync: teambuilder pickable champion IDs fetched after session"};

// Which champions the team builder offers: only the Mayhem mode has such lists.
void fetch_team_builder_lists(ClientLink& link, const Scope& scope, const LcuConnection& connection,
                              const ListsRequest& request) {
    // The answers stand in the order of the paths: the first holds the subset, the second the
    // pickable champions. Each is handled alone, so one that fails doesn't hold back the other.
    const auto answers =
        lcu_get_all(link, scope, connection, {resource::subset_champions, resource::pickable_champions});
    // Gives nothing both for a failed request and for an empty list that the request doesn't keep;
    // the stored ids then stay as they are.
    auto ids_of = [&](const Result<Json>& answer) -> std::optional<std::vector<std::int64_t>> {
        if (!answer) return {};
        auto ids = champion_id_list(*answer);
        if (ids.empty() && !request.keeps_empty) return {};
        return ids;
    };
    if (auto ids = ids_of(answers[0])) {
        log::info(target, request.subset_message, {{"count", ids->size()}});
        store_teambuilder_subset_champion_ids(link.bridge, *std::move(ids));
    }
    if (auto ids = ids_of(answers[1])) {
        log::debug(target, request.pickable_message, {{"count", ids->size()}});
        store_pickable_champion_ids(link.bridge, *std::move(ids));
    }
}

void take_champ_select(ClientLink& link, const Scope& scope, const LcuConnection& connection, const Json& session) {
    refresh_mayhem_champ_select_context(link.bridge, session);
    // A session that isn't taken into the store ends the step here: no page is told and no list is
    // fetched.
    if (!store_champ_select_session(link.bridge, session)) return;
    emit_champ_select_session(link, session);
    if (bridge::is_current_session_mayhem(link.bridge))
        fetch_team_builder_lists(link, scope, connection, before_session);
    start_champion_catalogue_backfill(link, session);
    // Done a second time because the session and perhaps the lists have been stored since, and
    // before the update is published.
    refresh_mayhem_champ_select_context(link.bridge, session);
    publish_lcu_update(link);
    start_inspector_refresh_pregame(link, session);
}

void take_team_builder(ClientLink& link, const Scope& scope, const LcuConnection& connection, const Json& answer) {
    if (!apply_teambuilder_champ_select_session(link, answer)) return;
    fetch_team_builder_lists(link, scope, connection, after_session);
    // Asked only after the lists, which are fetched here whatever the mode; in other modes there
    // is no context to renew and nothing more to publish.
    if (!bridge::is_current_session_mayhem(link.bridge)) return;
    refresh_mayhem_context_from_store(link.bridge);
    publish_lcu_update(link);
}

}

void run_initial_sync(ClientLink& link, const Scope& scope, const LcuConnection& connection) {
    auto get = [&](std::string_view path) { return lcu_get_json(scope, *link.http, connection, path); };
    // The task may outlive this call, so it copies the connection and works under its own scope.
    // The link is held by reference and must outlive the task.
    link.tasks.start("League client catalogue",
                     [&link, connection](const Scope& own) { refresh_lcu_runtime_catalogs(link, own, connection); });

    if (auto session = get(resource::gameflow_session)) bridge::set_gameflow_session(link.bridge, *std::move(session));
    // An answer that isn't text becomes an empty word, and an empty word is ignored, so the stored
    // phase stays.
    if (const auto answer = get(resource::gameflow_phase))
        if (const std::string phase(trim(answer->as_text().value_or(""))); !phase.empty()) take_phase(link, phase);

    // Read from the bridge instead of the answer above, so a session that was stored earlier still
    // serves when the request failed.
    const Json game = bridge::current_gameflow_session(link.bridge);
    if (game.is_object() && is_loading_or_playing(bridge::current_raw_gameflow_phase(link.bridge)))
        start_inspector_refresh_ingame(link, game);

    if (const auto session = get(resource::champ_select_session); session && session->is_object())
        take_champ_select(link, scope, connection, *session);
    if (const auto answer = get(resource::team_builder_session)) take_team_builder(link, scope, connection, *answer);
    log::info(target, "initial_sync complete");
}

}
