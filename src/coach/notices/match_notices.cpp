#include "coach/notices/match_notices.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"

namespace tarnivel::coach {

void drop_expired_notices(ActiveNotices& notices, std::uint64_t now_ms) {
    std::erase_if(notices,
                  [&](const auto& entry) { return entry.second["expiresAtMs"].as_u64().value_or(0) <= now_ms; });
}

bool is_active_notice(const ActiveNotices& notices, const Json& notice, std::uint64_t now_ms) {
    const auto active = notices.find(text_of(notice["eventKey"]));
    return notice["expiresAtMs"].as_u64().value_or(0) > now_ms && active != notices.end() &&
           json_values_equivalent(active->second, notice);
}

std::vector<Json> tell_of_opponents(NoticesState& state, const TickView& tick, bool is_quiet) {
    std::ranges::move(evaluate_equipment_notice(state.equipment, tick), std::back_inserter(state.waiting));
    std::ranges::move(evaluate_ward_notice(state.wards, tick), std::back_inserter(state.waiting));
    constexpr std::uint64_t spoken_in_ms = 5000;
    std::erase_if(state.waiting, [&](const Json& notice) {
        return notice["expiresAtMs"].as_u64().value_or(0) < tick.now_ms + spoken_in_ms ||
               (!equipment_notice_is_current(state.equipment, notice, tick.now_ms) &&
                !ward_notice_is_current(state.wards, notice, tick.now_ms));
    });
    return is_quiet ? std::exchange(state.waiting, {}) : std::vector<Json>();
}

}
