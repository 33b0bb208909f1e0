/*
 * Counts failed match history requests and tells callers when to leave the services alone. The
 * counter, the end of the rest and the time of the last warning live in one locked object of the
 * link, so requests of all kinds add to the same count.
 */
#include "services/lcu/lcu_sgp_circuit.hpp"
#include "base/core/log.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/lcu/client_link.hpp"

namespace tarnivel::lcu {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::lcu_sgp_circuit"};
constexpr int failures_in_a_row = 3;
constexpr auto rest = 60s, between_warnings = 15s;

}

// Time that never jumps: a clock set back must not keep the services unasked for hours.
bool sgp_circuit_open(const ClientLink& link) {
    return link.sgp_circuit.lock()->open_until > link.bridge.clock().now();
}

void record_sgp_failure(ClientLink& link, std::string_view scope, std::string_view error) {
    const TimePoint now = link.bridge.clock().now();
    int failures = 0;
    {
        auto circuit = link.sgp_circuit.lock();
        failures = ++circuit->failures;
        // The count outlasts the rest: until reset_sgp_circuit clears it, a fourth failure starts
        // another minute at once.
        if (failures >= failures_in_a_row) circuit->open_until = now + rest;
        // Comes after the counting, so failures without a warning still count.
        if (circuit->last_warning && now - *circuit->last_warning < between_warnings) return;
        circuit->last_warning = now;
    }
    log::warn(target, "SGP requests are failing",
              {{"scope", scope},
               {"failures", failures},
               {"open_for_ms", failures >= failures_in_a_row ? std::chrono::milliseconds(rest).count() : 0},
               {"err", error}});
}

void reset_sgp_circuit(ClientLink& link) {
    auto circuit = link.sgp_circuit.lock();
    circuit->failures = 0;
    circuit->open_until = {};
}

}
