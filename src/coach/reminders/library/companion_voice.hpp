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
    std::optional<std::uint64_t> mayhem_generation;  // of the account's binding, when the Mayhem voice was allowed
    std::map<std::string, Json, std::less<>> pending_events;  // that may still be spoken, by their event keys
    bool mayhem_active = false;                               // this game has the Mayhem voice
};
void reset_companion_voice_state(CompanionVoiceMemory& memory);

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
