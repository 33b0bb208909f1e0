/*
 * Counts the sessions of the mode, so that work begun for one can be recognised as outdated in the
 * next. There is no separate observer: each snapshot compares the client's present state with a
 * marker shared through the bridge state and moves the marker on if something changed. Callers
 * keep the count they got and ask later whether it is still current. The rest passes on shared
 * values under their locks.
 */
#include "services/mayhem/session_generation.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/live_client/live_match_identity.hpp"

namespace tarnivel::mayhem {

namespace {

using live_client::GameInstanceMarker;

enum Transition : std::uint8_t { activated, deactivated, game_id_changed };

std::string_view reason_of(std::uint8_t transition) {
    constexpr std::string_view names[] = {"activated", "deactivated", "game_id_changed"};
    // The marker holds a plain number, so one that names no transition has to be caught before it
    // is used as an index.
    return transition < std::size(names) ? names[transition] : "unknown";
}

void change(GameInstanceMarker& marker, Transition transition, std::optional<std::int64_t> game_id) {
    ++marker.instance;
    marker.last_transition = transition;
    marker.game_id = game_id;
}

// Going from game 5 to game 6 while active starts a new generation. An id that first becomes known
// after activation is only filled in, since it is still the same session. An id that goes missing
// meanwhile leaves the old one in place, and ending the session clears it.
void follow(GameInstanceMarker& marker, bool active, std::optional<std::int64_t> game_id) {
    if (active != marker.active) {
        change(marker, active ? activated : deactivated, active ? game_id : std::nullopt);
    } else if (active && game_id && marker.game_id != game_id) {
        if (marker.game_id)
            change(marker, game_id_changed, game_id);
        else
            marker.game_id = game_id;
    }
    marker.active = active;
}

struct Availability {
    bool available = false;
};

}

SessionGeneration mayhem_generation_snapshot(bridge::BridgeState& state) {
    const auto inner = state.inner.lock();
    const GamePhase phase = bridge::effective_phase(*inner);
    const bool active = is_drafting_or_playing(phase) && bridge::is_current_session_mayhem(*inner);
    // The marker is locked while `inner` is still held, so that phase, game id and marker are
    // matched up in one step. Code that needs both locks must take them in this order, or two
    // threads could block each other.
    const auto marker = state.area<GameInstanceMarker>().lock();
    follow(*marker, active, bridge::extract_game_id(inner->gameflow_session));
    return {marker->instance, reason_of(marker->last_transition), marker->active};
}

// Asking moves the marker on first, so a change that nobody has noticed yet already makes an older
// generation outdated.
bool is_mayhem_generation_current(bridge::BridgeState& state, std::uint64_t generation) {
    const SessionGeneration now = mayhem_generation_snapshot(state);
    return now.active && now.count == generation;
}

// Each of the three checks takes its locks anew and lets go of them, so a caller must not hold
// `inner` here. The answer can be outdated as soon as it is returned.
bool is_ingame_runtime_current(bridge::BridgeState& state, std::uint64_t generation, std::uint64_t data_revision) {
    return is_mayhem_generation_current(state, generation) &&
           mayhem_platform_snapshot(state).data_revision == data_revision &&
           is_loading_or_playing(bridge::current_gameflow_phase(state));
}

PlatformSnapshot mayhem_platform_snapshot(const bridge::BridgeState& state) {
    // One lock for all three values, so that the revisions belong to the platform returned with
    // them.
    const auto inner = state.inner.lock();
    return {inner->platform_revision, inner->platform_is_riot, inner->mayhem_data_revision};
}

void set_mayhem_ocr_available(bridge::BridgeState& state, bool available) {
    state.area<Availability>().lock()->available = available;
}

bool is_mayhem_ocr_available(const bridge::BridgeState& state) { return state.area<Availability>().lock()->available; }

void set_mayhem_ocr_panel(bridge::BridgeState& state, Json panel) {
    std::swap(state.inner.lock()->mayhem_ocr_panel, panel);  // the old one goes after the lock
}

Json current_mayhem_ocr_panel(const bridge::BridgeState& state) { return state.inner.lock()->mayhem_ocr_panel; }

void set_mayhem_overlay_data(bridge::BridgeState& state, Json data) {
    std::swap(state.inner.lock()->mayhem_overlay_data, data);
}

}
