#pragma once
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

struct ReminderEngineState;

// What makes a notice: "coach_notice_v1". It is numbered, and remembered so that it can prove later that it is genuine.
struct NoticeSource {
    std::string_view kind;      // "opening", "custom", "lineup", …
    std::string_view key_part;  // of its event key
    std::string_view text;
    std::uint64_t observed_at_ms = 0;
    double game_time = 0;
    std::uint64_t lives_ms = 0;
};
Json notice_record(ReminderEngineState& state, const NoticeSource& source);

// Whoever adds to a notice stores it again: only its latest form is genuine.
void remember_notice(ReminderEngineState& state, const Json& notice);
// What rests on evidence may still be spoken for a moment after its own time.
inline constexpr std::uint64_t evidence_grace_ms = 15'000;
void prune_notice_memory(ReminderEngineState& state, std::uint64_t now_ms);

// The notice of a cue about the line-up
struct LineupNotice {
    std::string_view cue_id, text;
    std::uint64_t observed_at_ms = 0;
    double game_time = 0;
    std::uint64_t lives_ms = 0;
};
Json lineup_notice_record(ReminderEngineState& state, const LineupNotice& notice);

// Notes for the recording that a call of the jungler was held back, "skipped" or "deferred".
struct HeldBackCall {
    const Json& call;
    std::string_view rule_id, reason, status;
    double game_time = 0;
};
void record_jungle_call_event(ReminderEngineState& state, const HeldBackCall& held_back);

}
