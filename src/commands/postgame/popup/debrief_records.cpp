/*
 * Makes the records that the review card shows, one for each state: loading, queued, signing in,
 * failed, in another language, or with a finished debrief. Each starts from the same common fields
 * and puts its own over them. Most are written with Chinese texts first, and localized_record
 * exchanges these afterwards by looking at the record's flags. A debrief is found by unwrapping
 * the service's answer, and counts as a success only if the finished record has something to read.
 */
#include "commands/postgame/popup/debrief_records.hpp"
#include <fmt/format.h>
#include <algorithm>
#include "base/core/native_texts.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/timeline/match_timeline.hpp"
#include "commands/postgame/failures.hpp"

namespace tarnivel::commands {

namespace {

constexpr std::string_view chinese = "zh-CN", english = "en-US";

// Only a real true counts: a missing value, a 1 or a "true" in quotes is a no.
bool is_yes(const Json& value) { return value.as_bool() == true; }
bool has_text(const Json& value) { return !json_trimmed_string(value).empty(); }

// A record starts as not successful, and only debrief_record changes that.
Json common_record(std::int64_t game_id) {
    return Json::object({
        {"success", false},
        {"visible", true},
        {"collapsed", false},
        {"loading", false},
        {"promptLogin", false},
        {"gameId", game_id},
        {"review_tier", "debrief"},
        {"requested_tier", "debrief"},
        {"defaultSurface", "standard"},
        {"entry", "popup_debrief"},
        {"ctaLabel", native_text(chinese, "review_card.open")},
    });
}

void set_texts(Json& record, std::string_view locale, std::string_view kind) {
    record.set("title", native_text(locale, fmt::format("review_card.{}.title", kind)));
    record.set("subtitle", native_text(locale, fmt::format("review_card.{}.text", kind)));
}

// The subtitle also serves as the headline and the only line. A failure can therefore have
// something to read, which is why is_usable_debrief asks for the success as well.
void set_failure_texts(Json& record, std::string_view locale, const FailureTexts& texts) {
    record.set("title", texts.title);
    record.set("subtitle", texts.subtitle);
    record.set("headline", texts.subtitle);
    record.set("positive_feedback", "");
    record.set("focus_point", native_text(locale, "review_card.failed.advice"));
    record.set("lines", Json::array({texts.subtitle}));
}

// Takes off up to two wrappers: {"data": {"data": {...}}} gives the innermost object. The second
// is removed only if it is an object. The result points into the review, which has to stay alive.
const Json& body_of(const Json& review) {
    const Json* data = review.find("data");
    const Json& body = data ? *data : review;
    return body["data"].is_object() ? body["data"] : body;
}

// "data" is tried only when there is no "debrief" key at all. If the key is there but holds no
// object, the body itself is read.
const Json& debrief_of(const Json& body) {
    if (body["debrief"].is_object()) return body["debrief"];
    return !body.contains("debrief") && body["data"].is_object() ? body["data"] : body;
}

// The service's own lines first, and nothing twice
Json lines_of(const Json& body, const Json& debrief, std::initializer_list<std::string_view> more) {
    // The limit is for the service's lines alone. The caller's texts are added after them, so
    // three of each can make six.
    constexpr std::size_t most = 3;
    Json lines = Json::array();
    const auto offer = [&](std::string_view text) {
        text = trim(text);
        const bool is_known =
            std::ranges::any_of(std::as_const(lines).items(), [&](const Json& line) { return line.as_text() == text; });
        if (!text.empty() && !is_known) lines.push(text);
    };
    // The first list found decides, even if it is empty: the later places aren't asked then.
    const Json* told = body.find("debriefLines");
    if (!told) told = body["data"].find("debrief_lines");
    if (!told) told = first_member(debrief, {"debrief_lines", "lines"});
    if (told)
        for (const Json& line : told->items().first(std::min(most, told->items().size()))) offer(text_of(line));
    for (const std::string_view text : more) offer(text);
    return lines;
}

// No notice without a positive estimate. Below 1000 the number is written out, as in 850; from
// there on it is in thousands with one decimal, so 1500 becomes 1.5k.
std::string cost_notice(const Json& estimate) {
    const std::int64_t tokens = timeline_json_int(estimate["estimatedTotalTokens"]);
    if (tokens <= 0) return "";
    const std::string amount =
        tokens < 1000 ? std::to_string(tokens) : fmt::format("{:.1f}k", static_cast<double>(tokens) / 1000);
    return fmt::format("本次速评预计约 {} tokens（本地估算，实际以模型返回为准）。", amount);
}

}

Json loading_record(std::int64_t game_id) {
    Json record = common_record(game_id);
    record.set("loading", true);
    set_texts(record, chinese, "loading");
    return record;
}

// Built on the loading record, so "loading" stays true while it waits, and only the texts are
// replaced.
Json queued_record(std::int64_t game_id, std::int64_t seconds) {
    Json record = loading_record(game_id);
    record.set("queued", true);
    record.set("retry_after_seconds", seconds);
    set_texts(record, chinese, "queued");
    return record;
}

Json sign_in_record(std::int64_t game_id) {
    Json record = common_record(game_id);
    record.set("promptLogin", true);
    set_texts(record, chinese, "sign_in");
    record.set("ctaLabel", native_text(chinese, "review_card.sign_in.button"));
    return record;
}

Json failure_record(std::int64_t game_id, const Json& result) {
    Json record = common_record(game_id);
    // The first of these places with a text gives the code, so a code at the top wins over one
    // within "detail".
    record.set("error_code", code_or_default(first_text_at(result, {"error_code", "/detail/code", "error"}),
                                             "POSTGAME_ANALYSIS_FAILED"));
    record.set("status", result["status"]);
    set_failure_texts(record, chinese, postgame_failure_texts(result, chinese));
    attach_retry_after(record, result);
    return record;
}

// Takes its texts in the given language at once, unlike the records that start out in Chinese.
Json other_language_record(std::int64_t game_id, std::string_view locale) {
    Json record = common_record(game_id);
    record.set("locale", locale);
    record.set("error_code", "POSTGAME_REVIEW_LOCALE_MISMATCH");
    set_texts(record, locale, "other_language");
    record.set("ctaLabel", native_text(locale, "review_card.open"));
    return record;
}

Json debrief_record(std::int64_t game_id, const Json& review, const Json& token_estimate) {
    // Both are references into the review. What concerns the whole answer is read from the body,
    // what the player reads mostly from the debrief.
    const Json &body = body_of(review), &debrief = debrief_of(body);
    const std::string headline = first_text_at(debrief, {"headline", "main_issue", "coach_note"});
    const std::string praise = first_text_at(debrief, {"positive_feedback", "positiveFeedback"});
    const std::string focus = first_text_at(
        debrief, {"focus_point", "/focusPoint/action", "/focusPoint/title", "/focusPoint/goal", "next_focus"});
    const std::string rank = ascii_lower(first_text_at(debrief, {"rank_bucket", "/dashboard/meta/rank_bucket"}));
    Json record = common_record(game_id);
    for (const char* key : {"generation_status", "raw_answer", "narrative_review", "review_quality"})
        record.set(key, body[key]);
    const Json* warnings = body.find("quality_warnings");
    record.set("quality_warnings", warnings ? *warnings : Json::array());
    // Only two groups are taken over, after lower-casing. Everything else, a missing rank
    // included, falls to "gold_plat".
    record.set("rank_bucket", one_of(rank, {"diamond_plus", "iron_silver"}) ? rank : "gold_plat");
    record.set("headline", headline);
    record.set("positive_feedback", praise);
    record.set("main_issue", first_text_at(debrief, {"main_issue", "mainIssue"}));
    record.set("focus_point", focus);
    record.set("focusPoint", debrief["focusPoint"]);
    // The headline, praise and focus come after the service's lines and fill in when it sent none.
    // One that repeats a line is dropped.
    record.set("lines", lines_of(body, debrief, {headline, praise, focus}));
    record.set("tokenEstimate", token_estimate);
    record.set("milestoneNotice", cost_notice(token_estimate));
    // This has to come after the answer, the narrative and the lines are set, because the check
    // reads them from the record.
    record.set("success", debrief_has_body(record));
    return record;
}

// For any language but English only the locale is noted, and the Chinese texts stay.
Json localized_record(Json record, std::string_view locale) {
    record.set("locale", locale);
    if (locale != english) return record;
    const Json& known = record;
    const bool asks_to_sign_in = is_yes(known["promptLogin"]);
    record.set("ctaLabel", native_text(locale, asks_to_sign_in ? "review_card.sign_in.button" : "review_card.open"));
    // The order matters: a queued record is also loading, so "queued" is asked within that case.
    // What is neither signing in, loading nor successful is treated as a failure, with texts
    // worked out from the record's own fields. A finished debrief only loses its notice, which
    // exists in Chinese alone.
    if (asks_to_sign_in)
        set_texts(record, locale, "sign_in");
    else if (is_yes(known["loading"]))
        set_texts(record, locale, is_yes(known["queued"]) ? "queued" : "loading");
    else if (is_yes(known["success"]))
        record.set("milestoneNotice", "");
    else
        set_failure_texts(record, locale, postgame_failure_texts(record, locale));
    return record;
}

// One text that isn't blank is enough: the narrative's body, the raw answer or any line.
bool debrief_has_body(const Json& record) {
    return has_text(record["narrative_review"]["body"]) || has_text(record["raw_answer"]) ||
           std::ranges::any_of(record["lines"].items(), has_text);
}

// The flags are asked besides the text, since a record that is still loading or asks to sign in is
// no debrief, whatever it holds.
bool is_usable_debrief(const Json& record) {
    return is_yes(record["success"]) && !is_yes(record["loading"]) && !is_yes(record["promptLogin"]) &&
           debrief_has_body(record);
}

}
