/*
 * Drops notices whose time is over, a missing expiry counting as 0, and tells whether a notice
 * still stands.
 */
#include "coach/notices/match_notices.hpp"
#include "base/core/json_fields.hpp"

namespace tarnivel::coach {

void drop_expired_notices(ActiveNotices& notices, std::uint64_t now_ms) {
    std::erase_if(notices,
                  [&](const auto& entry) { return entry.second["expiresAtMs"].as_u64().value_or(0) <= now_ms; });
}

bool is_active_notice(const ActiveNotices& notices, const Json& notice, std::uint64_t now_ms) {
    const auto active = notices.find(text_of(notice["eventKey"]));
    // A notice replaced under its key by different content is inactive even before it expires.
    return notice["expiresAtMs"].as_u64().value_or(0) > now_ms && active != notices.end() &&
           json_values_equivalent(active->second, notice);
}

}
