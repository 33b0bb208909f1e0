#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/game/game_phase.hpp"
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"

// Whether a line of the coach may be spoken now. Every line carries its decision in an envelope; the part of the coach
// that made the decision is asked again, because the match has gone on since. Asking changes nothing: who speaks is up
// to the voice lease, which asks here first.
namespace tarnivel::coach {

// The game's clock stands still while the loading screen is shown.
struct GameClock {
    std::optional<std::int64_t> game_id;
    bool clock_started = false;
};
void observe_game_clock(GameClock& clock, std::optional<std::int64_t> game_id,
                        std::optional<double> game_time);  // every tick
bool game_still_loading(const GameClock& clock, GamePhase phase, std::optional<std::int64_t> game_id);

// The plan that the coach follows at the moment; lines that were made for another one aren't spoken.
struct VoicePlan {
    std::string role, plan_id;
};

// Whether the player has the voice on that would speak this: the coach's own, or for lines of the companion that one's,
// which the Rift and Mayhem have a switch each for. Null stands for anything that the coach says.
bool player_wants_to_hear(const CoachServices& services, const GuardedLiveState& live, const Json& envelope);

// Before a line begins, and while it is being spoken
bool line_may_begin(const CoachServices& services, const GuardedLiveState& live, const Json& envelope);
bool line_may_go_on(const CoachServices& services, const GuardedLiveState& live, const Json& envelope);
// Nothing speaks against a line but that the player doesn't want to hear the coach.
bool holds_unheard(const CoachServices& services, const GuardedLiveState& live, const Json& envelope);

// Why a card with a line can't be shown any more; nothing when it can.
std::optional<std::string> refusal_to_show(const CoachServices& services, const GuardedLiveState& live,
                                           const Json& envelope);

// Whether any line may be spoken in the running game.
bool voice_allowed_for_current_game(const CoachServices& services, const GuardedLiveState& live);

// Whether the companion speaks with its Mayhem voice in this game.
struct MayhemVoice {
    bool applies = false;
    std::optional<std::uint64_t> generation;  // of the account's binding; none while the voice isn't offered
};
MayhemVoice voice_permission_for_game(const CoachServices& services, const GuardedLiveState& live,
                                      std::string_view game_key);

}
