/*
 * Puts guidance cards on the job queue and checks them again when their job runs. Live guidance
 * and lane return cards are published through voice_gate, which can refuse a card and record why.
 * Other notices travel as a NoticeJob with the match and role of their tick; deliver_notice shows
 * them only if still_holds agrees, and otherwise records a "source_invalid" receipt.
 */
#include "coach/runtime/guidance_delivery.hpp"
#include "base/core/log.hpp"
#include "coach/context/job_queue.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/guidance/live_guidance.hpp"
#include "coach/runtime/live_state.hpp"
#include "coach/speech/voice_receipts.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

// The match and role that a notice was made for
struct NoticeJob {
    NoticeCard notice;
    std::string game_key;
    MatchRole role = MatchRole::unknown;
};

// Both callbacks refer to the caller's services and live state, so the gate must not outlast the
// call that it is made for.
LiveGuidanceGate voice_gate(const CoachServices& services, GuardedLiveState& live) {
    return {.refusal = [&](const Json& card) { return refusal_to_show(services, live, card); },
            .record_skipped = [&](const Json& card,
                                  std::string_view reason) { record_coach_voice_receipt(services, card, reason); }};
}

bool still_holds(const CoachServices& services, const GuardedLiveState& live, const NoticeJob& job) {
    // An empty key is refused first, or it would equal an empty current game id and pass as the
    // same match.
    if (job.game_key.empty() || bridge::current_game_id_text(services.bridge) != job.game_key ||
        !is_playing(bridge::current_gameflow_phase(services.bridge)) ||
        !role_feature_enabled(services.settings, job.role, "liveBubbles") ||
        !settings::system_reminder_enabled(services.settings, "opponents"))
        return false;
    const std::uint64_t now = services.bridge.clock().unix_ms_u64();
    // The lock is held just for this comparison and is gone before the card is shown or a receipt
    // recorded.
    const auto state = live.lock();
    const Json& card = job.notice.card;
    return job.notice.kind == NoticeCard::Kind::ward
               ? ward_notice_is_current(state->notices.wards, card["wardNoticeDecision"], now)
               : equipment_notice_is_current(state->notices.equipment, card["equipmentNoticeDecision"], now);
}

void deliver_notice(const CoachServices& services, const GuardedLiveState& live, const NoticeJob& job) {
    const Json& card = job.notice.card;
    if (!still_holds(services, live, job)) return record_coach_voice_receipt(services, card, "source_invalid");
    if (job.notice.kind == NoticeCard::Kind::ward)
        log::info({"tarnivel_app_lib::realtime_coach::ward_notice"}, "control ward inventory notice emitted",
                  {{"decision", card["wardNoticeDecision"]}});
    else
        log::info({"tarnivel_app_lib::realtime_coach::equipment_notice"}, "equipment notice emitted",
                  {{"decision", card["equipmentNoticeDecision"]}});
    show_live_guidance(services, card);
}

}

void queue_live_guidance_job(const CoachServices& services, GuardedLiveState& live, Json card) {
    services.jobs.add([services, &live, card = std::move(card)](const Scope&) {
        publish_live_guidance(services, voice_gate(services, live), card);
    });
}

void queue_notice_job(const CoachServices& services, GuardedLiveState& live, const TickView& tick, NoticeCard notice) {
    // Lane returns rely on the gated publisher and skip still_holds, which knows only ward and
    // equipment decisions.
    if (notice.kind == NoticeCard::Kind::lane_return)
        return services.jobs.add([services, &live, card = std::move(notice.card)](const Scope&) {
            publish_live_guidance_gated(services, voice_gate(services, live), card);
        });
    // The game key is copied into a string of its own, since the job runs after the tick.
    services.jobs.add([services, &live, job = NoticeJob{std::move(notice), std::string(tick.game_key), tick.role}](
                          const Scope&) { deliver_notice(services, live, job); });
}

}
