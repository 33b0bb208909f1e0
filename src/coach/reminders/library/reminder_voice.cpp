/*
 * Answers reminder requests in the player's own words with one fixed result, whatever they
 * contain.
 */
#include "coach/reminders/library/reminder_voice.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

Result<Json> handle_reminder_voice_op(const bridge::ServiceContext&, const Json&, std::string_view) {
    return missing<"reminders: said or typed in the player's own words">();
}

}
