#pragma once
#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include "base/core/async.hpp"
#include "coach/reminders/library/library.hpp"
#include "coach/reminders/library/reminder_session.hpp"
#include "coach/reminders/library/teaching_cards.hpp"
#include "coach/reminders/rules/champion_books.hpp"
#include "services/settings/settings_document.hpp"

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

// The rules of a match, and what they were made for
struct MatchRules {
    struct Key {
        StoredLibraryKey stored;
        std::uint64_t library_revision = 0;
        std::string champion, role, density;  // empty when unknown
        bool has_branches = false;
        bool operator==(const Key&) const = default;
    } key;
    std::shared_ptr<const Json> rules;
};

struct ReminderLibraryCache {
    std::optional<Result<SharedLibrary>> library;  // or why it can't be read; none until somebody reads it
    StoredLibraryKey stored;
    settings::SettingsDocument settings;    // what a library that isn't stored yet was made from
    std::optional<MatchRules> match_rules;  // emptied whenever another library comes
};

// The program's own lessons for one match of one account, and what was told of them
struct MatchLessons {
    std::string game_id, scope;  // the account by settings::auth_token_scope_hash
    std::vector<Json> books;
    Json matchup;  // what they say of the opponent: {opponent, opponentClass}
    TeachingCardState cards;
};

// What the reminders of the tick, of the pages and of the player's voice share. One managed object, there while there
// is a coach.
struct ReminderRuntime {
    using TakeRules = std::function<void(const Json& rules)>;
    using ReviewMatch = std::function<void(ReviewRequest request)>;
    explicit ReminderRuntime(
        TakeRules taker = [](const Json&) {}, ReviewMatch reviewer = [](const ReviewRequest&) {})
        : take_rules(std::move(taker)), review_match(std::move(reviewer)) {}

    std::mutex library_command_lock;  // held through every change of the library, and taken before all other locks
    std::mutex first_library_lock;    // only one library is made for a new user
    Guarded<ReminderLibraryCache> library_cache;
    Guarded<ReminderSession> session;
    Guarded<ReminderBookContext> match;
    Guarded<MatchLessons> lessons;
    std::atomic<bool> shows_lessons = false;  // the main overlay's page is there, on which they stand
    const TakeRules take_rules;               // by the running match, when others are in force
    const ReviewMatch review_match;           // once it is over; answers by finish_session_review
};

}
