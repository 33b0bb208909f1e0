#pragma once
#include "coach/reminders/authoring/reminder_request.hpp"

// The service leaves numbers open that the player didn't say: "对面打野已经{missing_a}秒没露头". He fills them in.
namespace tarnivel::coach {

struct OpenNumbers {
    Json rule;   // what the request would make, with null for each of them
    Json slots;  // [{conditionIndex, field, unit, min, max, suggestions}]
};
std::optional<OpenNumbers> probe_missing_slots(LocalReminderRequest request, const Json& missing);

// `values` has one for each, by "0.seconds": the condition's place and the field.
std::optional<LocalReminderRequest> fill_numeric_slots(LocalReminderRequest request, const OpenNumbers& open,
                                                       const Json& values);

}
