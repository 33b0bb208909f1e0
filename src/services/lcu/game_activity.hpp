#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/game/game_phase.hpp"

// What the companion knows of the player's game. The League client is the authority for it; the companion owns the
// record and its lock.
namespace tarnivel::lcu {

enum class GameActivityStage { idle, pregame, live, postgame, transition };
GameActivityStage game_activity_stage(GamePhase gameflow_phase);
std::string_view game_activity_stage_text(GameActivityStage stage);

// Who reports. Texts are compared and kept without the white space around them.
struct GameActivitySource {
    std::string gameKey;
    std::string adapterId;
    std::string source;
    bool operator==(const GameActivitySource&) const = default;
};
inline const GameActivitySource league_client_activity{"league_of_legends", "league_lcu_v1", "lcu_gameflow"};

struct GameActivity : GameActivitySource {
    std::uint64_t connectionGeneration = 0;
    bool connected = false;
    bool phaseObserved = false;
    GameActivityStage stage = GameActivityStage::idle;
    std::string rawPhase;
    bool activePlay = false;
    std::optional<std::uint64_t> observedAtMs;
};

struct GamePresence {
    GameActivity gameActivity;
    std::string gameflowPhase;
    bool inGame = false;
    std::uint64_t updatedAtMs = 0;
};

void set_presence_gameflow_phase(GamePresence& presence, GamePhase phase, bool in_game, std::uint64_t now_ms);

enum class ConnectionGeneration { kept, renewed };
void set_presence_game_connection(GamePresence& presence, const GameActivitySource& source, bool connected,
                                  ConnectionGeneration generation, std::uint64_t now_ms);

struct GamePhaseObservation {
    GamePhase raw_phase{};
    GameActivityStage stage = GameActivityStage::idle;
    bool active_play = false;
};
void set_presence_game_phase(GamePresence& presence, const GameActivitySource& source,
                             const GamePhaseObservation& observation, std::uint64_t now_ms);

}
