#pragma once
#include <fmt/format.h>
#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <string_view>

// Where the player stands between the League client's start and the results of a match, as the client tells it.
// Documents, events and logs have the client's own word; between our own functions the phase itself is passed.
namespace tarnivel {

enum class GamePhase : std::uint8_t {
    unknown,  // nothing was told, or a word that we don't know
    none,     // the client is open, and nothing goes on
    lobby,
    matchmaking,
    ready_check,
    champ_select,
    game_start,  // the game loads
    in_progress,
    reconnect,            // the match runs, and the player isn't in it
    waiting_for_stats,    // the match is over
    pre_end_of_game,      // its honours are given
    end_of_game,          // its results are shown
    terminated_in_error,  // it was lost, and has no results
};

std::string_view game_phase_label(GamePhase phase);  // "InProgress"; "Unknown"
GamePhase game_phase_named(std::string_view text);   // exact but for blanks around it

constexpr bool one_of(GamePhase phase, std::initializer_list<GamePhase> phases) {
    return std::ranges::find(phases, phase) != phases.end();
}

// The sets that have a name. Any other is written out where it is needed.
constexpr bool is_queueing(GamePhase phase) { return one_of(phase, {GamePhase::matchmaking, GamePhase::ready_check}); }
constexpr bool is_in_lobby(GamePhase phase) { return phase == GamePhase::lobby || is_queueing(phase); }
constexpr bool is_playing(GamePhase phase) { return one_of(phase, {GamePhase::in_progress, GamePhase::reconnect}); }
constexpr bool is_loading_or_playing(GamePhase phase) { return phase == GamePhase::game_start || is_playing(phase); }
constexpr bool is_drafting_or_playing(GamePhase phase) {
    return phase == GamePhase::champ_select || is_loading_or_playing(phase);
}
constexpr bool has_match_results(GamePhase phase) {
    return one_of(phase, {GamePhase::waiting_for_stats, GamePhase::pre_end_of_game, GamePhase::end_of_game});
}
constexpr bool is_match_over(GamePhase phase) {
    return phase == GamePhase::terminated_in_error || has_match_results(phase);
}
// Nothing was drafted yet. The client may go on saying so for a moment when a draft has begun.
constexpr bool is_before_draft(GamePhase phase) {
    return one_of(phase, {GamePhase::unknown, GamePhase::none}) || is_in_lobby(phase);
}

}

template <>
struct fmt::formatter<tarnivel::GamePhase> : fmt::formatter<std::string_view> {
    auto format(tarnivel::GamePhase phase, fmt::format_context& context) const {
        return fmt::formatter<std::string_view>::format(tarnivel::game_phase_label(phase), context);
    }
};
