/*
 * Passes the seeding on to missing and reads neither argument.
 */
#include "coach/reminders/library/official_packs.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

void seed_official_general_packs(ReminderLibrary&, std::string_view) { missing<"reminders: the first packs">(); }

}
