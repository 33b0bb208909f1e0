/*
 * Keeps what a small panel knows of one match and turns it into the overlay's payload. Judging a
 * tick feeds the model and the display; updating numbers the current notice and builds the
 * payload; the overlay's receipts then use up the notice or count openings of the scoreboard. All
 * of them work on one MatchValueRuntimeState, which judging and updating empty when the game id
 * changes. Receipts don't look at the game id; they need a sample that is still fresh.
 */
#include "coach/runtime/match_value_panel.hpp"
#include <algorithm>
#include "base/core/numbers.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t sample_holds_ms = 10'000;
constexpr double recent_for = 90;  // seconds
constexpr std::uint64_t between_notices_ms = 15'000;
constexpr double panel_width = 200, panel_height = 88, gap = 8;

// Everything goes with the old match, the notice numbers and the scoreboard count too, so the
// first notice of a new match is number 1 again.
void begin_match(MatchValueRuntimeState& state, std::int64_t game_id) {
    if (state.game_id == game_id) return;
    state = {};
    state.game_id = game_id;
}

// Looks at the newest sample alone: if that one is unusable, an older usable one doesn't step in.
// The pointer leads into the history and holds until the history changes.
const MatchValueSample* fresh_sample(const MatchValueRuntimeState& state, std::uint64_t now_ms) {
    if (state.display.history.empty()) return nullptr;
    const MatchValueSample& newest = state.display.history.back();
    // A sample of 50'000 still counts at 60'000, but not at 60'001. The first comparison keeps the
    // unsigned difference from wrapping when the clock was set back.
    return now_ms >= newest.wall_ms && now_ms - newest.wall_ms <= sample_holds_ms && newest.usable ? &newest : nullptr;
}

// What has just happened, without the chances that the text ends with
Json recent_line(const MatchValueRuntimeState& state) {
    const auto& shown = state.display.shown;
    // The age is in match time, so update_match_value_panel has to store the tick's time before it
    // asks for this line.
    const double age = state.game_time - state.shown.game_time;
    if (!shown || age < 0 || age > recent_for) return {};
    std::string_view text = shown->text;
    // Where the mark isn't found, find gives npos and substr keeps the whole text. A delta of 5 is
    // written as "+5".
    text = text.substr(0, text.find("，"));
    text = text.substr(0, text.find("　"));
    return fmt::format("{} {:+}", text, shown->delta);
}

std::optional<MatchValueSummary> current_notice(const MatchValueRuntimeState& state, std::uint64_t now_ms) {
    if (!fresh_sample(state, now_ms)) return {};
    // display.shown is asked first, because before the first notice shown.at_ms is just its zero.
    const bool is_too_soon = state.display.shown && !has_passed(state.shown.at_ms, now_ms, between_notices_ms);
    return is_too_soon ? std::nullopt : state.display.summary;
}

// A notice keeps its number for as long as it stays the same.
void number_notice(MatchValueRuntimeState& state, std::uint64_t now_ms) {
    const auto notice = current_notice(state, now_ms);
    auto& emitted = state.last_emitted_notice;
    // A notice that goes away uses up a number as well: A is sent as 1, its absence takes 2, and
    // when A returns it is 3. A late report about 1 then no longer fits.
    if (emitted ? notice == emitted->second : !notice) return;
    ++state.notice_seq;
    emitted.reset();
    if (notice) emitted.emplace(state.notice_seq, *notice);
}

bool is_shown_notice(const MatchValueRuntimeState& state, const Json& report, std::uint64_t now_ms) {
    const auto& emitted = state.last_emitted_notice;
    // The number alone isn't enough, because judge_match_value may have changed the summary since
    // the payload was built.
    return emitted && report["id"].as_u64() == emitted->first && current_notice(state, now_ms) == emitted->second;
}

Json notice_record(const MatchValueSummary& notice) {
    return Json::object({{"schemaVersion", "match_state_display_notice_v1"},
                         {"kind", "match_state_display_notice"},
                         {"notice", match_value_summary_json(notice)}});
}

PanelReceipt take_shown_notice(MatchValueRuntimeState& state, std::uint64_t now_ms) {
    // The summary must be there; is_shown_notice has made sure of it by finding it equal to the
    // emitted one. Taking it out keeps it from being offered again, and a second report with the
    // same number is refused.
    const MatchValueSummary notice = *std::exchange(state.display.summary, std::nullopt);
    state.display.shown = notice;
    state.shown = {now_ms, state.game_time};
    state.last_emitted_notice.reset();
    return {true, notice_record(notice)};
}

PanelReceipt count_scoreboard_opening(MatchValueRuntimeState& state) {
    // While the latch is set, further reports are accepted without a record, so one long hold
    // counts once.
    if (std::exchange(state.tab_latch, true)) return {true};
    ++state.tab_hold_count;
    return {true, Json::object({{"schemaVersion", "match_state_tab_count_v1"},
                                {"kind", "match_state_tab_count"},
                                {"tabHoldCount", state.tab_hold_count}})};
}

}

Json match_value_anchor(const Bounds& main, double scale, const Bounds& economy) {
    scale = std::max(scale, 0.1);
    const double left = (economy.x - main.x) / scale;
    // With a scale of 1.5 and the economy overlay 600 pixels from the main one's edge, left is
    // 400. That is at least 216, so x is 192. At 300 pixels left is 200, and the panel goes to the
    // right side.
    const bool has_room = left >= panel_width + 2 * gap;
    const double x = has_room ? left - panel_width - gap : left + economy.width / scale + gap;
    const double y = (economy.y - main.y) / scale;
    // The inner max matters when the main overlay is smaller than the panel: clamp must not get an
    // upper bound below its lower one.
    return Json::object({{"x", std::clamp(x, 0.0, std::max(0.0, main.width / scale - panel_width))},
                         {"y", std::clamp(y, 0.0, std::max(0.0, main.height / scale - panel_height))}});
}

void judge_match_value(MatchValueRuntimeState& state, const TickView& tick, std::int64_t game_id) {
    begin_match(state, game_id);
    const Json sample = evaluate_match_state_value(tick.match, state.model);
    match_value_display_payload(state.display, tick.match, sample, tick.now_ms);
}

Json update_match_value_panel(MatchValueRuntimeState& state, const TickView& tick, PanelSurroundings surroundings) {
    begin_match(state, surroundings.game_id);
    state.game_time = tick.game_time;

    // The pointer stays good through number_notice, which leaves the history alone.
    const MatchValueSample* fresh = fresh_sample(state, tick.now_ms);
    number_notice(state, tick.now_ms);
    const auto& notice = state.last_emitted_notice;
    return Json::object(
        {{"gameId", surroundings.game_id},
         {"capturedAtMs", tick.now_ms},
         {"gameTime", state.game_time},
         {"p", fresh ? Json(fresh->p) : Json()},
         {"recent", recent_line(state)},
         {"choice", std::move(surroundings.choice)},
         {"anchor", std::move(surroundings.anchor)},
         {"notice", notice ? Json::object({{"id", notice->first}, {"text", notice->second.text}}) : Json()}});
}

PanelReceipt take_match_value_receipt(MatchValueRuntimeState& state, const Json& report, bool scoreboard_is_open,
                                      std::uint64_t now_ms) {
    // Without a fresh sample every report is refused, that of the scoreboard too. Of the actions
    // below, "notice_check" changes nothing, while the other two change the state.
    if (!fresh_sample(state, now_ms)) return {};
    const auto action = report["action"].as_text();
    if (action == "notice_check") return {is_shown_notice(state, report, now_ms)};
    if (action == "notice_shown" && is_shown_notice(state, report, now_ms)) return take_shown_notice(state, now_ms);
    if (action == "tab_shown" && scoreboard_is_open) return count_scoreboard_opening(state);
    return {};
}

}
