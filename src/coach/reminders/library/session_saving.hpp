#pragma once
#include <functional>
#include <optional>
#include "base/core/async.hpp"
#include "coach/reminders/library/reminder_session.hpp"

namespace tarnivel::coach {

struct SessionSave {
    std::string session_id;              // the one that the list was made in
    bool in_game = false;                // rules for this match alone can be made and changed only then
    std::optional<std::string> deck_id;  // takes the others; none: they belong to no deck
    std::optional<ReviewSource> review_source;
    const ReminderLibrary& library;
    std::function<Result<>(ReminderLibrary)> store;
};

// Saves a list in which some rules hold only for this match. When it fails, neither the session nor the library has
// changed. The session is free while the library is stored: the coach wants it each second.
Result<> save_session_reminders(Guarded<ReminderSession>& session, Json rules, const SessionSave& save);

}
