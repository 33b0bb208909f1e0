#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"
#include "coach/speech/voice_history.hpp"
#include "services/bridge/service_context.hpp"

// What became of each line: "coach_voice_receipt_v1". No line is dropped in silence. Receipts go to the log, into the
// recording of the match and into the history that the player can read.
namespace tarnivel::coach {

// A card whose line was never handed to a window, and why
void record_coach_voice_receipt(const bridge::ServiceContext& context, const Json& card, std::string_view reason);
// A rule that fired and wasn't spoken, because another line said the same or had just been spoken
void reminder_voice_verdict(const bridge::ServiceContext& context, std::string_view game_id, const Json& verdict);

void publish_coach_voice_receipt(const bridge::ServiceContext& context, const Json& receipt);
// Only for the history, where "started" counts when the line's claim was checked
void note_voice_history_receipt(const bridge::ServiceContext& context, const Json& receipt, bool started);
VoiceHistoryScope voice_history_scope(const bridge::ServiceContext& context);
Json coach_voice_alert_history(const bridge::ServiceContext& context);

// What pages report is kept within bounds.
std::optional<std::uint64_t> report_duration_ms(const Json& report, std::string_view key);
std::string_view report_reason_code(const Json& report, std::string_view key);

}
