#pragma once
#include <cstddef>
#include <cstdint>
#include <string_view>
#include "commands/postgame/review_access.hpp"

// A payload as it leaves this machine: of the right player, without what is only for him, and no larger than the
// service takes.
namespace tarnivel::commands {

bool payload_matches_request(const ReviewRequestContext& request, const Json& payload);

struct UploadPurpose {
    std::int64_t game_id = 0;
    bool is_deep = false;
    bool is_own = false;  // made by this program just now; else it is given what only the program can add
};
void prepare_payload_for_review(const bridge::ServiceContext& context, Json& payload, const UploadPurpose& purpose);

// Leaves out more and more, what matters least first. False when it is too large all the same.
bool fit_payload_to_budget(Json& payload, std::int64_t game_id, std::size_t budget);
Json payload_too_large_failure(std::string_view locale);

// For a page that sends it by itself: {"success": true, "payload"}, or why not.
Json prepare_upload_payload(Json payload, std::string_view account, std::size_t budget, std::int64_t now_ms);

}
