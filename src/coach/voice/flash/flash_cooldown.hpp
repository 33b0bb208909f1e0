#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/game/live_match.hpp"

// How long an enemy waits for his Flash. Items and the mode of the game tell some of it; of his runes, often only what
// most players of that champion take is known.
namespace tarnivel::coach {

struct FlashRuneReference {  // the page of runes that most take
    std::string source_patch;
    bool has_cosmic_insight = false;  // the rune that shortens the wait
    double pick_rate = 0;             // percent
};
// None for an entry that isn't whole.
std::optional<FlashRuneReference> read_rune_reference(const Json& entry);

struct FlashCooldown {
    std::uint64_t seconds = 0;
    std::uint64_t summoner_haste = 0;        // that the estimate rests on
    std::uint64_t known_summoner_haste = 0;  // that the game itself has told
    std::string_view rune_source;
    bool evidence_is_known = false;
    bool has_cosmic_insight = false;
};
// The player is null where the game doesn't tell of him.
FlashCooldown estimate_flash_cooldown(const LivePlayer* player, bool is_aram, const FlashRuneReference* reference);

// The members of a timer that say what its cooldown rests on
Json cooldown_evidence(const FlashCooldown& cooldown, const FlashRuneReference* reference);

}
