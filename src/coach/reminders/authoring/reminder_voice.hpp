#pragma once
#include "base/core/async.hpp"
#include "coach/reminders/authoring/authoring_state.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::coach {

// How far the talk about a new reminder has come. One managed object, there while there is a coach.
struct ReminderTalk {
    Guarded<AuthoringState> state;
};

// What the player wants of his reminders, said or typed in his own words, and each further step of that talk. The
// answer says whether the line was about reminders at all ("handled"). Members of the request that begin with "_" are
// the program's own: the caller sets them, whatever a page has sent.
Result<Json> handle_reminder_voice_op(const bridge::ServiceContext& context, const Json& request);

// What the service needs to know to read the sentence of this ticket; nothing when the ticket has expired.
std::optional<Json> reminder_parse_question(const bridge::ServiceContext& context, std::string_view ticket);

// A reply in English, but for what the player said himself
Json localize_authoring_reply(Json reply);

}
