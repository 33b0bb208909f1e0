#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/game/game_phase.hpp"
#include "coach/reminders/library/library_queries.hpp"
#include "coach/reminders/library/session_progress.hpp"
#include "coach/reminders/library/session_review.hpp"

// What the reminders remember of one match: rules that hold only for it, what became of them, what was heard, and what
// the player asked for in vain. Nothing of it is stored.
namespace tarnivel::coach {

// A rule that was made for this match
struct SessionEntry {
    Json rule;
    std::optional<std::string> saved_deck_id;  // none: among the loose rules, or not saved
    std::optional<std::string> saved_rule_id;  // when it was kept for later matches
    bool removed = false;                      // or thrown away
};

struct ReminderSession {
    template <class T>
    using Map = std::map<std::string, T, std::less<>>;

    // To whom and to which match it belongs
    std::string scope, game_id;
    GamePhase phase{};  // of the League client
    bool game_started = false;
    std::uint64_t number = 0;
    std::optional<std::string> deck_at_start;

    std::vector<Json> rules;  // those that hold only for this match, in the order of their saving
    Map<SessionEntry> entries;

    SessionProgress progress;
    Map<Json> teaching_cards;
    std::vector<Json> failed_drafts;
    std::uint64_t failed_draft_count = 0;
    SessionReview review;

    Json last_match;  // the snapshot of the one before, until the next has begun; null without
};

// A new match, another user or the way back to the lobby begin a new session.
struct SessionMoment {
    std::string_view scope, game_id;
    GamePhase phase{};
};
void sync_reminder_session(ReminderSession& session, const SessionMoment& moment);

std::string session_id(const ReminderSession& session);
bool is_session_in_game(const ReminderSession& session);
bool is_session_post_game(const ReminderSession& session);
Result<> check_session(const ReminderSession& session, std::string_view id);  // it is this one, and after its match

// Rules in force. Whoever asks for those of a match names the ids that the library's own decks bring.
Json session_rules_with_base(const ReminderSession& session, Json base_rules);
enum class SessionRules { left_out, included };
Json session_rules_for_game(const ReminderSession& session, Json base_rules, SessionRules own, const RuleIds& known);

// The first time in a match
void mark_session_game_started(ReminderSession& session, std::optional<std::string> deck_id);

enum class CardMatch { own, fallback };  // fallback: the opponent isn't known, so the card goes by the other team
void register_teaching_card(ReminderSession& session, const Json& card, CardMatch match, std::string_view role);
void record_failed_draft(ReminderSession& session, Json draft);

void set_saved_rule_deck(ReminderSession& session, std::string_view saved_rule_id, std::optional<std::string> deck_id);
void mark_session_rule_saved(ReminderSession& session, std::string_view rule_id, std::optional<std::string> deck_id,
                             std::string saved_rule_id);

// For the pages. All texts are Chinese; whoever shows them translates.
Json reminder_session_snapshot(const ReminderSession& session);

// After the match. They fail with "reminder_session_expired" for another session, and with "reminder_session_missing".
Result<std::optional<Json>> pending_session_rule(const ReminderSession& session, std::string_view id,
                                                 std::string_view rule_id);  // none when its fate is settled
Result<Json> find_failed_draft(const ReminderSession& session, std::string_view id, std::string_view draft_id);
Result<> remove_failed_draft(ReminderSession& session, std::string_view id, std::string_view draft_id);

}
