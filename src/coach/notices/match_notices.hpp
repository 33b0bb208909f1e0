#pragma once
#include <set>
#include <string_view>
#include <vector>
#include "coach/context/tick_view.hpp"
#include "coach/notices/lineup_cues.hpp"
#include "coach/notices/opponents_items.hpp"
#include "coach/notices/reminder_capsules.hpp"
#include "coach/notices/reminder_lights.hpp"

// What the player is told about opponents without asking: an important item bought, a control ward used up.
namespace tarnivel::coach {

using ActiveNotices = std::map<std::string, Json, std::less<>>;  // by event key
void drop_expired_notices(ActiveNotices& notices, std::uint64_t now_ms);
bool is_active_notice(const ActiveNotices& notices, const Json& notice, std::uint64_t now_ms);

struct EquipmentNoticeState {
    std::string game_id, role;
    std::optional<double> last_game_time;
    std::map<std::string, ItemCounts, std::less<>> inventories;  // by champion
    std::set<std::string, std::less<>> announced;                // event keys
    ActiveNotices active;
};
std::vector<Json> evaluate_equipment_notice(EquipmentNoticeState& state,
                                            const TickView& tick);  // "equipment_notice_v1"
bool equipment_notice_is_current(const EquipmentNoticeState& state, const Json& notice, std::uint64_t now_ms);

struct WardNoticeState {
    std::string game_id, role;
    std::optional<std::uint64_t> observed_at_ms;  // none after a tick that couldn't be judged
    std::map<std::string, std::uint64_t, std::less<>> control_wards, told_at_ms;  // by champion
    std::uint64_t sequence = 0;
    ActiveNotices active;
};
std::vector<Json> evaluate_ward_notice(WardNoticeState& state, const TickView& tick);  // "ward_notice_v1"
bool ward_notice_is_current(const WardNoticeState& state, const Json& notice, std::uint64_t now_ms);

struct NoticesState {
    EquipmentNoticeState equipment;
    WardNoticeState wards;
    LineupCueState lineup;
    ReminderLightState lights;
    ReminderCapsuleStore capsules;
};

}
