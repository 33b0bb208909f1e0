/*
 * Turns a playback report into a receipt, checked against the archive of its match, and appends it
 * to the archive's `voiceEvents`; the same list is later summed and written out as text. A receipt
 * is built from fields that passed a check and from fixed values, so unknown members of a report
 * don't get in. A report that fails its check leaves the archive as it was. Receipts heard in the
 * review are kept and listed, but left out of the totals in the written section.
 */
#include "coach/speech/narration_receipts.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "coach/speech/narration_words.hpp"
#include "coach/speech/teaching_fields.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::size_t most_receipts = 4096;

const Words kinds{"playing",  "waiting",          "ended",         "paused",      "interrupted", "stopped", "failed",
                  "prefetch", "prefetch_discard", "prepare_start", "audio_ready", "queue_wait"};
const Words reasons{"player_busy",
                    "audio_preempted",
                    "preempted",
                    "user_input",
                    "game_not_foreground",
                    "source_invalid",
                    "match_context_unavailable",
                    "lease_unavailable",
                    "lease_renew_failed",
                    "audio_busy",
                    "output_busy",
                    "feed_unavailable",
                    "opportunity_consumed",
                    "voice_cancelled",
                    "manual",
                    "blocked",
                    "muted",
                    "target_changed",
                    "disposed",
                    "audio_failed",
                    "voice_changed",
                    "text_changed",
                    "cancelled",
                    "ready",
                    "hit",
                    "pending",
                    "miss",
                    "lane_gap",
                    "paragraph_gap",
                    "not_calm",
                    "stale_health",
                    "slot_busy",
                    "hold",
                    "expired",
                    "other"};
const Words voices{"viviro", "didi", "commander", "partner", "guide"};

// Takes 1 to 200 bytes of ASCII letters, digits and the marks below, so an identifier can't hold
// blanks or line breaks.
bool is_identifier(const Json& value) {
    constexpr std::size_t longest = 200;
    const std::string_view text = text_of(value);
    return !text.empty() && text.size() <= longest && std::ranges::all_of(text, [](char c) {
        return is_ascii_letter(c) || is_ascii_digit(c) || std::string_view("-_:./@").contains(c);
    });
}

// One report on its way into the archive, checked member by member
class VoiceEvent {
public:
    // Both arguments are kept by reference and have to outlive the object.
    VoiceEvent(const Json& archive, const Json& report) : archive_(archive), report_(report) {}

    // take_kind has to come first: it assigns the whole receipt, so fields set earlier would be
    // lost, and it tests `atMs`, which take_durations unpacks. The receipt is moved out at the
    // end, so this can be called once per object.
    Result<Json> check() {
        TRY(take_kind());
        TRY(take_game_time());
        // A narration line is named by its place in the archive's queue, a reminder by a receipt
        // id of its own.
        TRY(is_narration() ? take_paragraph() : take_identifier("receiptId", "voice_receipt_invalid"));
        if (!is_waiting()) TRY(take_identifier("playbackId", "voice_playback_invalid"));
        TRY(take_durations());
        // An unknown voice name refuses the report, while a value that isn't text is just left
        // out.
        if (const Json& voice = report_["voiceId"]; voice.is_text()) {
            if (!one_of(voice, voices)) return fail("voice_profile_invalid");
            receipt_.set("voiceId", voice);
        }
        receipt_.set("review", report_["review"].as_bool() == true);
        take_if_between("priority", 0, 100);
        take_if_between("level", 1, 18);
        return std::move(receipt_);
    }

private:
    bool is_narration() const { return report_["source"].as_text() == "mainline"; }
    bool is_waiting() const { return report_["kind"].as_text() == "queue_wait"; }  // nothing plays yet

    Result<> take_kind() {
        // A missing reason counts as "ready" and is stored as such.
        const Json reason = report_["reason"].is_text() ? report_["reason"] : Json("ready");
        // The archive's own id has to be positive; otherwise two missing ids would pass as equal.
        if (positive(archive_["gameId"].as_i64()) == std::nullopt || report_["gameId"] != archive_["gameId"])
            return fail("voice_game_invalid");
        if (!one_of(report_["kind"], kinds)) return fail("voice_event_invalid");
        if (!one_of(report_["source"], {"mainline", "reminder"})) return fail("voice_source_invalid");
        if (!is_identifier(report_["eventId"])) return fail("voice_event_id_invalid");
        if (!reported_time_ms(report_["atMs"])) return fail("voice_time_invalid");
        if (!one_of(reason, reasons)) return fail("voice_reason_invalid");
        // The evidence and `hearingVerified` are fixed here, whatever the report says of them.
        receipt_ = Json::object({{"event", "voice"},
                                 {"reason", reason},
                                 {"evidence", "renderer_media_observation"},
                                 {"hearingVerified", false}});
        for (const char* key : {"eventId", "kind", "source", "atMs"}) receipt_.set(key, report_[key]);
        return {};
    }

    // Narration needs a game time unless it belongs to the loading screen, where null is stored in
    // its place. A reminder may come without one, and its receipt then has no such field.
    Result<> take_game_time() {
        const Json& time = report_["gameTime"];
        const bool loads = is_narration() && is_of_loading_screen(report_);
        if (loads) {
            receipt_.set("moment", "loading");
            receipt_.set("gameTime", {});
            receipt_.set("level", {});
        }
        if (time.is_null()) return is_narration() && !loads ? fail("voice_game_time_invalid") : Result<>();
        if (!reported_game_time(time)) return fail("voice_game_time_invalid");
        receipt_.set("gameTime", time);
        return {};
    }

    Result<> take_paragraph() {
        const Json& queue = archive_["queue"];
        // The paragraph is looked up in the queue that the archive holds now, so a report on
        // another card or revision is refused before its paragraph id could match by chance.
        if (report_["cardId"] != queue["cardId"] || report_["revision"] != queue["revision"])
            return fail("voice_card_invalid");
        const Json& paragraph = record_by_id(queue["paragraphs"], report_["paragraphId"]);
        if (paragraph.is_null()) return fail("voice_paragraph_invalid");
        receipt_.set("cardId", report_["cardId"]);
        receipt_.set("revision", report_["revision"]);
        receipt_.set("paragraphId", paragraph["id"]);
        // The spoken text is copied from the archive, not from the report.
        const Json& spoken = paragraph["voiceText"];
        if (paragraph.contains("voiceText")) receipt_.set("voiceText", spoken);
        if (is_waiting()) return {};

        // The parts are counted again from the archive's text, with `voiceText` before `text`.
        // Indexes start at 0: with three parts, 0 to 2 pass and 3 is refused. A text without parts
        // refuses every index. A waiting line has returned above, as no part of it plays yet.
        const std::size_t parts =
            split_narration_words(trim(text_of(spoken.is_text() ? spoken : paragraph["text"]))).size();
        const auto part = report_["partIndex"].as_u64();
        if (!part || *part >= parts) return fail("voice_part_invalid");
        receipt_.set("partIndex", *part);
        receipt_.set("partCount", parts);
        return {};
    }

    Result<> take_identifier(const char* key, const char* error) {
        if (!is_identifier(report_[key])) return fail(error);
        receipt_.set(key, report_[key]);
        return {};
    }

    // Absent fields are skipped, but one that is there has to be a number from 0 to 600,000,
    // `attempt` included; a single bad one refuses the whole report.
    Result<> take_durations() {
        constexpr std::uint64_t longest_ms = 600'000;
        for (const char* key : {"attempt", "mediaMs", "playedMs", "replayedMs"}) {
            const Json* value = report_.find(key);
            if (!value) continue;
            const auto number = value->as_f64();
            if (!number || *number < 0 || *number > longest_ms) return fail("voice_duration_invalid");
            receipt_.set(key, *value);
        }
        if (const Json& start = report_["segmentStartAtMs"]; !start.is_null()) {
            const std::uint64_t at = *report_["atMs"].as_u64();
            const auto began = start.as_u64();
            // The order of the tests matters: a start after `atMs` has to be caught before the
            // unsigned subtraction, which would wrap. With `atMs` 700,000, a start of 100,000
            // passes and 99,999 is refused.
            if (!began || *began > at || at - *began > longest_ms) return fail("voice_segment_invalid");
            receipt_.set("segmentStartAtMs", start);
        }
        return {};
    }

    // A value out of range is dropped without refusing the report: level 18 is stored, level 19 is
    // left out.
    void take_if_between(const char* key, std::uint64_t from, std::uint64_t to) {
        if (const auto value = report_[key].as_u64(); value && *value >= from && *value <= to)
            receipt_.set(key, *value);
    }

    const Json& archive_;
    const Json& report_;
    Json receipt_;
};

Json counted_receipts(const Json& receipts, std::string_view source) {
    Json counted = Json::array();
    for (const Json& receipt : receipts.items())
        if (receipt["source"].as_text() == source && receipt["review"].as_bool() != true) counted.push(receipt);
    return counted;
}

// No counted receipt gives "unknown" rather than zero, since missing reports don't prove silence.
// Receipts that add up to 1500 ms give 1.500.
std::string voice_playback_seconds(const Json& receipts, std::string_view source) {
    const Json counted = counted_receipts(receipts, source);
    return counted.empty() ? "未知" : fmt::format("{:.3f} 秒", narration_played_ms_total(counted) / 1000);
}

}

Result<> append_voice_event(Json& archive, const Json& report) {
    Json receipt = TRY(VoiceEvent(archive, report).check());
    // A first receipt starts the list; a member of another type is refused rather than
    // overwritten.
    Json& receipts = archive.member("voiceEvents");
    if (receipts.is_null()) receipts = Json::array();
    if (!receipts.is_array()) return fail("voice_events_invalid");
    // The event id alone decides, so a repeat with other contents changes nothing. This stands
    // before the limit so that repeats still succeed when the list is full.
    if (std::ranges::any_of(std::as_const(receipts).items(),
                            [&](const Json& known) { return known["eventId"] == receipt["eventId"]; }))
        return {};
    // A full list keeps its old receipts and refuses the new one; the mark left in the archive
    // shows up in the written section.
    if (receipts.size() >= most_receipts) {
        archive.set("voiceEventsTruncated", true);
        return fail("voice_events_full");
    }
    receipts.push(std::move(receipt));
    return {};
}

std::string render_voice_event_section(const Json& archive) {
    const Json& receipts = archive["voiceEvents"];
    if (receipts.items().empty()) return {};
    std::string section = fmt::format(
        "\n## 语音播放观察\n\n自动主线播放 {}；提醒播放 {}；重复媒体 {:.3f} "
        "秒。来自播放器事件，不证明听见或理解；缺失事件不能算零播放。截断：{}。\n\n",
        voice_playback_seconds(receipts, "mainline"), voice_playback_seconds(receipts, "reminder"),
        narration_replayed_ms_total(receipts) / 1000, archive["voiceEventsTruncated"].as_bool() == true);
    // The lines follow the order of acceptance, not `atMs`, and include receipts from the review.
    for (const Json& receipt : receipts.items()) {
        const auto text = [&](const char* key) { return receipt[key].to_text(); };
        section += fmt::format("- atMs={} {} / {}，{}，句={}，mediaMs={}，playedMs={}\n", text("atMs"), text("source"),
                               text("kind"), text("reason"), text("partIndex"), text("mediaMs"), text("playedMs"));
    }
    return section;
}

// Doesn't leave out the review by itself: voice_playback_seconds passes a list already filtered by
// counted_receipts. A receipt without `playedMs` adds 0.
double narration_played_ms_total(const Json& receipts) {
    double total = 0;
    for (const Json& receipt : receipts.items()) total += receipt["playedMs"].as_f64().value_or(0);
    return total;
}

double narration_replayed_ms_total(const Json& entries) {
    double total = 0;
    for (const Json& entry : entries.items())
        if (entry["review"].as_bool() != true) total += entry["replayedMs"].as_f64().value_or(0);
    return total;
}

}
