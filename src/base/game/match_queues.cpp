/*
 * Sorts match records by what can be done with them: coached, split into lanes, or sent to
 * timeline analysis. The standard test goes by the queue's number and turns to the record's words
 * when there is none. The sample test adds the duration to it, and both the count and the timeline
 * check build on the sample test, so a change to the standard queues reaches them all. The lane
 * test stands apart and asks for the map first.
 */
#include "base/game/match_queues.hpp"
#include <algorithm>
#include "base/game/live_snapshot.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/timeline/gpi_timeline_analysis.hpp"

namespace tarnivel {

namespace {

constexpr std::int64_t shortest_match = 300;  // seconds

// Looked for anywhere in the joined upper-case text, also inside longer words.
constexpr std::string_view excluded_words[] = {
    "ARAM",   "CUSTOM", "BOT",  "PRACTICE", "TUTORIAL", "ARENA", "URF",      "ONE FOR ALL", "ULTBOOK", "NEXUS",
    "大乱斗", "自定义", "人机", "训练",     "教程",     "斗魂",  "无限火力", "克隆",        "终极魔典"};
constexpr std::string_view included_words[] = {"单双",        "单/双",      "SOLO/DUO",  "SOLO DUO",  "RANKED_SOLO",
                                               "RANKED SOLO", "灵活",       "组排",      "FLEX",      "RANKED_FLEX",
                                               "RANKED FLEX", "匹配",       "NORMAL",    "DRAFT",     "BLIND",
                                               "QUICKPLAY",   "QUICK PLAY", "SWIFTPLAY", "SWIFT PLAY"};

std::int64_t queue_id(const Json& record) { return lenient_i64(first_present_key(record, {"queueId", "queue_id"})); }

// Everything that the record says about its queue, with single blanks between the words. Capitals change nothing about
// the Chinese ones.
std::string queue_words(const Json& record) {
    std::vector<std::string> words;
    for (std::string_view key : {"queue", "queueLabel", "queueName", "queueType", "gameMode", "gameType"})
        for (std::string_view word : split_white_space(json_trimmed_string(record[key])))
            words.push_back(ascii_upper(word));
    return join(words, " ");
}

}

bool is_standard_rift_game(const Json& record) {
    // A number of 1 or more settles it alone: 450 is refused whatever the words say.
    if (const std::int64_t queue = queue_id(record); queue >= 1) return is_usual_queue(queue);
    const std::string words = queue_words(record);
    const auto occurs = [&](std::string_view word) { return words.contains(word); };
    // Exclusions go first, because texts can hold words of both kinds: "CUSTOM NORMAL" would
    // otherwise pass by its "NORMAL".
    if (std::ranges::any_of(excluded_words, occurs)) return false;
    if (occurs("CLASSIC") && (occurs("MATCHED_GAME") || occurs("MATCHED GAME"))) return true;
    return std::ranges::any_of(included_words, occurs);
}

bool is_standard_or_listed_queue(const Json& record, std::span<const std::int64_t> more_queues) {
    if (is_standard_rift_game(record)) return true;
    const std::int64_t queue = queue_id(record);
    return queue >= 1 && has_queue(more_queues, queue);
}

bool has_lanes(const Json& match) {
    constexpr std::int64_t other_queues[] = {100, aram_queue, 1700, 1710};
    // A known map outweighs mode and queue. Without one, neither the mode nor the queue may be
    // among those without lanes.
    if (const auto map = positive(json_i64_rounded(match["mapId"]))) return map == summoners_rift;
    return !one_of(ascii_upper(text_of(match["gameMode"])), {"ARAM", "KIWI", "CHERRY", "NEXUSBLITZ", "STRAWBERRY"}) &&
           !has_queue(other_queues, queue_id(match)) && !is_mayhem_queue_id(queue_id(match));
}

bool is_gpi_sample(const Json& record) {
    const std::int64_t seconds = lenient_i64(first_present_key(
        record, {"gameDuration", "game_duration", "durationSeconds", "duration_seconds", "duration", "gameLength"}));
    // A missing duration reads as 0 and passes as unknown; of the known ones, 299 seconds are too
    // few and 300 are enough.
    return is_standard_rift_game(record) && (seconds <= 0 || seconds >= shortest_match);
}

std::size_t count_gpi_samples(std::span<const Json> records) {
    return static_cast<std::size_t>(std::ranges::count_if(records, is_gpi_sample));
}

bool needs_timeline_analysis(const Json& record) {
    if (!is_gpi_sample(record)) return false;
    const Json& fights = first_present_key(record, {"combatBreakdown", "combat_breakdown"});
    return !fights["available"].as_bool() || !has_current_timeline_analysis(record);
}

}
