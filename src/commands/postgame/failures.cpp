/*
 * Reads the JSON answers of failed payload and review requests and turns them into a code, a title
 * and text for the player, or a delay before the next try. Lookups go through value_at, which
 * takes plain keys and slash pointers alike. Payload codes are matched against a fixed list, so
 * unknown wording ends as one of the general codes. Nothing is kept between calls: whoever retries
 * counts the attempts and passes the number in.
 */
#include "commands/postgame/failures.hpp"
#include <algorithm>
#include "base/core/native_texts.hpp"
#include "base/game/match_fields.hpp"

namespace tarnivel::commands {

namespace {

// A pointer is split at its last slash, so "/detail/code" resolves "/detail" first and then looks
// for "code" in it. That way an absent key gives a null pointer for both forms.
const Json* value_at(const Json& document, std::string_view place) {
    if (!place.starts_with('/')) return document.find(place);
    const std::size_t slash = place.rfind('/');
    return document.at_pointer(place.substr(0, slash)).find(place.substr(slash + 1));
}

// The first place that is present wins, whatever its type. A later place is not tried when the
// value found turns out to be unusable.
const Json& first_at(const Json& document, Keys places) {
    // Static because the result is a reference, which has to outlive the call.
    static const Json none;
    for (const std::string_view place : places)
        if (const Json* value = value_at(document, place)) return *value;
    return none;
}

std::string_view payload_code(const Json& value) {
    const std::string text = ascii_upper(json_trimmed_string(value));
    if (text == "LCU_NOT_CONNECTED") return "MATCH_DETAIL_UNAVAILABLE";
    // Returns the literal from the list and not the text, which is local and would leave the view
    // dangling.
    for (const std::string_view code :
         {"INVALID_GAME_ID", "MATCH_DETAIL_INVALID", "NATIVE_INVOKE_FAILED", "MATCH_DURATION_INVALID",
          "MATCH_DETAIL_UNAVAILABLE", "POSTGAME_PAYLOAD_MISSING", "FOCUS_IDENTITY_UNRESOLVED",
          "MATCH_CONTEXT_V1_UNAVAILABLE", "MATCH_CONTEXT_GAME_ID_MISMATCH", "MATCH_CONTEXT_ROSTER_INCOMPLETE",
          "POSTGAME_ACCOUNT_BINDING_CHANGED"})
        if (text == code) return code;
    return "";
}

// The order decides when several checks fail: a roster of 9 with a duration of 0 is reported as an
// incomplete roster. A missing roster or duration is passed over.
std::string_view validation_code(const Json& validation) {
    constexpr std::uint64_t roster_size = 10;
    const auto roster = validation["roster"].as_u64();
    const auto duration = validation["duration_s"].as_i64();
    if (validation["matchContextV1"].as_bool() == false) return "MATCH_CONTEXT_V1_UNAVAILABLE";
    if (roster && *roster != roster_size) return "MATCH_CONTEXT_ROSTER_INCOMPLETE";
    if (duration && *duration < 1) return "MATCH_DURATION_INVALID";
    if (validation["identity_bound"].as_bool() == false || validation["focus_player_slot"].as_text() == "")
        return "FOCUS_IDENTITY_UNRESOLVED";
    return "POSTGAME_VALIDATION_FAILED";
}

// The status is looked at first, so a 429 gives "too_many" whatever the code says. The result
// becomes part of a text key.
std::string_view kind_of(std::string_view code, std::optional<std::uint64_t> status) {
    constexpr std::uint64_t too_many_requests = 429;
    if (status == too_many_requests || code == "RATE_LIMITED") return "too_many";
    if (code == "NOT_OFFERED") return "not_offered";
    if (code == "POSTGAME_SUMMARY_TIMEOUT") return "timeout";
    if (code == "POSTGAME_SUMMARY_TIMELINE_NOT_READY") return "no_timeline";
    if (one_of(code, {"POSTGAME_SUMMARY_GAME_TOO_SHORT", "REVIEW_WRITING_V4_GAME_TOO_SHORT"})) return "too_short";
    if (code.contains("PAYLOAD") ||
        one_of(code, {"MATCH_DETAIL_UNAVAILABLE", "FOCUS_IDENTITY_UNRESOLVED", "POSTGAME_MATCH_IDENTITY_UNAVAILABLE"}))
        return "syncing";
    return "unavailable";
}

}

std::string first_text_at(const Json& document, Keys places) {
    for (const std::string_view place : places)
        if (const Json* value = value_at(document, place))
            if (const std::string_view text = json_trimmed_string(*value); !text.empty()) return std::string(text);
    return "";
}

std::string code_or_default(std::string_view text, std::string_view otherwise) {
    constexpr std::size_t longest = 64;
    text = trim(text);
    // "match not found" contains spaces, so the caller's default is returned in its place.
    const bool is_code = !text.empty() && text.size() <= longest && std::ranges::all_of(text, [](char c) {
        const auto character = static_cast<unsigned char>(c);
        return is_ascii_letter(character) || is_ascii_digit(character) || c == '-' || c == '_';
    });
    return std::string(is_code ? text : otherwise);
}

std::string payload_failure_code(const Json& result) {
    if (const auto code = payload_code(result["error_code"]); !code.empty()) return std::string(code);
    // This error only says that building failed, so the cause is looked for in the reason before
    // the general code is used.
    if (ascii_equal(text_of(result["error"]), "postgame_payload_build_failed")) {
        const auto code = payload_code(result["reason"]);
        return std::string(code.empty() ? "POSTGAME_PAYLOAD_BUILD_FAILED" : code);
    }
    if (const auto code = payload_code(result["error"]); !code.empty()) return std::string(code);
    const Json& validation = result["validation"];
    return std::string(validation["ok"].as_bool() == false ? validation_code(validation) : "POSTGAME_PAYLOAD_FAILED");
}

FailureTexts postgame_failure_texts(const Json& result, std::string_view locale) {
    std::string code;
    for (const char* place : {"error_code", "/detail/code", "error"})
        if (code.empty()) code = ascii_upper(text_of(first_at(result, {place})));
    // The kind is worked out once, so title and text belong together: a 429 reads
    // review.failed.too_many.title and review.failed.too_many.text.
    const auto text = [&, kind = kind_of(code, result["status"].as_u64())](const char* part) {
        return native_text(locale, fmt::format("review.failed.{}.{}", kind, part));
    };
    return {text("title"), text("text")};
}

std::optional<std::int64_t> retry_after_seconds(const Json& result) {
    // Seven days. A value outside the range is dropped, not cut down to fit.
    constexpr std::int64_t longest = 604'800;
    const auto seconds = first_at(result, {"retry_after_seconds", "retry_after", "/detail/retry_after_seconds",
                                           "/detail/retry_after", "/generation_window/retry_after_seconds"})
                             .as_i64();
    return seconds && *seconds >= -1 && *seconds <= longest ? seconds : std::nullopt;
}

void attach_retry_after(Json& document, const Json& result) {
    if (const auto seconds = retry_after_seconds(result)) document.set("retry_after_seconds", *seconds);
}

std::optional<std::int64_t> queue_retry_delay(const Json& result, int retries_made) {
    constexpr int most_retries = 3;
    constexpr std::int64_t usual = 60, longest = 120;
    // Only an explicit false in retryable stops the retry; a missing one does not.
    if (retries_made >= most_retries || result["success"].as_bool() == true ||
        first_at(result, {"retryable", "/detail/retryable"}).as_bool() == false)
        return {};
    const std::string_view code = text_of(first_at(result, {"error_code", "/detail/code"}));
    const auto status = result["status"].as_u64();
    const auto told = retry_after_seconds(result);
    const bool can_wait = told && *told >= 1 && *told <= longest;
    // A 502 with 30 seconds told waits 30, and with 600 told it waits the usual 60.
    if (code == "POSTGAME_DRAINING" || status == 502 || status == 504) return can_wait ? told : usual;
    // At the capacity limit there is no usual delay: without a told time of 1 to 120 seconds there
    // is no retry.
    return code == "POSTGAME_CAPACITY_LIMIT" && can_wait ? told : std::nullopt;
}

}
