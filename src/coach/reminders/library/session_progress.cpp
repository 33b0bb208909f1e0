/*
 * Follows each fired reminder of a session from its firing through its start to its end. The order
 * matters: a start is accepted only for a fire already recorded, and an end only for a receipt
 * that has started. The steps share the maps of the session's progress, joined by the fire's id.
 * Repeated notices and several windows playing the same one are counted once per fire.
 */
#include "coach/reminders/library/session_progress.hpp"
#include "base/core/json_fields.hpp"
#include "coach/reminders/engine/phase_notices.hpp"
#include "coach/reminders/library/reminder_session.hpp"

namespace tarnivel::coach {

namespace {

using ReceiptKey = std::tuple<std::string, std::string, std::string>;

std::optional<ReceiptKey> receipt_key(const ReminderSession& session, const Json& receipt, std::string_view surface) {
    const auto id = receipt["receiptId"].as_text(), meaning = receipt["semanticKey"].as_text();
    // A receipt of another game gets no key, which makes both callers ignore it. The surface is
    // part of the key, so two windows with the same receipt are opened and closed apart.
    if (!id || !meaning || receipt["gameId"].as_text() != session.game_id) return {};
    return ReceiptKey(*id, *meaning, surface);
}

void count_heard_start(ReminderSession& session, const std::string& rule_id, std::optional<double> game_time) {
    SessionProgress& progress = session.progress;
    ++progress.starts[rule_id];
    const auto branch = progress.branches.find(rule_id);
    // Only a rule whose branch belongs to a teaching card is noted as taught, and try_emplace
    // keeps the time of the first hearing.
    if (branch != progress.branches.end() && session.teaching_cards.contains(branch->second.logical_rule_id))
        progress.taught.try_emplace(rule_id, game_time);
}

}

const Json& notice_decision(const Json& decision) {
    return is_phase_notice(decision) ? decision : decision["coachNoticeDecision"];
}

void record_session_fire(ReminderSession& session, const Json& notice) {
    SessionProgress& progress = session.progress;
    // The insertion stands last in the test below, so a fire is entered only when game and ids
    // fit, and a repeated notice of it raises no count.
    const auto fire_id = notice["fireId"].as_text(), rule_id = notice["ruleId"].as_text();
    if (text_of(notice["gameId"]) != session.game_id || !fire_id || !rule_id ||
        !progress.fires.try_emplace(std::string(*fire_id), *rule_id).second)
        return;
    const auto logical = notice["logicalRuleId"].as_text(), branch = notice["branchId"].as_text();
    if (logical && branch)
        progress.branches.insert_or_assign(std::string(*rule_id),
                                           SessionProgress::Branch{std::string(*logical), std::string(*branch)});
    ++progress.counts[std::string(*rule_id)].fires;
}

std::optional<StartedFire> record_started_receipt(ReminderSession& session, const Json& given, const Json& receipt,
                                                  const PlaybackMoment& moment) {
    const Json& decision = notice_decision(given);
    SessionProgress& progress = session.progress;
    const auto key = receipt_key(session, receipt, moment.surface);
    const auto fire = progress.fires.find(text_of(decision["fireId"]));
    if (!key || fire == progress.fires.end() || decision["ruleId"].as_text() != fire->second ||
        (is_phase_notice(given) && receipt["semanticKey"] != decision["receiptId"]))
        return {};

    const auto& [fire_id, rule_id] = *fire;
    // Stored before the test for a first start, so that a second window's receipt can be closed as
    // well.
    progress.receipts.insert_or_assign(*key, SessionProgress::Receipt{fire_id});
    if (!progress.started.insert(fire_id).second) return {};
    // A start with captions alone still marks the fire as begun, but isn't counted as heard.
    if (text_of(receipt["playbackMode"]) == "audio") count_heard_start(session, rule_id, moment.game_time);
    return StartedFire{fire_id,
                       postgame_start_record(session, given, receipt, fire_id, moment.game_time, moment.now_ms)};
}

void record_terminal_receipt(ReminderSession& session, const Json& receipt, std::string_view surface) {
    SessionProgress& progress = session.progress;
    const std::string_view phase = text_of(receipt["phase"]);
    const auto key = receipt_key(session, receipt, surface);
    if (!key || (phase != "ended" && phase != "failed" && phase != "interrupted")) return;
    const auto open = progress.receipts.find(*key);
    if (open == progress.receipts.end() || open->second.closed) return;
    open->second.closed = true;
    const std::string& fire_id = open->second.fire_id;
    // The first receipt to close settles the fire, whatever its phase. If that one failed, a later
    // "ended" from another window adds no playback.
    if (progress.finished.insert(fire_id).second && phase == "ended")
        ++progress.counts[progress.fires[fire_id]].playbacks;
}

}
