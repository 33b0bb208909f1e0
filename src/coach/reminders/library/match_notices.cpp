/*
 * Holds the entry points for notices about opponents. Each hands over to missing, under one label
 * for items and another for wards, without reading its arguments, and passes on the result for its
 * return type.
 */
#include "coach/reminders/library/match_notices.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

std::vector<Json> evaluate_equipment_notice(EquipmentNoticeState&, const TickView&) {
    return missing<"reminders: notices of opponents' items", std::vector<Json>>();
}

std::vector<Json> evaluate_ward_notice(WardNoticeState&, const TickView&) {
    return missing<"reminders: notices of opponents' wards", std::vector<Json>>();
}

bool equipment_notice_is_current(const EquipmentNoticeState&, const Json&, std::uint64_t) {
    return missing<"reminders: notices of opponents' items", bool>();
}

bool ward_notice_is_current(const WardNoticeState&, const Json&, std::uint64_t) {
    return missing<"reminders: notices of opponents' wards", bool>();
}

}
