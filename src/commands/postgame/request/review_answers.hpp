#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/core/clock.hpp"
#include "base/core/json.hpp"

// What the service answers to a request for a review
namespace tarnivel::commands {

Json parse_review_answer(std::string_view text);  // also from within a Markdown block; else {"rawText"}
const Json& review_error_code(const Json& answer);
std::string review_error_message(const Json& answer, std::string_view otherwise);

// Whether there is anything to read in it. An empty answer, or one that says it failed, is no review, whatever its
// status. A debrief is only its text.
bool is_review(const Json& answer, std::string_view tier);

std::optional<std::int64_t> retry_after_header(std::string_view value);  // whole seconds, two minutes at most

// A review takes longer than one request may. Where it stands:
struct PollAnswer {
    int status = 0;    // of a completed one, 0 before
    Json response;     // of a completed one
    Duration pause{};  // of a pending one
};
std::optional<PollAnswer> parse_poll_answer(const Json& answer);

}
