#include "services/lcu/detector.hpp"
#include "base/core/failures.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/tracker_bridge.hpp"
#include "services/diagnostics/session_identity.hpp"
#include "services/lcu/announce.hpp"
#include "services/lcu/champ_select_probe.hpp"
#include "services/lcu/champion_catalog.hpp"
#include "services/lcu/client_data.hpp"
#include "services/lcu/client_http.hpp"
#include "services/lcu/detector_status.hpp"
#include "services/lcu/gameflow.hpp"
#include "services/lcu/inspector.hpp"
#include "services/lcu/sgp_credentials.hpp"
#include "services/lcu/ws.hpp"
#include "services/match_store/connected_accounts.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::lcu {

namespace {

constexpr log::Target target{"tarnivel_app_lib::lcu"};
constexpr auto between_cycles = 3s;
constexpr std::string_view poll_reason = "lcu_detector_http_poll";

void clear_sgp_tokens(bridge::BridgeState& state) { state.inner.lock()->sgp = {}; }

}

bool connection_identity_differs(const std::optional<LcuConnection>& before, const std::optional<LcuConnection>& now) {
    if (!before || !now) return before.has_value() != now.has_value();
    return before->port != now->port || before->password != now->password;
}

bool connection_changed(const std::optional<LcuConnection>& before, const std::optional<LcuConnection>& now) {
    if (connection_identity_differs(before, now)) return true;
    return before &&
           (before->pid != now->pid || before->region != now->region || before->rsoPlatformId != now->rsoPlatformId);
}

void Detector::run_cycle(const Scope& scope, Cycle kind) {
    const bool was_connected = connection_.has_value();
    if (kind == Cycle::anew) forget_client();

    Now now{.discovery = discover_()};
    const bool choices_changed = choose_client_connection(now.discovery, link_.selection);
    now.ambiguous = now.discovery.candidateCount > 1 && !now.connection();
    const Told found{now.discovery.candidateCount, now.discovery.processCount, now.ambiguous,
                     now.discovery.selectionExpired, now.discovery.sources};

    now.connection_changed = connection_changed(connection_, now.connection());
    if (now.connection_changed) {
        change_connection(now.connection());
    } else if (was_connected && !now.connection()) {
        link_.observers.connected.notify(false);  // forgotten a moment ago, and not found again
    } else if (!now.connection() && retention_.active &&
               !keep_identity_retention(retention_, link_.bridge, bridge::game_process_exit_observed())) {
        log::info(target, "Clearing retained in-game LCU identity after active match ended");
        clear_retained_identity(link_.bridge);
    }

    observe_account(scope, now);
    if (now.connection()) poll_gameflow(scope, *now.connection());
    if (scope.stopping()) return;

    const bool transport = bridge::lcu_transport_status(link_.bridge).available;
    const bool fresh_identity = now.connection() && link_.timeline.fresh_identity();
    if (now.connection_changed || choices_changed || found != told_ || transport != told_transport_ ||
        now.summoner != summoner_ || fresh_identity != told_fresh_identity_ || first_cycle_ || kind == Cycle::anew)
        publish_status(now, transport, fresh_identity);
    told_ = found;
    told_transport_ = transport;
    told_fresh_identity_ = fresh_identity;
}

void Detector::forget_client() {
    log::info(target, "manual LCU redetect requested");
    connection_.reset();
    summoner_ = {};
    told_.reset();
    session_.request_stop();
    retention_ = {};
    clear_retained_identity(link_.bridge);
    bridge::set_current_lcu_connection(link_.bridge, {});
    clear_sgp_tokens(link_.bridge);
}

void Detector::change_connection(const std::optional<LcuConnection>& connection) {
    link_.observers.connected.notify(connection.has_value());
    log::info(target, "LCU state change",
              {{"connected", connection.has_value()},
               {"pid", connection ? Json(connection->pid) : Json()},
               {"source", connection ? Json(static_cast<int>(connection->source)) : Json()}});
    if (connection_identity_differs(connection_, connection)) {
        summoner_ = {};
        retain_or_clear_identity(connection.has_value());
    }
    session_.request_stop();
    bridge::set_current_lcu_connection(link_.bridge, connection);
    if (connection)
        follow(*connection);
    else
        clear_sgp_tokens(link_.bridge);
    connection_ = connection;
}

void Detector::retain_or_clear_identity(bool connected) {
    retention_ = {};
    if (!connected) retention_ = start_identity_retention(link_.bridge, bridge::game_process_exit_observed());
    if (retention_.active)
        log::info(target,
                  "LCU closed during active match; retaining bound summoner identity until match ends or client "
                  "reconnects",
                  {{"game_id", retention_.game_id}});
    else
        clear_retained_identity(link_.bridge);
}

void Detector::follow(const LcuConnection& connection) {
    auto start = [&](const char* name, auto work) {
        return link_.tasks.start(
            name, [&link = link_, connection, work](const Scope& scope) { work(link, scope, connection); });
    };
    session_ = start("League client events", supervise_lcu_ws_session);
    start("League client credentials", bootstrap_sgp_credentials);
    start("League client champions", load_champion_summary);
}

Result<Json> Detector::probe_summoner(const Scope& scope, const LcuConnection& connection) {
    return lcu_get_json(scope, *link_.http, connection, resource::current_summoner);
}

void Detector::observe_account(const Scope& scope, Now& now) {
    const Clock& clock = scope.clock();
    const std::uint64_t probe =
        link_.timeline.begin_connection_probe(now.connection().has_value(), clock.unix_ms_u64());
    const TimePoint began = clock.now();
    std::optional<Result<Json>> answer;
    if (now.connection()) answer = probe_summoner(scope, *now.connection());
    if (scope.stopping()) return;

    const auto took = std::chrono::duration_cast<std::chrono::milliseconds>(clock.now() - began).count();
    const auto entry = link_.timeline.finish_connection_probe(probe, classify_connection_probe(answer, summoner_),
                                                              clock.unix_ms_u64(), static_cast<std::uint64_t>(took));
    if (entry)
        log::info(target, "LCU connection observation",
                  {{"diagnostic_session_id", diagnostics::diagnostic_session_id()},
                   {"event", "lcu_connection_probe"},
                   {"diagnostic", entry->to_text()}});

    if (!answer) return;
    now.summoner = *answer ? **answer : summoner_;
    if (now.summoner.is_null()) return;
    if (now.summoner == summoner_ && !current_summoner(link_.bridge).is_null()) return;
    retention_ = {};
    set_current_summoner(link_.bridge, now.summoner);
    now.summoner_stored = true;
}

void Detector::poll_gameflow(const Scope& scope, const LcuConnection& connection) {
    bool changed = false;
    if (auto session = lcu_get_json(scope, *link_.http, connection, resource::gameflow_session))
        changed = store_gameflow_session(link_, *std::move(session));
    // An event that comes during the request is newer than its answer.
    const GamePhase before = bridge::current_raw_gameflow_phase(link_.bridge);
    if (const auto answer = lcu_get_json(scope, *link_.http, connection, resource::gameflow_phase))
        if (const std::string phase(trim(answer->as_text().value_or("")));
            !phase.empty() && bridge::current_raw_gameflow_phase(link_.bridge) == before)
            changed |= observe_gameflow_phase_http(link_, phase, poll_reason);

    const GamePhase phase = bridge::current_raw_gameflow_phase(link_.bridge);
    if (changed) {
        publish_lcu_update(link_);
        const Json session = bridge::current_gameflow_session(link_.bridge);
        if (is_loading_or_playing(phase) && session.is_object()) start_inspector_reload_ingame(link_, session);
    }
    if (wants_champ_select_probe(bridge::has_champ_select_session(link_.bridge), phase))
        probe_champ_select_http(link_, scope, connection, poll_reason);
}

void Detector::publish_status(const Now& now, bool transport_available, bool fresh_identity) {
    const auto& connection = now.connection();
    Json status = build_lcu_detector_status({.connection = connection ? &*connection : nullptr,
                                             .transport_available = transport_available,
                                             .account_ready = fresh_identity,
                                             .current_summoner = now.summoner,
                                             .candidate_count = now.discovery.candidateCount,
                                             .observed_process_count = now.discovery.processCount,
                                             .ambiguous = now.ambiguous});
    attach_discovery_sources(status, now.discovery.sources);
    if (now.discovery.selectionExpired) mark_selection_required(status);

    if (!now.summoner.is_null()) {
        retention_ = {};
        if (!now.summoner_stored) set_current_summoner(link_.bridge, now.summoner);
        settings::set_current_account_puuid(now.summoner["puuid"].as_text().value_or(""));
        match_store::remember_last_connected_account(link_.tasks, settings::current_user_scope_key(), now.summoner);
        link_.observers.account_bound.notify(now.summoner);
    } else if (!connection && !retention_.active) {
        clear_retained_identity(link_.bridge);
    }

    set_lcu_detector_status(link_.bridge, connection.has_value(), status);
    emit(link_, "lcu-diagnostic", std::move(status));
    if (!now.summoner.is_null()) emit(link_, "lcu-profile-update", now.summoner);
    summoner_ = now.summoner;
    first_cycle_ = false;
}

void run_lcu_detector_loop(ClientLink& link, const Scope& scope) {
    DiscoveryCache cache(scope.clock());
    Detector detector(link, [&] {
        return cache.discover(manual_install_folders_from_path(manual_install_path_text(link.settings)));
    });
    auto kind = Detector::Cycle::usual;
    while (!scope.stopping()) {
        if (kind == Detector::Cycle::anew) cache.clear();
        try {
            detector.run_cycle(scope, kind);
        } catch (...) {
            // A defect, in here or in whoever was told, must not cost the player the rest of the evening.
            report_current_failure("League client detector");
        }
        kind = link.redetect.wait(scope.within(between_cycles)) ? Detector::Cycle::anew : Detector::Cycle::usual;
    }
}

}
