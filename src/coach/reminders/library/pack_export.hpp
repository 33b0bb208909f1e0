#pragma once
#include "coach/reminders/library/library.hpp"

namespace tarnivel::coach {

// A deck as a pack to pass on: its `item`, and the `code` that carries it unless `privateSync` is set. A champion's
// lesson of no deck (`looseTeachingId`) gives an item alone.
Result<Json> export_pack(const ReminderLibrary& library, const Json& request);

}
