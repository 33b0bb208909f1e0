/*
 * Reads the service's answers, whose form may vary: the review itself, error codes and messages,
 * and the state of a review still in the making. Fields are tried in a fixed order and the first
 * that fits wins. Values out of range are refused or brought into range, depending on what the
 * caller can do without them.
 */
#include "commands/postgame/request/review_answers.hpp"
#include <algorithm>
#include "base/game/match_fields.hpp"
#include "commands/postgame/popup/debrief_records.hpp"

namespace tarnivel::commands {

Json parse_review_answer(std::string_view text) {
    // The longer mark goes first; otherwise "json" would be left in front of the content and it
    // couldn't be parsed.
    const std::string plain = replace_all(replace_all(std::string(text), "```json", ""), "```", "");
    const std::string_view content = trim(plain);
    auto answer = parse_json(content);
    return answer ? *std::move(answer) : Json::object({{"rawText", content}});
}

const Json& review_error_code(const Json& answer) {
    // Static because a reference is returned, which must outlive the call. In the other cases it
    // points into the answer.
    static const Json none;
    if (const Json* code = answer.find("error_code")) return *code;
    if (const Json* code = answer["detail"].find("code")) return *code;
    const Json* code = answer.find("code");
    return code ? *code : none;
}

std::string review_error_message(const Json& answer, std::string_view otherwise) {
    // The message within "detail" goes before those at the top.
    const Json& detail = first_present_key(answer["detail"], {"message", "msg"});
    if (detail.is_text()) return std::string(json_trimmed_string(detail));
    for (const char* key : {"message", "msg", "error"})
        if (answer[key].is_text()) return std::string(json_trimmed_string(answer[key]));
    return std::string(otherwise);
}

bool is_review(const Json& answer, std::string_view tier) {
    // Only an explicit false is a failure; an answer that doesn't mention success is judged by its
    // content.
    if (answer["success"].as_bool() == false || answer["data"]["success"].as_bool() == false) return false;
    if (tier == "debrief") return debrief_has_body(debrief_record(0, Json::object({{"data", answer}})));
    // An answer with nothing but "success" and "locale" has nothing to read and doesn't count.
    return std::ranges::any_of(answer.members(), [](const Json::Member& member) {
        return !one_of(member.key, {"success", "locale"}) && json_is_present(member.value);
    });
}

std::optional<std::int64_t> retry_after_header(std::string_view value) {
    constexpr std::uint64_t longest = 120;
    const auto seconds = parse_u64(value);
    // 1 and 120 are taken as they are, 0 and 121 give none instead of being cut.
    return seconds && *seconds >= 1 && *seconds <= longest ? std::optional(static_cast<std::int64_t>(*seconds))
                                                           : std::nullopt;
}

std::optional<PollAnswer> parse_poll_answer(const Json& answer) {
    constexpr std::uint64_t usual = 3, longest = 10;
    const std::string_view state = text_of(answer["state"]);
    const auto status = answer["http_status"].as_u64();
    // A completed answer with an impossible status or without a response object falls through and
    // gives none, as it isn't pending either.
    if (state == "completed" && status && *status >= 100 && *status <= 599 && answer["response"].is_object())
        return PollAnswer{.status = static_cast<int>(*status), .response = answer["response"]};
    if (state != "pending") return {};
    const std::uint64_t pause = answer["retry_after_seconds"].as_u64().value_or(usual);
    // Brought into range here, not refused: 0 becomes 1 second, 60 becomes 10, and a missing value
    // 3.
    return PollAnswer{.pause = std::chrono::seconds(std::clamp<std::uint64_t>(pause, 1, longest))};
}

}
