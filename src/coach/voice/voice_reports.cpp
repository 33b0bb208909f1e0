#include "coach/voice/voice_reports.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/json_size.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "coach/context/match_record.hpp"
#include "coach/questions/answer_history.hpp"
#include "coach/speech/decision_speech.hpp"
#include "coach/speech/line_source.hpp"
#include "coach/speech/voice_policy.hpp"
#include "coach/speech/voice_receipts.hpp"
#include "coach/voice/postgame_voice.hpp"
#include "platform/web_view/application.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::coach_voice"};

Json ok() { return Json::object({{"ok", true}}); }

bool has_form(const Json& report, std::string_view schema, std::size_t most_bytes) {
    return report["schemaVersion"].as_text() == schema && json_text_size(report) <= most_bytes;
}

LineSource* source_of(const VoiceCall& call) { return call.context.application.managed().find<LineSource>(); }

// The card whose line has begun to sound, or why the report doesn't count
using Started = Result<Json>;

Started start_in_main_window(const VoiceCall& call, const Json& receipt) {
    Json card;
    if (const auto state = coach_voice_state().lock();
        state->current_playback && state->current_playback->label == call.window)
        card = state->current_playback->payload;
    const std::string_view schema = text_of(card["schemaVersion"]);
    const bool is_its_receipt = card["receiptId"].is_text() && card["receiptId"] == receipt["receiptId"];

    if (schema == "postgame_voice_v1") {
        auto* postgame = call.context.application.managed().find<PostgameVoice>();
        if (!is_its_receipt || !postgame || !postgame->postgame_voice_claimable(card, false))
            return fail("voice_receipt_owner_mismatch");
        postgame->mark_postgame_voice_consumed(card);
        return card;
    }
    if (schema == "coach_phase_notice_v1") {
        const auto* source = source_of(call);
        if (!is_its_receipt || !source || !source->phase_notice_may_speak(card, LineSource::Asked::before_it_begins))
            return fail("source_invalid");
        coach_voice_state().lock()->voice_budget.record_voice_line(
            phase_notice_key(card), call.now_ms(),
            {.duration_ms = voice_read_duration_ms(card), .exempt_from_ordinary = true});
        return card;
    }
    return Json();
}

// A danger that goes on is warned of anew, under a key of its own.
bool is_key_of(std::string_view reported, const std::string& key, const Json& card) {
    if (reported == key) return true;
    const std::string episode = key + ":episode:";
    return card["speech"]["urgent"].as_bool() == true && reported.starts_with(episode) &&
           parse_u64(reported.substr(episode.size()));
}

Started start_in_overlay(const VoiceCall& call, const Json& receipt) {
    const auto state = coach_voice_state().lock();
    const auto& playing = state->current_playback;
    if (!playing || playing->label != call.window) return fail("voice_receipt_owner_mismatch");
    const Json& card = playing->payload;
    const auto key = voice_budget_key(card);
    if (!key || !is_key_of(text_of(receipt["semanticKey"]), *key, card) ||
        card["voiceContext"]["gameId"].as_text() != state->game_id ||
        card["speech"]["receiptId"] != receipt["receiptId"] ||
        (is_voice_payload(DecisionKind::companion, card) && receipt["leaseToken"].as_text() != playing->token))
        return fail("voice_receipt_owner_mismatch");
    record_voice_budget_use(state->voice_budget, *key, card, call.now_ms());
    playback_companion_cap(*state, playing->label, playing->token, receipt);
    return card;
}

Started checked_start(const VoiceCall& call, const Json& receipt) {
    if (receipt["phase"].as_text() != "started") return Json();
    if (call.is_from_main()) return start_in_main_window(call, receipt);
    return call.is_from_overlay() ? start_in_overlay(call, receipt) : Json();
}

void publish_rejected(const VoiceCall& call, Json receipt, std::string_view reason) {
    receipt.set("phase", "rejected");
    receipt.set("reportedPhase", "started");
    receipt.set("reason", reason);
    publish_coach_voice_receipt(call.context, receipt);
}

// A review tells when each line was heard, and what it was about.
Json with_moment(Json receipt, const Json& card, std::uint64_t now_ms) {
    receipt.set("atMs", now_ms);
    if (card["trigger"].is_text()) receipt.set("source", card["trigger"]);
    return receipt;
}

std::string_view known_word(const Json& text, Words known, std::string_view otherwise) {
    const auto* found = std::ranges::find(known, text_of(text));
    return found == known.end() ? otherwise : *found;
}

}

Result<Json> take_voice_receipt(const VoiceCall& call) {
    constexpr std::size_t most_bytes = 4096;
    const Json& receipt = call.payload["receipt"];
    if (!has_form(receipt, "coach_voice_receipt_v1", most_bytes)) return fail("invalid_voice_receipt");

    const Started card = checked_start(call, receipt);
    if (!card) {
        publish_rejected(call, receipt, card.error().text());
        return std::unexpected(card.error());
    }
    publish_coach_voice_receipt(call.context, with_moment(receipt, *card, call.now_ms()));
    if (!card->is_null()) note_voice_history_receipt(call.context, receipt, true);
    if (auto* source = source_of(call)) {
        if (card->is_object() && (*card)["schemaVersion"].as_text() != "postgame_voice_v1")
            source->line_started(*card, receipt, call.window);
        if (call.is_from_main() || call.is_from_overlay()) source->line_reported(receipt, call.window);
    }
    return ok();
}

Result<Json> take_reminder_sound_receipt(const VoiceCall& call) {
    constexpr std::size_t most_bytes = 1024;
    const Json& receipt = call.payload["receipt"];
    if (!has_form(receipt, "coach_reminder_sound_v1", most_bytes)) return fail("invalid_voice_receipt");
    if (auto* source = source_of(call)) source->reminder_sound_reported(receipt);
    return ok();
}

Result<Json> take_pause_report(const VoiceCall& call) {
    const auto paused = call.payload["paused"].as_bool();
    const std::string_view source = known_word(call.payload["source"], {"click", "match_transition"}, "");
    if (!paused || source.empty()) return fail("invalid_pause_report");
    log::info(target, "coach voice pause changed", {{"paused", *paused}, {"source", source}});
    return ok();
}

Result<Json> check_text_fallback(const VoiceCall& call) {
    const Json& card = call.payload["entry"];
    const auto* source = source_of(call);
    bool allowed = source && source->may_speak(card, LineSource::Asked::before_it_begins);
    if (allowed) {
        const auto state = coach_voice_state().lock();
        const std::uint64_t now = call.now_ms(), made = card["speech"]["generatedAtMs"].as_u64().value_or(0);
        allowed = state->interrupt_until_ms <= now && made > state->interrupt_window_end_ms &&
                  (is_exempt_from_busy_wait(card, state->health, state->is_dead) ||
                   (state->busy_until_ms <= now && made > state->last_busy_mark_ms));
    }
    return Json::object({{"allowed", allowed}});
}

Result<Json> take_live_question_report(const VoiceCall& call) {
    constexpr std::string_view schema = "live_question_timing_v1";
    constexpr std::size_t most_bytes = 4096;
    const Json& report = call.payload["report"];
    if (!has_form(report, schema, most_bytes)) return fail("invalid_live_question_report");
    log::info(target, "live question timing", {{"report", report}});
    keep_decision_event(call.context,
                        Json::object({{"schemaVersion", schema}, {"kind", "live_question"}, {"report", report}}));
    return ok();
}

Result<Json> take_live_question_attempt(const VoiceCall& call) {
    constexpr std::uint64_t longest_text = 1200;
    const Json& report = call.payload["report"];
    if (!is_live_question_request_id(text_of(report["requestId"]))) return fail("invalid_live_question_report");
    auto duration = [&](std::string_view key) { return Json(report_duration_ms(report, key)); };
    log::info(target, "live question attempt",
              {{"request_id", report["requestId"]},
               {"input_kind", known_word(report["inputKind"], {"ptt", "text", "automatic"}, "unknown")},
               {"asr_source", known_word(report["asrSource"], {"local", "cloud"}, "none")},
               {"text_length", std::min(report["textLength"].as_u64().value_or(0), longest_text)},
               {"ack_accepted", report["ackAccepted"].as_bool() == true},
               {"ack_reason", report_reason_code(report, "ackReason")},
               {"answer_reason", report_reason_code(report, "answerReason")},
               {"input_to_text_ms", duration("inputToTextMs")},
               {"gate_ms", duration("gateMs")},
               {"understand_ms", duration("understandMs")},
               {"request_ms", duration("requestMs")},
               {"native_ms", duration("nativeMs")}});
    return ok();
}

}
