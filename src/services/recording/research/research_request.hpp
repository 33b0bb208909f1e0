#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "base/core/json.hpp"

namespace tarnivel::recording {

// What is asked of a recorded match: one kind of evidence, from when to when by the game's clock
struct ResearchRequest {
    struct Query {
        std::string id;
        std::string kind;  // "overview", "state_window", "events", "coach_notes", "visual_overview" or "visual_window"
        std::uint64_t start_ms = 0, end_ms = 0;
        std::optional<std::uint64_t> limit;
        std::optional<std::string> reason;

        bool is_overview() const { return kind.ends_with("overview"); }
    };
    std::int64_t game_id = 0;
    Json told_game_id;  // as it came, for the answer
    std::string account;
    Query query;
};

// Fails with "review_query_invalid" or "review_game_id_invalid": what passes asks for no more than can be answered.
Result<ResearchRequest> parse_review_request(const Json& request);
Result<std::int64_t> review_game_id(const Json& value);  // also as a text

}
