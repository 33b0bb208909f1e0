#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include "base/core/async.hpp"
#include "coach/reminders/library/library.hpp"
#include "coach/reminders/library/reminder_session.hpp"

namespace tarnivel::coach {

// Never changed once it is there: a change makes another one.
using SharedLibrary = std::shared_ptr<const ReminderLibrary>;

// Where the library stands in the settings, and which revision of it stands there; none when nothing does
struct StoredLibraryKey {
    std::string storage_key;
    bool exists = false;
    std::optional<std::uint64_t> revision;
    bool operator==(const StoredLibraryKey&) const = default;
};

// Rules that were made of a library, with what they were made for
struct ResolvedRules {
    StoredLibraryKey stored;
    std::uint64_t library_revision = 0;
    std::optional<std::string> champion, role;
    std::string density;
    std::shared_ptr<const Json> rules;
};

struct ReminderLibraryCache {
    SharedLibrary library;  // none after a change, until somebody reads it
    StoredLibraryKey stored;
    // Emptied whenever another library comes
    std::optional<ResolvedRules> library_rules, match_rules;
};

// What the reminders of the tick, of the pages and of the player's voice share. One managed object, there while there
// is a coach.
struct ReminderRuntime {
    std::mutex library_command_lock;  // held through every change of the library, and taken before all other locks
    Guarded<ReminderLibraryCache> library_cache;
    Guarded<ReminderSession> session;
    // The running match takes over the rules that are in force now.
    std::function<void(const Json& rules)> take_rules;
};

}
