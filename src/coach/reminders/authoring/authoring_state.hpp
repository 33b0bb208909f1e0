#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "coach/reminders/authoring/missing_numbers.hpp"
#include "coach/reminders/authoring/rule_composer.hpp"
#include "coach/reminders/library/game_rules.hpp"
#include "coach/reminders/phrases/reply_texts.hpp"

// The talk in which a reminder is made, as far as it has come. Each turn works on a copy, so lists of rules are shared.
namespace tarnivel::coach {

// What is on the player's screen: a preview to confirm, or a question
struct PendingDialogue {
    std::string id, session_key;
    std::string sentence;  // that it began with
    SharedRules rules;     // as they were then: what was made of others can't be saved any more
    std::uint64_t created_at_ms = 0, expires_at_ms = 0;
    LocalReminderRequest draft;
    bool is_for_match = false;  // said in a match, where nobody has time to confirm

    Json payload;                         // the answer that shows it
    SharedRules rules_to_save;            // of a preview
    std::optional<MissingSlot> question;  // none for a preview
    std::vector<ClarifyChoice> choices;
    std::optional<OpenNumbers> numbers;
};

// A sentence that the service is reading
struct PendingParse {
    std::string ticket, session_key, sentence;
    SharedRules rules;
    std::uint64_t started_at_ms = 0, expires_at_ms = 0, counter = 0;
    Json context, question;  // what it may refer to
    std::optional<std::string> last_rule_id;
    bool in_game = false;
    bool is_overheard = false;  // he held no key for it, so it may be talk with friends
};

// Tells the same again when "confirm" is heard twice
struct LastReply {
    std::string session_key;
    std::uint64_t expires_at_ms = 0;
    Json reply;
};

// What was added last in this match, and can be taken back by a word
struct LastAuthoredRule {
    std::string session_key;
    Json rule;
    LocalReminderRequest draft;
};

struct AuthoringState {
    std::optional<PendingDialogue> dialogue;
    std::optional<PendingParse> parse;
    std::string taken_back;  // the ticket of a sentence of which the player has thought better
    std::optional<LastReply> last_reply;
    std::optional<LastAuthoredRule> last_rule;
    std::uint64_t counter = 0;  // makes ids unique
};

// One step of the talk
struct AuthoringTurn {
    const Json& request;
    std::string_view session_key;  // names the player and his match
    SharedRules rules;             // the list that the player edits
    std::uint64_t now_ms = 0;
    bool in_game = false;     // he speaks while he plays: no questions, and what he asks for ends with the match
    bool match_runs = false;  // whoever speaks
};
struct TurnResult {
    Json reply;
    SharedRules rules_to_save = nullptr;  // the complete list, when something was decided
};

constexpr std::uint64_t preview_ms = 60'000, repeated_ms = 8000;

bool same_rules(const SharedRules& a, const SharedRules& b);
bool belongs_to(const std::optional<PendingDialogue>& dialogue, const AuthoringTurn& turn);  // whatever its age
bool is_live(const std::optional<PendingDialogue>& dialogue, const AuthoringTurn& turn);
bool is_being_read(const std::optional<PendingParse>& parse, const AuthoringTurn& turn);
bool is_template_trial(const std::optional<PendingDialogue>& dialogue);
// Several situations, or conditions joined in their own way: the draft has only a part of that.
bool shows_more_than_draft(const PendingDialogue& dialogue);

Json authoring_reply(std::string_view kind, std::string message);
Json told(std::string_view kind, std::string_view text);  // by the text's key
Json parse_needed_reply();
Json dialogue_reply(const AuthoringState& state, const AuthoringTurn& turn, std::string_view kind,
                    std::string_view text);
Json beside_dialogue(const AuthoringState& state, const AuthoringTurn& turn, Json reply);  // shows what is still open
void remember_reply(AuthoringState& state, const AuthoringTurn& turn, const Json& reply);

// Begun by a draft: the rest is filled in by build_reminder_preview.
PendingDialogue new_dialogue(const AuthoringTurn& turn, LocalReminderRequest draft, std::string_view sentence);

// Makes a rule of the dialogue's draft and shows it, or asks what is missing. It takes the place of any other dialogue.
Json build_reminder_preview(AuthoringState& state, PendingDialogue dialogue, std::uint64_t now_ms);

}
