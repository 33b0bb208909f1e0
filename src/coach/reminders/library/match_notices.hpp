/*
 * Declares two pairs of functions, one for items and one for wards: the first of a pair makes
 * notices from a tick, the second tells whether a notice still holds at a given time.
 */
#pragma once
#include <string_view>
#include <vector>
#include "coach/context/tick_view.hpp"
#include "coach/reminders/library/lineup_cues.hpp"
#include "coach/reminders/library/reminder_capsules.hpp"
#include "coach/reminders/library/reminder_lights.hpp"

// What the player is told about opponents without asking: an important item bought, a control ward used up.
namespace tarnivel::coach {

// A type of its own, so that the state for items can't be passed where the one for wards belongs.
struct EquipmentNoticeState {};
std::vector<Json> evaluate_equipment_notice(EquipmentNoticeState& state, const TickView& tick);
bool equipment_notice_is_current(const EquipmentNoticeState& state, const Json& notice, std::uint64_t now_ms);

struct WardNoticeState {};
std::vector<Json> evaluate_ward_notice(WardNoticeState& state, const TickView& tick);
bool ward_notice_is_current(const WardNoticeState& state, const Json& notice, std::uint64_t now_ms);

// The parts are held by value, so they begin and end together with this object.
struct NoticesState {
    EquipmentNoticeState equipment;
    WardNoticeState wards;
    LineupCueState lineup;
    ReminderLightState lights;
    ReminderCapsuleStore capsules;
};

}
