/*
 * Reads facts from the client over HTTP, stores them in the bridge state and announces them. The
 * catalog refresh runs in the caller's scope and returns its record; the end-of-game results are
 * read in a task of their own. Both store first, then emit an event and publish the update.
 */
#include "services/lcu/runtime_catalog.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/announce.hpp"
#include "services/lcu/client_data.hpp"
#include "services/lcu/client_http.hpp"
#include "services/lcu/concurrent_requests.hpp"

namespace tarnivel::lcu {

namespace {

constexpr log::Target target{"tarnivel_app_lib::lcu"};

// One failed request costs only its own entry, which turns null; the others still make a catalog.
Json value_or_null(Result<Json>& answer, std::string_view complaint) {
    if (answer) return *std::move(answer);
    log::debug(target, complaint, {{"error", answer.error().text()}});
    return {};
}

void capture_end_of_game_stats(ClientLink& link, const Scope& scope, const LcuConnection& connection) {
    auto answers =
        lcu_get_all(link, scope, connection, {resource::end_of_game_stats, resource::game_client_end_of_game_stats});
    constexpr std::array<std::string_view, 2> sources{"eog-stats-block", "gameclient-eog-stats-block"};
    // The request order is the order of preference and has to match sources. The first answer that
    // is an object ends the search, so one settlement is stored even if both requests succeed.
    for (std::size_t i = 0; i < answers.size(); ++i) {
        if (!answers[i] || !answers[i]->is_object()) continue;
        store_end_of_game_stats(link.bridge, *answers[i]);
        emit(link, "lcu-end-of-game-stats", *std::move(answers[i]));
        publish_lcu_update(link);
        log::debug(target, "LCU end-of-game settlement captured", {{"source", sources[i]}});
        return;
    }
    log::debug(target, "LCU end-of-game HTTP fallbacks unavailable");
}

}

Json refresh_lcu_runtime_catalogs(ClientLink& link, const Scope& scope, const LcuConnection& connection) {
    auto answers =
        lcu_get_all(link, scope, connection, {resource::game_version, resource::queues, resource::local_challenges});
    Json version = value_or_null(answers[0], "LCU game-version catalog refresh unavailable");
    Json queues = value_or_null(answers[1], "LCU queue catalog refresh unavailable");
    Json challenges = value_or_null(answers[2], "LCU local Challenges profile refresh unavailable");
    // Worked out here because the values are moved away into the catalog below.
    const Json availability = Json::object({{"gameVersion", json_is_present(version)},
                                            {"queues", json_is_present(queues)},
                                            {"localChallengeSummary", json_is_present(challenges)}});
    Json catalog = Json::object({
        {"schemaVersion", "lcu_runtime_catalog_v1"},
        {"updatedAtMs", link.bridge.clock().unix_ms_u64()},
        {"gameVersion", std::move(version)},
        {"queues", std::move(queues)},
        {"localChallengeSummary", std::move(challenges)},
        {"availability", availability},
    });
    // A record that wasn't stored must not be announced either, so this returns before the events.
    if (!store_lcu_runtime_catalog(link.bridge, connection, catalog)) return {};
    emit(link, "lcu-runtime-catalog-update", catalog);
    publish_lcu_update(link);
    return catalog;
}

void maybe_capture_end_of_game(ClientLink& link, GamePhase phase) {
    if (!has_match_results(phase)) return;
    // The task may run on after this call, so it takes the connection by value; link is held by
    // reference and must outlive the task. Without a connection nothing starts.
    if (auto connection = bridge::current_lcu_connection(link.bridge))
        link.tasks.start("end-of-game results", [&link, connection = *std::move(connection)](const Scope& scope) {
            capture_end_of_game_stats(link, scope, connection);
        });
}

}
