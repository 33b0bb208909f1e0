#pragma once
#include <functional>
#include <optional>
#include "coach/reminders/library/reminder_session.hpp"

namespace tarnivel::coach {

struct SessionSave {
    bool in_game = false;                // rules for this match alone can be made and changed only then
    std::optional<std::string> deck_id;  // takes the others; none: they belong to no deck
    std::optional<ReviewSource> review_source;
    const ReminderLibrary& library;
    std::function<Result<>(ReminderLibrary)> store;
};

// Saves a list in which some rules hold only for this match. When it fails, neither the session nor the library has
// changed.
Result<> save_session_reminders(ReminderSession& session, Json rules, const SessionSave& save);

}
