/*
 * Keeps the record of who reports on the player's game, whether that source is connected, and
 * which phase it saw last. One setter writes the plain gameflow fields, the other two write the
 * gameActivity part, and all three stamp updatedAtMs. Nothing here takes a lock, so the caller
 * must hold the record's.
 */
#include "services/lcu/game_activity.hpp"
#include <array>
#include "base/core/text.hpp"

namespace tarnivel::lcu {

namespace {

GameActivitySource trimmed(const GameActivitySource& source) {
    return {std::string(trim(source.gameKey)), std::string(trim(source.adapterId)), std::string(trim(source.source))};
}

// Stays at the highest value instead of wrapping to 0, so a generation never falls.
void next_generation(GameActivity& activity) {
    if (activity.connectionGeneration < UINT64_MAX) ++activity.connectionGeneration;
}

// Leaves the source, the connection and the generation as they are.
void forget_phase(GameActivity& activity) {
    activity.phaseObserved = false;
    activity.activePlay = false;
    activity.stage = GameActivityStage::idle;
    activity.rawPhase.clear();
    activity.observedAtMs.reset();
}

}

// The groups are asked in this order, and a phase that is in none of them is a transition.
GameActivityStage game_activity_stage(GamePhase phase) {
    if (phase == GamePhase::none || is_in_lobby(phase)) return GameActivityStage::idle;
    if (one_of(phase, {GamePhase::champ_select, GamePhase::game_start})) return GameActivityStage::pregame;
    if (is_playing(phase)) return GameActivityStage::live;
    return has_match_results(phase) ? GameActivityStage::postgame : GameActivityStage::transition;
}

std::string_view game_activity_stage_text(GameActivityStage stage) {
    // Indexed by the enum's value: the order must match GameActivityStage, and a new stage needs
    // its text here.
    constexpr std::array<std::string_view, 5> texts{"idle", "pregame", "live", "postgame", "transition"};
    return texts[static_cast<std::size_t>(stage)];
}

void set_presence_gameflow_phase(GamePresence& presence, GamePhase phase, bool in_game, std::uint64_t now_ms) {
    presence.gameflowPhase = game_phase_label(phase);
    presence.inGame = in_game;
    presence.updatedAtMs = now_ms;
}

void set_presence_game_connection(GamePresence& presence, const GameActivitySource& source, bool connected,
                                  ConnectionGeneration generation, std::uint64_t now_ms) {
    GameActivity& activity = presence.gameActivity;
    GameActivitySource reporter = trimmed(source);
    // Compared before the source is overwritten below. The same source reporting again with a kept
    // generation leaves its phase in place.
    if (reporter != activity || generation == ConnectionGeneration::renewed) {
        next_generation(activity);
        forget_phase(activity);
    }
    static_cast<GameActivitySource&>(activity) = std::move(reporter);
    activity.connected = connected;
    if (!connected) forget_phase(activity);
    presence.updatedAtMs = now_ms;
}

void set_presence_game_phase(GamePresence& presence, const GameActivitySource& source,
                             const GamePhaseObservation& observation, std::uint64_t now_ms) {
    GameActivity& activity = presence.gameActivity;
    GameActivitySource reporter = trimmed(source);
    // The old phase needn't be forgotten here, as every phase field is written below.
    if (reporter != activity) next_generation(activity);
    static_cast<GameActivitySource&>(activity) = std::move(reporter);
    activity.connected = true;
    activity.phaseObserved = true;
    activity.stage = observation.stage;
    activity.rawPhase = game_phase_label(observation.raw_phase);
    activity.activePlay = observation.active_play;
    activity.observedAtMs = now_ms;
    presence.updatedAtMs = now_ms;
}

}
