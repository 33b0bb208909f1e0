/*
 * Finds the reminder with the most fires in the session's counts, going through the library's
 * rules and then the session's own. It gives none without a ReminderRuntime or a loaded library,
 * or when the session belongs to another game.
 */
#include "coach/reminders/library/most_heard.hpp"
#include "base/core/json_fields.hpp"
#include "coach/reminders/library/library_queries.hpp"
#include "coach/reminders/library/reminder_session_runtime.hpp"
#include "coach/reminders/library/stored_library.hpp"
#include "platform/web_view/application.hpp"

namespace tarnivel::coach {

std::optional<HeardReminder> most_heard_reminder(const bridge::ServiceContext& context, std::string_view game_id) {
    if (!context.application.managed().find<ReminderRuntime>()) return {};
    const auto library = current_reminder_library(context);
    if (!library) return {};
    const auto session = lock_reminder_session(context);
    if (session->game_id != game_id) return {};
    std::optional<HeardReminder> most;
    const auto offer = [&](const Json& rule) {
        const auto counted = session->progress.counts.find(text_of(rule["id"]));
        // Strictly more is needed, so a count of 0 is never taken and the earlier rule wins a tie:
        // counts of 2, 5 and 5 give the second.
        if (counted == session->progress.counts.end() || counted->second.fires <= (most ? most->times : 0)) return;
        const std::string_view name = text_of(rule["name"]);
        most = {std::string(name.empty() ? text_of(rule["text"]) : name), counted->second.fires};
    };
    walk_library_rules(**library, [&](const Json& rule, const Deck*) { offer(rule); });
    for (const Json& rule : session->rules) offer(rule);
    return most;
}

}
