/*
 * Keeps a WebSocket to the League client open and passes its frames to the event dispatcher until
 * the scope stops. A session connects, subscribes, runs the initial synchronisation and only then
 * marks the transport as available; after that it reads frames and, during a draft, probes
 * champion select over HTTP in between. A session ends with an error, upon which the supervisor
 * marks the transport as unavailable, waits and starts a new one. Taking the event out of a
 * frame's text is a separate function without any state.
 */
#include "services/lcu/ws.hpp"
#include "base/core/failures.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "platform/net/web_socket.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/announce.hpp"
#include "services/lcu/champ_select_probe.hpp"
#include "services/lcu/client_http.hpp"
#include "services/lcu/event_dispatch.hpp"
#include "services/lcu/gameflow.hpp"
#include "services/lcu/initial_sync.hpp"

namespace tarnivel::lcu {

namespace {

constexpr log::Target target{"tarnivel_app_lib::lcu::ws"};
constexpr std::string_view subscribe_to_all = R"([5,"OnJsonApiEvent"])";
constexpr auto connect_within = 10s;
// The first is the pace of the probes. The second limits how long a silent socket can keep the
// loop from looking again whether a draft has begun.
constexpr Duration probe_period = 1200ms, lobby_rest = 5s;
constexpr auto retry_after = 2s;

// One connection, from the first byte to the last. It only ever ends with an error, be it the scope's.
class Session {
public:
    Session(ClientLink& link, const Scope& scope, const LcuConnection& connection)
        : link_(link), scope_(scope), connection_(connection) {}

    Result<> run(bool& ever_ready) {
        socket_ = TRY(in("connect LCU WSS upgrade",
                         WebSocketClient::connect(
                             scope_, {.url = fmt::format("wss://127.0.0.1:{}", connection_.port),
                                      .headers = {{"Authorization", lcu_basic_authorization(connection_)}},
                                      .certificates = {CertificateRule::Kind::unchecked},  // the client makes its own
                                      .connect = connect_within})));
        log::info(target, "LCU WS connected", {{"port", connection_.port}, {"status", 101}});
        // Subscribing comes before the synchronisation: a change made while that runs waits on the
        // socket until follow_events reads it. The other way round it would fall into the gap
        // between the two.
        TRY(in("subscribe send", socket_->write(scope_.within(connect_within), std::string(subscribe_to_all))));

        run_initial_sync(link_, scope_, connection_);
        // The synchronisation hands back no result, so a stop during it is noticed here, before
        // the transport is called available.
        TRY(scope_.check());
        // The flag belongs to the supervisor and outlives this session. The exchange passes on its
        // old value, so the first success is logged as "ready" and later ones as "recovered".
        become_available(std::exchange(ever_ready, true));
        return follow_events();
    }

private:
    void become_available(bool was_ready) {
        // When the bridge answers false, the log line, the update and the wake-up below are all
        // left out.
        if (!bridge::set_lcu_transport_available(link_.bridge, connection_, true)) return;
        log::info(target, was_ready ? "LCU event stream recovered" : "LCU event stream ready",
                  {{"port", connection_.port}, {"generation", bridge::lcu_transport_status(link_.bridge).generation}});
        // What was told during the synchronisation said no more than that there is no connection yet.
        publish_lcu_update(link_);
        // Comes after the update, so that whoever wakes finds it published.
        link_.observers.reachable.notify();
    }

    // That a draft begins is told by an event, and the detector looks now and then besides.
    bool is_drafting() const {
        return bridge::has_champ_select_session(link_.bridge) ||
               bridge::current_raw_gameflow_phase(link_.bridge) == GamePhase::champ_select;
    }

    Result<> follow_events() {
        Interval probes(scope_.clock(), probe_period);
        for (;;) {
            // In a draft the read gives up when the next probe is due, so a silent socket can't
            // hold the probe back.
            auto frame = socket_->read(is_drafting() ? scope_.until(probes.next()) : scope_.within(lobby_rest));
            // Asked before the frame is judged, or a read that ended because of a stop would be
            // reported as a read error.
            TRY(scope_.check());
            // A timeout matches none of the three branches: it only means that nothing was said,
            // and the loop goes on to the probe.
            if (frame)
                dispatch_lcu_ws_event(link_, *frame);
            else if (frame.error().cause() == "closed")
                return fail("LCU sent Close");
            else if (frame.error().cause() != timed_out)
                return fail("WS read error: " + frame.error().text());

            // Frames that come without a pause mustn't keep it from its turn.
            if (scope_.clock().now() < probes.next()) continue;
            // The turn is taken outside a draft too, so that the schedule keeps step with the
            // loop.
            probes.wait(scope_);
            if (is_drafting()) probe_champ_select_http(link_, scope_, connection_, "periodic_champ_select_probe");
        }
    }

    ClientLink& link_;
    const Scope& scope_;
    const LcuConnection& connection_;
    std::unique_ptr<WebSocketClient> socket_;
};

}

std::expected<WampEvent, RejectedFrame> parse_wamp_event(std::string_view text) {
    auto frame = parse_json(text);
    if (!frame || !frame->is_array()) return std::unexpected(RejectedFrame());
    // Takes the first element with a "uri", wherever it stands. In
    // [8,"OnJsonApiEvent",{"uri":"/a","eventType":"Update","data":1}] that is the third. An array
    // without one goes back to the caller whole.
    for (Json& element : frame->items()) {
        if (!element.contains("uri")) continue;
        return WampEvent{std::string(text_of(element["uri"])), std::string(text_of(element["eventType"])),
                         std::move(element.member("data"))};
    }
    return std::unexpected(RejectedFrame{*std::move(frame)});
}

void supervise_lcu_ws_session(ClientLink& link, const Scope& scope, const LcuConnection& connection) {
    bool ever_ready = false;
    auto run_session = [&]() -> Result<> {
        try {
            return Session(link, scope, connection).run(ever_ready);
        } catch (...) {
            // An exception is turned into an ordinary error, so that the loop below retries after
            // it as after a lost connection.
            report_current_failure("League client events");
            return fail("defect");
        }
    };
    while (!scope.stopping()) {
        const auto ended = run_session();
        if (scope.stopping()) return;
        // This warning depends on the bridge's answer; the one below it is logged for each failed
        // session.
        if (bridge::set_lcu_transport_available(link.bridge, connection, false))
            log::warn(target, "LCU event stream unavailable", {{"port", connection.port}});
        log::warn(target, "LCU WS errored, retrying", {{"port", connection.port}, {"error", ended.error().text()}});
        // The pause also keeps a client that refuses connections from being asked without rest. A
        // stop during it ends the supervision.
        if (!scope.sleep(retry_after)) return;
    }
}

}
