/*
 * Reads, writes and updates the list of challenge games, along with the moment from which nothing
 * is missing in it. Records out of JSON and newly played games must pass the same test,
 * is_entry(), before they are listed. Whatever adds to the list then has
 * normalize_weekly_challenge_history() sort it, drop repeated games and cut it to the limit. A gap
 * sets truncated and moves the start of coverage forward; a document that can't be read in full
 * sets the start to 0 instead, and the next roll begins anew from there.
 */
#include "coach/quests/training_challenge/weekly_history.hpp"
#include <algorithm>
#include <limits>
#include <set>
#include <tuple>
#include "base/core/json_fields.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::size_t most_entries = 256;
constexpr std::string_view history_schema = "training_challenge_weekly_history_v1";

// The match id has to be 1 to 24 digits that aren't all zeros: "0123" passes, "000" and "12a"
// don't. A time of 0 stands for one that is missing, so it is refused too.
bool is_entry(const WeeklyChallengeEntry& entry, ChallengeIds known) {
    constexpr std::size_t longest_id = 24;
    const std::string& match = entry.match_id;
    return std::ranges::find(known, entry.challenge_id) != known.end() && !match.empty() &&
           match.size() <= longest_id && match.find_first_not_of("0123456789") == match.npos &&
           match.find_first_not_of('0') != match.npos &&
           one_of(entry.outcome, {"missed", "completed", "unassessed", "not_triggered"}) && entry.recorded_at_ms != 0;
}

std::optional<WeeklyChallengeEntry> read_entry(const Json& record, ChallengeIds known) {
    WeeklyChallengeEntry entry{.challenge_id = std::string(text_of(record["challengeId"])),
                               .match_id = std::string(text_of(record["matchId"])),
                               .outcome = std::string(text_of(record["outcome"])),
                               .recorded_at_ms = record["recordedAtMs"].as_u64().value_or(0)};
    return is_entry(entry, known) ? std::optional(std::move(entry)) : std::nullopt;
}

// The tuple refers to the entry's own strings, so it may not outlive the entry. The set in
// normalize_weekly_challenge_history() holds strings and thus copies them.
auto game_of(const WeeklyChallengeEntry& entry) { return std::tie(entry.challenge_id, entry.match_id); }

// Something at this time is missing, so the list is complete only from the next moment on.
void note_gap(WeeklyChallengeHistory& history, std::uint64_t at_ms) {
    history.truncated = true;
    // At the greatest value + 1 would wrap to 0, and the start below would stay where it was.
    const std::uint64_t next = at_ms == std::numeric_limits<std::uint64_t>::max() ? at_ms : at_ms + 1;
    // The start never moves back: a gap at 500 turns a start of 200 into 501 and leaves one of
    // 900. A start of 0 stays 0, or a history that hasn't begun would seem to have.
    if (history.coverage_started_at_ms != 0)
        history.coverage_started_at_ms = std::max(history.coverage_started_at_ms, next);
}

// When last week began
std::uint64_t window_start(std::uint64_t now_ms) {
    constexpr std::uint64_t day_ms = 86'400'000, zone_ms = 28'800'000;  // UTC+8
    // Adds at most what is left up to the greatest value, so the sum can't wrap.
    const std::uint64_t local = now_ms + std::min(zone_ms, std::numeric_limits<std::uint64_t>::max() - now_ms);
    const std::uint64_t day = local / day_ms, weekday = (day + 3) % 7;  // the first day of all was a Thursday
    // Counted from Monday as 0, day 20 is a Wednesday with weekday 2, so the window opens on day
    // 20 - 2 - 7 = 11, the Monday before. Near day 0 the subtraction would wrap, hence the 0.
    const std::uint64_t first_day = day < weekday + 7 ? 0 : day - weekday - 7;
    return std::max(first_day * day_ms, zone_ms) - zone_ms;
}

}

WeeklyChallengeHistory read_weekly_challenge_history(const Json& document, ChallengeIds known) {
    WeeklyChallengeHistory history;
    if (document["schemaVersion"] != history_schema) return history;
    history.coverage_started_at_ms = document["coverageStartedAtMs"].as_u64().value_or(0);
    history.truncated = document["truncated"].as_bool().value_or(false);
    bool is_whole = document["matches"].is_array();
    for (const Json& record : document["matches"].items()) {
        auto entry = read_entry(record, known);
        is_whole &= entry.has_value();
        if (entry) history.entries.push_back(std::move(*entry));
    }
    // The readable entries stay, but nobody knows when the others were played. With the start at 0
    // the next roll sets a new one and takes in its candidates.
    if (!is_whole) {
        history.coverage_started_at_ms = 0;
        history.truncated = true;
    }
    normalize_weekly_challenge_history(history);
    return history;
}

Json weekly_challenge_history_json(const WeeklyChallengeHistory& history) {
    Json matches = Json::array();
    for (const WeeklyChallengeEntry& entry : history.entries)
        matches.push(Json::object({{"challengeId", entry.challenge_id},
                                   {"matchId", entry.match_id},
                                   {"outcome", entry.outcome},
                                   {"recordedAtMs", entry.recorded_at_ms}}));
    return Json::object({{"schemaVersion", history_schema},
                         {"coverageStartedAtMs", history.coverage_started_at_ms},
                         {"matches", std::move(matches)},
                         {"truncated", history.truncated}});
}

void normalize_weekly_challenge_history(WeeklyChallengeHistory& history) {
    auto& entries = history.entries;
    // Equal times are ordered by challenge and match, so the order doesn't depend on how the
    // entries came in.
    std::ranges::stable_sort(entries, [](const WeeklyChallengeEntry& a, const WeeklyChallengeEntry& b) {
        return a.recorded_at_ms != b.recorded_at_ms ? a.recorded_at_ms > b.recorded_at_ms : game_of(a) < game_of(b);
    });
    std::set<std::tuple<std::string, std::string>> seen;
    // The newest entry of a game comes first and is the one that stays: of "missed" at 100 and
    // "completed" at 200, the latter.
    std::erase_if(entries, [&](const WeeklyChallengeEntry& entry) { return !seen.insert(game_of(entry)).second; });
    if (entries.size() <= most_entries) return;
    // This is the newest entry that gets cut off, so it must be read before the resize.
    note_gap(history, entries[most_entries].recorded_at_ms);
    entries.resize(most_entries);
}

void roll_weekly_history(WeeklyChallengeHistory& history, std::uint64_t now_ms, std::span<const Json> candidates,
                         ChallengeIds known) {
    if (now_ms == 0) return;
    auto& entries = history.entries;
    // Candidates count only here, and unreadable ones are passed over without a gap. They may be
    // older than the start that is set now.
    if (history.coverage_started_at_ms == 0) {
        history.coverage_started_at_ms = now_ms;
        for (const Json& candidate : candidates)
            if (auto entry = read_entry(candidate, known)) entries.push_back(std::move(*entry));
    }
    const std::uint64_t start = window_start(now_ms);
    std::erase_if(entries, [&](const WeeklyChallengeEntry& entry) { return entry.recorded_at_ms < start; });
    // The clock was wrong when these were recorded.
    if (std::erase_if(entries, [&](const WeeklyChallengeEntry& entry) { return entry.recorded_at_ms > now_ms; }) > 0) {
        // Times from the future don't tell where the gap lies, so coverage starts over at the
        // present.
        history.coverage_started_at_ms = std::max(history.coverage_started_at_ms, now_ms);
        history.truncated = true;
    }
    normalize_weekly_challenge_history(history);
}

void record_weekly_challenge_match(WeeklyChallengeHistory& history, WeeklyChallengeEntry entry, ChallengeIds known) {
    if (!is_entry(entry, known)) return note_gap(history, entry.recorded_at_ms);
    // The first outcome of a game stands. Without this check the normalizing would prefer the
    // later entry and replace it.
    const bool is_listed = std::ranges::any_of(
        history.entries, [&](const WeeklyChallengeEntry& each) { return game_of(each) == game_of(entry); });
    if (is_listed) return;
    history.entries.push_back(std::move(entry));
    normalize_weekly_challenge_history(history);
}

}
