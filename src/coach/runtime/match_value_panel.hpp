#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include <utility>
#include "coach/context/tick_view.hpp"
#include "coach/facts/match_state_value.hpp"
#include "platform/system/bounds.hpp"

// What the panel of the match's value shows, and what the overlay has reported of it. Without windows and services.
namespace tarnivel::coach {

struct MatchValueRuntimeState {
    std::optional<std::int64_t> game_id;  // of the match that all of this is about
    MatchStateValueState model;
    MatchValueDisplayState display;
    std::optional<std::pair<std::uint64_t, MatchValueSummary>> last_emitted_notice;  // with its number
    double game_time = 0;
    std::uint64_t notice_seq = 0;
    struct {
        std::uint64_t at_ms = 0;
        double game_time = 0;
    } shown;                           // when the overlay last showed a notice
    std::uint64_t tab_hold_count = 0;  // how often the scoreboard was opened in this match
    bool tab_latch = false;            // from its opening to its release
};

// What the panel shows besides the chances
struct PanelSurroundings {
    std::int64_t game_id = 0;
    Json anchor;  // null unless both overlay windows are there
    Json choice;  // a line about the next great monster; null when there is none
};
void judge_match_value(MatchValueRuntimeState& state, const TickView& tick, std::int64_t game_id);
// What the overlay shows of it
Json update_match_value_panel(MatchValueRuntimeState& state, const TickView& tick, PanelSurroundings surroundings);

// Beside the economy overlay, in logical pixels of the main one
Json match_value_anchor(const Bounds& main, double scale, const Bounds& economy);

// The overlay's report: whether it fits what is shown, and what is to be recorded of it; else null.
struct PanelReceipt {
    bool accepted = false;
    Json record;
};
PanelReceipt take_match_value_receipt(MatchValueRuntimeState& state, const Json& report, bool scoreboard_is_open,
                                      std::uint64_t now_ms);

}
