#pragma once
#include <optional>
#include <string_view>
#include "coach/context/tick_view.hpp"

namespace tarnivel {
class Scope;
}

// The backend knows lessons for the lanes. For the match it can add a paragraph to one, once runes and spells are
// known. The payload of both requests is that of a plan (mainline_payload.hpp).
namespace tarnivel::coach {

struct TeachingReply {
    Json response;
    Json queue;  // the lesson; null when there is nothing to teach
    int status = 0;
    std::uint64_t elapsed_ms = 0;

    void log_outcome(std::string_view result, std::string_view reason = {}) const;
};
Result<TeachingReply> request_teaching(const CoachServices& services, const Scope& scope, const Json& payload);

// Fails with "supplement_backend_unavailable", or what is wrong with the request or its answer.
Result<Json> request_supplement(const CoachServices& services, const Scope& scope, Json payload);

// Whether there is no lesson that asks for more.
bool admin_supplement_unwanted(const std::optional<Json>& delivered_teaching_queue);

// The lesson with the paragraph behind those for level 3. Fails with why they don't belong together.
Result<Json> merge_supplement(Json teaching_queue, const Json& response, std::int64_t game_id);

}
