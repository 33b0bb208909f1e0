/*
 * Makes notices, keeps the copies that prove them genuine, and notes which calls were held back.
 * notice_record fills in the common fields and stores the result under its event key, and notice
 * acceptance later compares against that copy. prune_notice_memory removes copies whose time is
 * over, so a notice can't be accepted once its copy is gone.
 */
#include "coach/reminders/engine/notice_record.hpp"
#include <algorithm>
#include "coach/reminders/engine/state.hpp"

namespace tarnivel::coach {

// The counter goes up before it is used, so equal key parts still give different keys. Observed at
// 60000 with a life of 15000, a notice expires at 75000 but leaves the display at 70000.
Json notice_record(ReminderEngineState& state, const NoticeSource& source) {
    constexpr std::uint64_t longest_display_ms = 10'000;
    Json notice = Json::object({
        {"schemaVersion", "coach_notice_v1"},
        {"gameId", state.game_id},
        {"role", state.last_role},
        {"kind", source.kind},
        {"eventKey", fmt::format("notice:{}:{}", source.key_part, ++state.notice_counter)},
        {"text", source.text},
        {"observedAtMs", source.observed_at_ms},
        {"observedAtGameTime", source.game_time},
        {"expiresAtMs", source.observed_at_ms + source.lives_ms},
        {"displayExpiresAtMs", source.observed_at_ms + std::min(source.lives_ms, longest_display_ms)},
        {"grantsActionPermission", false},
    });
    remember_notice(state, notice);
    return notice;
}

void remember_notice(ReminderEngineState& state, const Json& notice) {
    if (const auto key = notice["eventKey"].as_text()) state.notice_memory.insert_or_assign(std::string(*key), notice);
}

void prune_notice_memory(ReminderEngineState& state, std::uint64_t now_ms) {
    // Observed at 100000 with a life of 4000, a notice goes at 104000; with resource evidence it
    // stays until 115000, because reminder_resource_accepts may still need it.
    std::erase_if(state.notice_memory, [&](const auto& entry) {
        const Json& notice = entry.second;
        const auto expires = notice["expiresAtMs"].as_u64(), observed = notice["observedAtMs"].as_u64();
        return !(expires && now_ms < *expires) &&
               !(notice["resourceEvidence"].is_array() && observed && now_ms < *observed + evidence_grace_ms);
    });
}

Json lineup_notice_record(ReminderEngineState& state, const LineupNotice& cue) {
    const std::string key = fmt::format("lineup:{}", cue.cue_id);
    Json notice = notice_record(state, {.kind = "lineup",
                                        .key_part = key,
                                        .text = cue.text,
                                        .observed_at_ms = cue.observed_at_ms,
                                        .game_time = cue.game_time,
                                        .lives_ms = cue.lives_ms});
    notice.set("lineupCueId", cue.cue_id);
    notice.set("source", "lineup_coach");
    // The copy stored by notice_record lacks the two fields just set, and the comparison would
    // fail.
    remember_notice(state, notice);
    return notice;
}

// Only adds a note. The pacing stays as it is, so a deferred call has to be queued separately.
void record_jungle_call_event(ReminderEngineState& state, const HeldBackCall& held_back) {
    state.decision_events.push_back(Json::object({
        {"eventKind", "jungle_call_event"},
        {"schemaVersion", "jungle_call_event_v1"},
        {"callEventId", held_back.call["eventId"]},
        {"deliveryStatus", held_back.status},
        {"skipReason", held_back.reason},
        {"ruleId", held_back.rule_id},
        {"gameTime", held_back.game_time},
    }));
}

}
