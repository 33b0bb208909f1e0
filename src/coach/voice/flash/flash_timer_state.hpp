#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "coach/voice/flash/flash_cooldown.hpp"
#include "coach/voice/flash/flash_match.hpp"

namespace tarnivel::coach {

// When the enemies' Flash comes back, in one match: a timer for each enemy, kept as pages get it. The game's own time
// decides while it is known, since it stands still in a pause; the wall clock stands in.
struct FlashTimerState {
    // Every tick, in this order
    void begin_flash_tick(std::string_view game, const Json& enemies, std::uint64_t now_ms);
    void observe_flash_match(const LiveMatch& match);

    // False for runes of another match or line-up.
    bool store_flash_rune_references(std::string_view game, const Json& enemies, const Json& document);
    const FlashRuneReference* reference_for_role(MatchRole role) const;

    bool is_fresh(std::uint64_t now_ms) const;              // the coach follows a match
    Json flash_timer_snapshot(std::uint64_t now_ms) const;  // {gameId, timers, observedAtMs}, the soonest first

    // The running timer that is meant: its place, or none when it isn't clear. Role and champion may be missing.
    std::string find_active_flash_timer(std::string_view role, std::string_view champion, std::uint64_t now_ms) const;
    Json clear_flash_timer(std::string_view role, std::string_view champion, std::uint64_t now_ms);
    Json adjust_flash_timer(std::string_view role, std::string_view champion, std::int64_t seconds,
                            std::uint64_t now_ms);

    FlashMatch match() const { return {told ? read_live_match(told) : LiveMatch(), roster}; }

    std::string game_id;               // empty outside a match
    std::shared_ptr<const Json> told;  // by the game; read when somebody speaks of Flash
    Json roster;                       // the enemies by role
    std::optional<double> game_time;
    std::uint64_t observed_at_ms = 0;
    std::map<std::string, Json, std::less<>> timers;  // by FlashMatch::flash_slot_key
    std::map<MatchRole, FlashRuneReference> rune_references;

private:
    void shift(Json& timer, std::int64_t seconds, std::uint64_t now_ms) const;
};

}
