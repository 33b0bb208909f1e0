#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json_fields.hpp"

// Why there is no review: codes for logs and pages, texts for the player, and whether it is worth trying again. All of
// it is read from the documents that answer a request for a payload or a review.
namespace tarnivel::commands {

std::string first_text_at(const Json& document, Keys places);  // keys, and pointers with a slash; trimmed
std::string code_or_default(std::string_view text, std::string_view otherwise);  // a sentence is no code

std::string payload_failure_code(const Json& result);

struct FailureTexts {
    std::string_view title, subtitle;
};
FailureTexts postgame_failure_texts(const Json& result, std::string_view locale);

std::optional<std::int64_t> retry_after_seconds(const Json& result);
void attach_retry_after(Json& document, const Json& result);
std::optional<std::int64_t> queue_retry_delay(const Json& result, int retries_made);  // in seconds; nothing: don't

}
