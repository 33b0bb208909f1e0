/*
 * Walks a fixed table of opening steps and turns those that are due into notices; the set of
 * delivered names in the engine state keeps a step from being dealt with twice. A step waits while
 * its time hasn't come or its text is still missing. After that it is spoken, left to the card or
 * dropped as late. The same state has to be passed in from pass to pass, since nothing else
 * remembers what was done.
 */
#include "coach/reminders/engine/opening_queue.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/reminders/engine/notice_record.hpp"
#include "coach/reminders/engine/state.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/speech/copy.hpp"

namespace tarnivel::coach {

namespace {

struct OpeningStep {
    std::string_view name;
    double starts_at, late_after;  // game seconds
    bool is_told = false;          // the others only stand on the card
};
constexpr OpeningStep steps[] = {
    {"starter", 0, 30}, {"matchup", 30, 15, true}, {"skills", 35, 15}, {"warding", 140, 15, true}};

// At the exact limit a step is already over: matchup starts at 30 and is late from 45. For roles
// that aren't laners, warding is over at once, so it is marked as delivered without a notice.
bool is_over(const OpeningStep& step, const ReminderPass& pass, double game_time) {
    const bool is_for_others = step.name == "warding" && !is_laner(match_role_label(pass.role));
    return game_time >= step.starts_at + step.late_after || is_for_others;
}

std::string_view text_of_step(const OpeningStep& step, const ReminderPass& pass) {
    return step.name == "warding" ? lookup_copy_text("opening:warding", pass.is_english ? "en-US" : "zh-CN")
                                  : text_of(pass.opening[step.name]);
}

}

std::vector<Json> run_opening_queue(ReminderEngineState& state, const ReminderPass& pass, const PassPlayer& player) {
    constexpr double shown_sec = 15;
    std::vector<Json> notices;
    for (const OpeningStep& step : steps) {
        if (state.opening_delivered.contains(step.name) || player.game_time < step.starts_at) continue;
        const bool is_late = is_over(step, pass, player.game_time);
        const std::string_view text = is_late ? "" : text_of_step(step, pass);
        if (!is_late && text.empty()) continue;  // it may still come
        // Marked before the checks below, so a step that falls due while the player is dead isn't
        // told later.
        state.opening_delivered.emplace(step.name);
        const bool is_taught = step.name == "matchup" && pass.opening["matchupInTeachingQueue"].as_bool() == true;
        if (is_late || !step.is_told || is_taught || player.me.dead != false) continue;
        // The end hangs on the step's start, not on now: matchup told at 32 lives 30 + 15 - 32 =
        // 13 seconds, or 13000 ms.
        const double lasts_sec = std::max(step.starts_at + shown_sec - player.game_time, 0.0);
        notices.push_back(notice_record(state, {.kind = "opening",
                                                .key_part = step.name,
                                                .text = text,
                                                .observed_at_ms = pass.now_ms,
                                                .game_time = player.game_time,
                                                .lives_ms = static_cast<std::uint64_t>(lasts_sec * 1000)}));
    }
    return notices;
}

}
