/*
 * Builds a bounded record from a page's report and derives a short fingerprint from such a record.
 * Each record first gets the general members, with texts redacted and shortened. For three kinds a
 * further step then overwrites some of them and adds its own, drawing words from fixed lists and
 * numbers from fixed ranges, so that order matters. The fingerprint is meant for the finished
 * record, as it reads the message and tier that those steps may have set.
 */
#include "services/diagnostics/renderer_diagnostic.hpp"
#include <algorithm>
#include "base/core/hashing.hpp"
#include "base/core/json_bounds.hpp"
#include "base/core/text.hpp"
#include "services/diagnostics/kept_values.hpp"
#include "services/diagnostics/session_identity.hpp"
#include "services/diagnostics/support_redaction.hpp"

namespace tarnivel::diagnostics {

namespace {

constexpr std::size_t longest_kind = 64, longest_message = 1000, longest_stack = 8000, longest_place = 512,
                      longest_label = 128;
constexpr std::uint64_t longest_wait_ms = 300'000, longest_video_ms = 86'400'000, longest_writing_ms = 1'320'000;

// Returns the text only if it is in the list, so whatever a page sends, the result is a listed
// word or the fallback.
std::string_view word(const Json& value, Words known, std::string_view other = "unknown") {
    const auto text = value.as_text();
    return text && one_of(*text, known) ? *text : other;
}
// Where nothing can be kept the result is 0, so a missing count and a real 0 look alike.
std::uint64_t small_count(const Json& value, std::uint64_t most) {
    return kept_count(value, most).as_u64().value_or(0);
}
// A value that is too large becomes the limit rather than being lost: 400000 with a limit of
// 300000 gives 300000. What isn't an unsigned number becomes null.
Json clamped(const Json& value, std::uint64_t most) {
    const auto ms = value.as_u64();
    return ms ? Json(std::min(*ms, most)) : Json();
}
// Only 100 to 599 pass, both ends included. Anything else becomes null.
Json http_status(const Json& value) {
    const auto status = value.as_u64();
    return status && *status >= 100 && *status <= 599 ? value : Json();
}
// An empty text passes, so the caller has to rule it out. The cast to unsigned char keeps bytes
// above 127 from turning into huge code points where char is signed.
bool is_plain_token(std::string_view text) {
    return std::ranges::all_of(text, [](char c) {
        return is_ascii_letter(char32_t(static_cast<unsigned char>(c))) ||
               is_ascii_digit(char32_t(static_cast<unsigned char>(c))) || c == ':' || c == '_' || c == '-';
    });
}

void add_media(Json& record, const Json& payload) {
    const std::string_view stage =
        word(payload["mediaStage"], {"element_error", "play_rejected", "metadata_out_of_coverage"});
    const std::uint64_t code = small_count(payload["mediaErrorCode"], 4);
    // The page's own message gives way to one made of checked parts, such as
    // "media_playback_element_error_code_3". Equal faults thus get equal messages, which the
    // fingerprint relies on.
    record.set("message", fmt::format("media_playback_{}_code_{}", stage, code));
    record.set("mediaStage", stage);
    record.set("mediaErrorCode", code);
    record.set("mediaReadyState", small_count(payload["mediaReadyState"], 4));
    record.set("mediaNetworkState", small_count(payload["mediaNetworkState"], 3));
    record.set("mediaSourceKind", word(payload["mediaSourceKind"], {"recorded_full_match", "replay_clip"}));
    // Unlike the counts above, these stay null when the page didn't give them, so an unknown
    // position isn't taken for the start.
    for (const char* key : {"currentTimeMs", "durationMs", "requestedSeekMs"})
        record.set(key, clamped(payload[key], longest_video_ms));
    for (const char* key : {"playbackOnly", "declaredCoverage"}) record.set(key, kept_flag(payload[key]));
}

void add_review_cache(Json& record, const Json& payload) {
    // The reason takes the message's place, or "unknown" if it isn't listed.
    record.set("message", word(payload["reason"], {"missing", "read_failed", "timeout", "binding_mismatch",
                                                   "material_unavailable", "account_mismatch", "parse_failed"}));
    record.set("tier", word(payload["tier"], {"debrief", "basic", "deep"}));
    record.set("status", http_status(payload["status"]));
}

// Keeps only listed words, bounded numbers, flags and a plain request identifier from the report.
// The free texts that the general part has already put into the record are emptied at the end.
void add_review_failure(Json& record, const Json& payload) {
    const std::string_view stage =
        word(payload["postgameStage"],
             {"precondition", "payload_request", "payload_response", "analysis_request", "analysis_response",
              "result_adaptation", "summary", "outline", "draft", "story", "history_metrics", "recheck"});
    const std::string_view code = word(payload["postgameErrorCode"],
                                       {"ANALYZE_INTERNAL_ERROR",
                                        "CLIENT_REQUEST_EXCEPTION",
                                        "FOCUS_IDENTITY_UNRESOLVED",
                                        "HTTP_REQUEST_FAILED",
                                        "INVALID_GAME_ID",
                                        "INVALID_MAINLINE_MODE",
                                        "LANE_AUTHORITY_REQUIRED",
                                        "MAINLINE_GENERATION_FAILED",
                                        "MATCH_CONTEXT_GAME_ID_MISMATCH",
                                        "MATCH_CONTEXT_ROSTER_INCOMPLETE",
                                        "MATCH_CONTEXT_V1_UNAVAILABLE",
                                        "MATCH_DURATION_INVALID",
                                        "MATCH_DETAIL_INVALID",
                                        "MATCH_DETAIL_UNAVAILABLE",
                                        "MISSING_TEAM_DATA",
                                        "MODEL_SERVICE_UNAVAILABLE",
                                        "NATIVE_INVOKE_FAILED",
                                        "POSTGAME_ACCOUNT_BINDING_CHANGED",
                                        "POSTGAME_PAYLOAD_BUILD_FAILED",
                                        "POSTGAME_PAYLOAD_FAILED",
                                        "POSTGAME_PAYLOAD_INVALID",
                                        "POSTGAME_PAYLOAD_MISSING",
                                        "POSTGAME_PAYLOAD_TOO_LARGE",
                                        "POSTGAME_REVIEW_ALL_ENDPOINTS_FAILED",
                                        "POSTGAME_REVIEW_FINAL_EMPTY",
                                        "POSTGAME_REVIEW_LOCALE_MISMATCH",
                                        "POSTGAME_REVIEW_PARSE_FAILED",
                                        "POSTGAME_VALIDATION_FAILED",
                                        "POSTGAME_DRAINING",
                                        "POSTGAME_OUTLINE_TIMEOUT",
                                        "REVIEW_OUTLINE_FAILED",
                                        "POSTGAME_DEEP_REVIEW_TIMEOUT",
                                        "RATE_LIMITED",
                                        "REVIEW_RESULT_ADAPTATION_FAILED",
                                        "TOKEN_MISSING_OR_STALE"},
                                       "UNKNOWN");
    const auto authority = [&](const char* key) {
        record.set(key, word(payload[key], {"sgp", "lcu_eog", "lcu", "match_data_hub", "unavailable"}));
    };
    // Stage "draft" with code "RATE_LIMITED" gives "postgame_generation_draft_rate_limited". An
    // unlisted code ends in "_unknown".
    record.set("message", fmt::format("postgame_generation_{}_{}", stage, ascii_lower(code)));
    record.set("postgameStage", stage);
    record.set("postgameErrorCode", code);
    record.set("postgameTier", word(payload["postgameTier"], {"debrief", "basic", "deep"}));
    // An identifier that is empty, longer than 128 bytes or has other characters is left out
    // altogether, rather than set to null.
    if (const auto id = payload["postgameRequestId"].as_text();
        id && !id->empty() && id->size() <= 128 && is_plain_token(*id))
        record.set("postgameRequestId", *id);
    // These stages may run longer than the general limit of 300000 ms, so the duration is read
    // again from the payload with a limit of 1320000. For them a missing duration becomes 0, while
    // other stages keep the general value or null.
    if (one_of(stage, {"draft", "summary", "outline"}))
        record.set("durationMs", small_count(payload["durationMs"], longest_writing_ms));
    record.set("postgameHttpStatus", http_status(payload["postgameHttpStatus"]));
    record.set("postgameAttemptCount", small_count(payload["postgameAttemptCount"], 8));
    record.set("postgameNativeCallSucceeded", kept_flag(payload["postgameNativeCallSucceeded"]));
    authority("postgameDetailAuthority");
    authority("postgameTimelineAuthority");
    // Texts of a review's failure may hold the review.
    for (const char* key : {"stack", "componentStack", "filename", "route"}) record.set(key, "");
    for (const char* key : {"line", "column"}) record.set(key, {});
}

}

Json normalize_renderer_diagnostic(const Json& payload, std::string_view surface, std::uint64_t now_ms) {
    const SupportRedaction redaction;
    // Redacts before it shortens, since a cut could split a name that the redaction would only
    // know whole. A member that isn't text counts as empty.
    const auto text = [&](const char* key, std::size_t most) {
        return shortened_text(redaction.text(payload[key].as_text().value_or("")), most);
    };
    // Drops the query and the fragment, which can carry identifiers: "/review?id=7#top" becomes
    // "/review". Without either of them the whole text stays.
    const auto place = [&](const char* key) {
        const Json whole = text(key, longest_place);
        const std::string_view address = *whole.as_text();
        return Json(address.substr(0, address.find_first_of("?#")));
    };
    Json record = Json::object({{"schemaVersion", "renderer_diagnostic_v2"},
                                {"diagnosticSessionId", diagnostic_session_id()},
                                {"surfaceLabel", shortened_text(surface, longest_label)},
                                {"occurredAtUnixMs", payload["occurredAtUnixMs"].as_u64().value_or(now_ms)},
                                {"kind", text("kind", longest_kind)},
                                {"message", text("message", longest_message)},
                                {"stack", text("stack", longest_stack)},
                                {"componentStack", text("componentStack", longest_stack)},
                                {"filename", place("filename")},
                                {"route", place("route")},
                                {"line", kept_count(payload["line"])},
                                {"column", kept_count(payload["column"])},
                                {"durationMs", clamped(payload["durationMs"], longest_wait_ms)}});
    // A copy, because the steps below change the record that the text belongs to. The kind itself
    // isn't changed by them, so at most one of the three applies.
    const std::string kind(*std::as_const(record)["kind"].as_text());
    if (kind == "media_playback_error") add_media(record, payload);
    if (kind == "postgame_review_cache") add_review_cache(record, payload);
    if (kind == "postgame_generation_error") add_review_failure(record, payload);
    return record;
}

// Joins what tells one fault from another and keeps 16 hexadecimal digits of the hash, which are
// 64 bits. The time and the duration are left out, as they differ between repetitions of the same
// fault. Changing the order or the separators changes every fingerprint.
std::string renderer_fingerprint(const Json& record) {
    const auto text = [&](const char* key) { return record[key].as_text().value_or(""); };
    // Only the first line of the stack counts, so the same error reached by another path still
    // matches. A stack of one line is taken whole.
    std::string_view place = text("stack").substr(0, text("stack").find('\n'));
    // With Windows line ends the carriage return would otherwise make a different fingerprint.
    if (place.ends_with('\r')) place.remove_suffix(1);
    std::string source =
        fmt::format("{}|{}|{}|{}|{}|{}|{}", text("surfaceLabel"), text("kind"), text("message"), text("filename"),
                    record["line"].as_u64().value_or(0), record["column"].as_u64().value_or(0), place);
    // Added only where the record has a tier, so the same review fault in "basic" and "deep" is
    // told apart while other records hash without an empty part.
    if (const auto tier = record["tier"].as_text()) source += fmt::format("|{}", *tier);
    return sha256_hex(source).substr(0, 16);
}

}
