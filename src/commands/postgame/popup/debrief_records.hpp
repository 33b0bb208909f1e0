#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/json.hpp"

// What the card after a match shows: a review, or why there is none yet. Pages read it by its members.
namespace tarnivel::commands {

Json loading_record(std::int64_t game_id);
Json queued_record(std::int64_t game_id, std::int64_t seconds);
Json sign_in_record(std::int64_t game_id);
Json failure_record(std::int64_t game_id, const Json& result);
Json other_language_record(std::int64_t game_id, std::string_view locale);
// Of the service's answer. The estimate of its cost may be null.
Json debrief_record(std::int64_t game_id, const Json& review, const Json& token_estimate = {});

// In the player's language; what the service wrote stays.
Json localized_record(Json record, std::string_view locale);

bool debrief_has_body(const Json& record);
bool is_usable_debrief(const Json& record);  // a review that can be read

}
