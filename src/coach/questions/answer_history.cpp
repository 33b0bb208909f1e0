/*
 * Keeps a short queue of issued decisions and checks against it what pages hand back. Each
 * decision is remembered first; later it can be judged for speaking or turned into a receipt. Both
 * lookups go by event key from the newest entry back, so a later decision hides an earlier one
 * with the same key. Judging leaves the queue as it is, while taking a receipt uses up the entry's
 * wish for one.
 */
#include "coach/questions/answer_history.hpp"
#include <algorithm>
#include <ranges>
#include "base/core/json_fields.hpp"
#include "base/core/json_size.hpp"

namespace tarnivel::coach {

// Only the form counts: "lq-12-7" passes, while "lq-12", "lq-12-7-1" and "lq-12-x" don't.
bool is_live_question_request_id(std::string_view text) {
    constexpr std::size_t most_digits = 20;
    const auto is_number = [](std::string_view digits) {
        return !digits.empty() && digits.size() <= most_digits &&
               std::ranges::all_of(digits, [](char c) { return is_ascii_digit(c); });
    };
    const auto parts = split(text, '-');
    return parts.size() == 3 && parts[0] == "lq" && is_number(parts[1]) && is_number(parts[2]);
}

// An event key that is already there gets a second entry, not a replacement. The 17th entry pushes
// out the oldest, which can then be neither confirmed nor reported on.
void LiveAnswerHistory::remember(Json decision, bool wants_receipt, Json timings) {
    constexpr std::size_t most = 16;
    entries_.push_back({std::move(decision), std::move(timings), wants_receipt});
    if (entries_.size() > most) entries_.pop_front();
}

std::string_view LiveAnswerHistory::state_of(const Json& decision, std::uint64_t now_ms) const {
    // The time is read from the decision handed back, and a missing one counts as 0, thus as
    // expired. A time that was altered to a later one passes here but fails the comparison of
    // whole decisions below.
    if (decision["expiresAtMs"].as_u64().value_or(0) <= now_ms) return "expired";
    for (const Entry& entry : entries_ | std::views::reverse) {
        if (!json_values_equivalent(entry.decision["eventKey"], decision["eventKey"])) continue;
        if (json_values_equivalent(entry.decision, decision)) return "accepted";
        return json_values_equivalent(entry.decision["answer"], decision["answer"]) ? "decision_changed"
                                                                                    : "answer_changed";
    }
    return "not_issued";
}

std::optional<Json> LiveAnswerHistory::take_receipt(const Json& report) {
    constexpr std::size_t most_bytes = 8192;
    const std::string_view request = text_of(report["requestId"]);
    const std::string key = fmt::format("live-question:{}", request);
    // The key is rebuilt from the request's id, so a report that pairs one question's id with
    // another's key gets nothing.
    if (!is_live_question_request_id(request) || report["eventKey"].as_text() != key) return {};
    const auto newest_first = entries_ | std::views::reverse;
    const auto entry = std::ranges::find_if(
        newest_first, [&](const Entry& each) { return each.decision["eventKey"].as_text() == key; });
    // The flag is cleared as soon as an entry is found, before the schema and the size are
    // checked. A second report on that entry therefore gets nothing, even if the first one yielded
    // no receipt.
    if (entry == newest_first.end() || !std::exchange((*entry).wants_receipt, false) ||
        (*entry).decision["schemaVersion"].as_text() != "live_question_answer_v2")
        return {};

    // What was said comes from the remembered decision; the page's report adds only its id, the
    // outcome, the kind of input and its durations.
    const Json &decision = (*entry).decision, &answer = decision["answer"];
    Json receipt = Json::object({{"requestId", report["requestId"]},
                                 {"snapshotId", decision["snapshotId"]},
                                 {"kind", answer["kind"]},
                                 {"voiceLine", answer["voiceLine"]},
                                 {"caption", answer["caption"]},
                                 {"source", text_of(answer["evidence"]["source"])},
                                 {"outcome", report["outcome"]},
                                 {"inputKind", report["inputKind"]},
                                 {"stagesMs", report["stagesMs"]},
                                 {"timingsMs", (*entry).timings}});
    if (const Json* unknowns = answer.find("unknowns")) receipt.set("unknowns", *unknowns);
    for (const char* duration :
         {"inputToTextMs", "inputToCaptionMs", "inputToStartMs", "inputToPlaybackMs", "textToOfferMs", "textToStartMs",
          "textToPlaybackMs", "textToCaptionMs", "offerToStartMs", "offerToCaptionMs"})
        if (const Json* told = report.find(duration)) receipt.set(duration, *told);
    // A receipt of more than 8192 bytes is dropped whole, not shortened.
    return json_text_size(receipt) <= most_bytes ? std::optional(std::move(receipt)) : std::nullopt;
}

}
