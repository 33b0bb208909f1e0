/*
 * Keeps a short list of the latest alerts in a game and how far each came on its way to being
 * spoken. apply_voice_history_event finds or begins the record for an event's receipt and semantic
 * key, then accepts only a phase that can follow what the record has been through, since events
 * may come late or twice. reset_voice_history_scope must have set a game id first, because events
 * of any other game are dropped.
 */
#include "coach/speech/voice_history.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

// Keys are remembered far longer than records, so that a late event can't bring back an alert that
// has dropped off the list.
constexpr std::size_t kept_records = 5, kept_keys = 256;
constexpr std::size_t longest_receipt_id = 200, longest_key = 400;  // bytes

const Words phases{"candidate", "queued",   "failed",      "waiting", "started",
                   "skipped",   "rejected", "interrupted", "ended"};
// These make sense only after a validated start. "failed" is neither here nor in before_playing,
// so it is accepted before and after the start.
const Words ends_of_playing{"interrupted", "ended"};
const Words before_playing{"candidate", "queued", "waiting", "skipped", "rejected", "started"};
// After one of these, only a first validated start can move the record on.
const Words given_up{"failed", "skipped", "rejected", "interrupted"};

std::string shortened(const Json& text, std::size_t characters) {
    return std::string(first_characters(text_of(text), characters));
}

}

Json VoiceHistory::HistoryRecord::to_json() const {
    Json json = Json::object({{"id", id},
                              {"receiptId", receipt_id},
                              {"semanticKey", semantic_key},
                              {"text", text},
                              {"source", source},
                              {"atMs", at_ms},
                              {"status", status},
                              {"startedValidated", started_validated},
                              {"completed", completed},
                              {"updatedAtMs", updated_at_ms},
                              {"reason", reason}});
    // Left out unless apply_voice_history_event was told of a merge with another alert.
    if (other_rule_id.is_text()) json.set("otherRuleId", other_rule_id);
    if (other_text.is_text()) json.set("otherText", other_text);
    return json;
}

void VoiceHistory::reset_voice_history_scope(std::string_view scope_key, std::string_view game_id) {
    // An empty game id keeps the list as long as the scope is the same. With a new scope it clears
    // the list, and events are then dropped until a game is named. The counter isn't set back, so
    // record ids aren't used again.
    if (scope_key == scope_key_ && (game_id.empty() || game_id == game_id_)) return;
    records_.clear();
    seen_.clear();
    scope_key_ = scope_key;
    game_id_ = game_id;
}

// The pointer leads into records_ and is meant for use at once, before the list changes.
VoiceHistory::HistoryRecord* VoiceHistory::find_record(const Key& key) {
    const auto found = std::ranges::find_if(
        records_, [&](const HistoryRecord& record) { return Key(record.receipt_id, record.semantic_key) == key; });
    return found == records_.end() ? nullptr : &*found;
}

// Gives null for a key seen before, whose record must have been pushed out, and for an event that
// would end what was never begun. After five newer alerts, a late "queued" for the first one is
// ignored.
VoiceHistory::HistoryRecord* VoiceHistory::begin_record(const Key& key, const Json& event, std::uint64_t now_ms) {
    if (std::ranges::find(seen_, key) != seen_.end() || one_of(text_of(event["phase"]), ends_of_playing))
        return nullptr;
    seen_.push_back(key);
    if (seen_.size() > kept_keys) seen_.pop_front();
    records_.push_front({.id = ++counter_,
                         .receipt_id = key.first,
                         .semantic_key = key.second,
                         .text = shortened(event["text"], 200),
                         .source = shortened(event["source"], 80),
                         .at_ms = now_ms});
    if (records_.size() > kept_records) records_.pop_back();
    return &records_.front();
}

void VoiceHistory::apply_voice_history_event(const Json& event, bool validated, std::uint64_t now_ms) {
    if (game_id_.empty() || event["gameId"].as_text() != game_id_) return;
    const Key key(text_of(event["receiptId"]), text_of(event["semanticKey"]));
    const std::string_view phase = text_of(event["phase"]);
    const bool starts = phase == "started";
    // A start that wasn't validated is dropped whole, so it leaves no record and doesn't change a
    // status.
    if (key.first.empty() || key.first.size() > longest_receipt_id || key.second.empty() ||
        key.second.size() > longest_key || !one_of(phase, phases) || (starts && !validated))
        return;

    HistoryRecord* record = find_record(key);
    if (!record) record = begin_record(key, event, now_ms);
    if (!record || record->completed) return;
    // After the start, a late "queued" is ignored; before it, an "ended" is. So the status can't
    // go back, nor skip the start.
    if (record->started_validated ? one_of(phase, before_playing) : one_of(phase, ends_of_playing)) return;
    // A record that is "failed" or "skipped" before it was spoken comes alive again with a
    // validated "started". An "interrupted" one had its start already and stays as it is.
    if (one_of(record->status, given_up) && !(starts && !record->started_validated)) return;

    // Once true it stays true, whatever phase follows.
    record->started_validated |= starts;
    record->completed = phase == "ended";
    record->status = phase;
    record->updated_at_ms = now_ms;
    // Replaced with each accepted event, so it belongs to the present status and not to an earlier
    // one.
    record->reason = shortened(event["reason"], 100);
    if (event["reason"].as_text() != "merged_with_similar") return;
    if (event["otherRuleId"].is_text()) record->other_rule_id = shortened(event["otherRuleId"], 200);
    if (event["otherText"].is_text()) record->other_text = shortened(event["otherText"], 200);
}

Json VoiceHistory::voice_history_snapshot() const {
    Json alerts = Json::array();
    // Newest first, as begin_record puts new records at the front.
    for (const HistoryRecord& record : records_) alerts.push(record.to_json());
    return Json::object(
        {{"schemaVersion", "coach_alert_history_v1"}, {"alerts", std::move(alerts)}, {"hearingVerified", false}});
}

}
