#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>
#include "coach/context/tick_view.hpp"
#include "coach/notices/mayhem_companion.hpp"

// Which short lines the companion has for what the player has just lived through.
namespace tarnivel::coach {

enum class LifeState : std::uint8_t { alive, dead, unknown };

struct CompanionVoiceMemory {
    std::string game_id, role;
    std::string voice_identity;                      // the account that the memory belongs to
    std::optional<std::uint64_t> mayhem_generation;  // of the account's binding in a match with the Mayhem voice
    std::map<std::string, Json, std::less<>> pending_events;  // what may still be spoken, by event key
    std::set<std::string, std::less<>> seen_events;
    bool initialised = false;  // a tick of this match has been seen
    bool is_bound = false;     // the last tick could be judged
    bool rearm = false;        // the next tick of the Mayhem voice stays silent
    MayhemCompanion mayhem;

    std::optional<std::uint64_t> last_spoken_at_ms;
    std::uint64_t last_tick_at_ms = 0;
    double last_game_time = 0;
    std::optional<double> died_at;  // game time
    LifeState life = LifeState::unknown;
    std::uint32_t deaths_in_a_row = 0;  // without a kill of the player's
    bool death_streak_spoken = false;
};
void reset_companion_voice_state(CompanionVoiceMemory& memory);
// The Mayhem voice was switched on or off: what waits is dropped, and nothing is told of what came before.
void rearm_companion_voice(CompanionVoiceMemory& memory);

// Which voice speaks, and whether the user wants it.
struct CompanionFlavour {
    bool is_mayhem = false;
    std::optional<bool> mayhem_voice;  // none where the Mayhem voice doesn't apply
    std::optional<std::uint64_t> mayhem_generation;
    bool rift_voice = false;
};
// "companion_voice_event_v1"
std::vector<Json> evaluate_companion_voice(CompanionVoiceMemory& memory, const TickView& tick,
                                           const CompanionFlavour& flavour);
bool companion_voice_event_still_valid(const CompanionVoiceMemory& memory, const Json& event, std::uint64_t now_ms);

// Who has killed the player within the last minute
struct RecentKiller {
    bool has_died = false;
    const LivePlayer* killer = nullptr;  // the enemy; none when it isn't known
};
RecentKiller companion_recent_killer(const LiveMatch& match);

}
