#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>
#include "coach/context/tick_view.hpp"

// Which short lines the companion has for what the player has just lived through.
namespace tarnivel::coach {

struct CompanionVoiceMemory {
    std::string game_id;
    std::string voice_identity;                      // the account that the memory belongs to
    std::optional<std::uint64_t> mayhem_generation;  // of the account's binding in a match with the Mayhem voice
    std::map<std::string, Json, std::less<>> pending_events;  // what may still be spoken, by event key
    bool initialised = false;                                 // a tick of this match has been seen
    bool mayhem_active = false;                               // this match is one of the Mayhem mode
    bool rearm = false;                                       // the next tick of the Mayhem voice stays silent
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

}
