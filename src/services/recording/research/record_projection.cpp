/*
 * Turns a recorded line into the form in which it may be shown, and tells whether it belongs to
 * the requested match. Samples become a state with recent events, decisions a runtime sample, and
 * everything else a coach note. Whatever the kind, the result passes through one bounded copy that
 * limits its size and withholds private members and texts that name a place.
 */
#include "services/recording/research/record_projection.hpp"
#include <algorithm>
#include "base/core/json_bounds.hpp"
#include "base/core/json_fields.hpp"
#include "services/recording/decision_context/recorded_events.hpp"
#include "services/recording/decision_context/recording_state.hpp"
#include "services/recording/documents/record_time.hpp"
#include "services/recording/evidence_bundle/runtime_samples.hpp"

namespace tarnivel::recording {

namespace {

// Copies the listed members alone, so a new member of a note stays hidden until its name is added
// here. One that is absent is left out, not set to null.
Json coach_note(const Json& record) {
    Json note = Json::object();
    for (const char* key : {"note_id",        "game_time",       "game_time_sec",  "phase",     "category",
                            "title",          "summary",         "advice",         "reason",    "reasons",
                            "trigger",        "delivery_status", "display_status", "outcome",   "followup",
                            "evidence_refs",  "task_id",         "text",           "message",   "situation",
                            "recommendation", "action",          "delivery",       "follow_up", "displayed"})
        if (const Json* value = record.find(key)) note.set(key, *value);
    note.set("claim_policy", "reminder_is_not_seen_or_followed");
    return note;
}

Json state_with_events(const Json& sample, std::uint64_t time_ms) {
    const auto time = static_cast<std::int64_t>(time_ms);
    Json state = build_recording_state(&sample, time);
    state.set("taken", recently_taken(sample, time));
    return state;
}

// No text that tells where something lies
Json shown_text(std::string_view text) {
    constexpr std::size_t longest = 600;
    // Looks at the whole text before it is cut, so a place after the 600th character counts too.
    // Such a text is withheld entirely and becomes null; web addresses also match, through ":/".
    const bool is_place = text.contains(":\\") || text.contains(":/") || text.contains("data:image") ||
                          text.starts_with("/Users/") || text.starts_with("/home/");
    return is_place ? Json() : Json(first_characters(text, longest));
}

}

// Compares whole names without case or underscores: "Account_Key" becomes "accountkey" and is
// private, "path_id" becomes "pathid" and isn't. New names must therefore be listed in lower case
// without underscores.
bool is_private_member(std::string_view key) {
    std::string plain = to_lower(key);
    std::erase(plain, '_');
    return one_of(plain,
                  {"summonername", "riotid",        "riotidgamename", "riotidtagline", "puuid",      "accountkey",
                   "accountid",    "authorization", "token",          "accesstoken",   "credential", "password",
                   "base64",       "rawpayload",    "allgamedata",    "image",         "screenshot", "path",
                   "sourcepath",   "localpath",     "recordingpath",  "filename",      "filepath",   "fileurl"});
}

Json project_research_record(const Json& record, const ResearchSource& source, std::uint64_t time_ms,
                             std::uint64_t sequence) {
    constexpr int deepest = 12;
    // The time matters only for samples and the sequence only for decisions.
    const Json shown = source.kind == ResearchSource::Kind::sample     ? state_with_events(record, time_ms)
                       : source.kind == ResearchSource::Kind::decision ? runtime_decision_sample(record, sequence)
                                                                       : coach_note(record);
    return bounded_copy(shown, deepest,
                        {.most_items = 64,
                         .most_members = 80,
                         .text = shown_text,
                         .is_private = is_private_member,
                         .keeps_nulls = true});
}

// An id that the record lacks doesn't speak against it, but each one present must fit. For game
// 42, a gameId of "42" passes as digits, while a game_id of 43 beside it refuses the record, as
// does an id that is no number.
bool record_matches_request(const Json& record, const ResearchRequest& request) {
    for (const char* key : {"gameId", "game_id"})
        if (const Json& game = record[key];
            !game.is_null() && u64_or_digits(game) != static_cast<std::uint64_t>(request.game_id))
            return false;
    // An account key that isn't text counts as absent.
    const auto account = record["accountKey"].as_text();
    return !account || *account == request.account;
}

}
