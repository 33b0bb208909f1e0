/*
 * Reads the short reminder's JSON records for its callers: the decision that may still be sent for
 * a line, what it is about, and the ids and times that identify it. The readers leave the state
 * unchanged and answer absent fields with null, an empty text or nullopt instead of an error.
 */
#include "coach/reminders/library/short_reminder.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

bool short_reminder_still_current(const ShortReminderState&, const Json&, double, std::uint64_t) {
    return missing<"reminders: short reminders", bool>();
}

std::optional<std::string> withdraw_short_reminder_for_advice(ShortReminderState&, std::string_view) {
    return missing<"reminders: short reminders">();
}

std::optional<double> observed_game_time_of(const ShortReminderState& state) {
    return state.decision["observedAtGameTime"].as_f64();
}

bool run_short_reminders(ShortReminderState&, const TickView&, const Json&) {
    return missing<"reminders: short reminders", bool>();
}

const Json& pending_reminder_decision(const ShortReminderState& state) {
    // The function returns a reference, so the null needs an object that outlives the call.
    static const Json none;
    constexpr double shortest = 10;  // seconds of the game
    const Json& decision = state.decision;
    const auto observed = decision["observedAtGameTime"].as_f64(), expires = decision["expiresAtGameTime"].as_f64();
    // Both times must be known. Observed at 100 and expiring at 112 leaves 12 seconds and holds;
    // expiring at 108 leaves 8 and doesn't.
    const bool holds = observed && expires && *expires - *observed >= shortest;
    return holds && !state.served.contains(json_first_string(decision, {"reminderId"})) ? decision : none;
}

Json short_reminder_task_facts(const ShortReminderState& state) {
    const Json& decision = state.decision;
    if (decision.is_null()) return {};
    return Json::array({decision["reminderId"], decision["taskId"], decision["facts"]["resourceMode"]});
}

std::string short_reminder_id(const ShortReminderState& state) {
    // Empty when there is no decision, so an empty id means none.
    return std::string(json_first_string(state.decision, {"reminderId"}));
}

std::optional<std::pair<std::string, std::uint64_t>> short_reminder_receipt(const ShortReminderState& state) {
    const auto observed = state.displayed["observedAtMs"].as_u64();
    std::string id(json_first_string(state.displayed, {"reminderId"}));
    // A time of 0 still counts as observed; only an absent one, or an empty id, means there is no
    // receipt.
    if (!observed || id.empty()) return {};
    return std::pair(std::move(id), *observed);
}

}
