/*
 * Gathers from files of reminder starts which output modes were used: for the whole match, for
 * each source match, and for starts without a rule. A start that passes the checks joins the first
 * list and exactly one of the other two. The JSON is built once the files are read.
 */
#include "coach/reminder_review/review_playback.hpp"
#include <fstream>
#include <map>
#include <set>
#include "base/core/env_flags.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

// Both the modes that are accepted and the order in which they are listed, whatever order they
// were played in.
constexpr std::array modes{"audio", "sound", "caption_only", "unknown"};

class Modes {
public:
    void add(std::string_view mode) { played_.emplace(mode); }
    Json json() const {
        Json list = Json::array();
        for (const char* mode : modes)
            if (played_.contains(mode)) list.push(mode);
        return list;
    }

private:
    std::set<std::string, std::less<>> played_;
};

}

Json review_source_playback(const recording::ReminderSources& sources) {
    Modes all, of_no_match;
    std::map<std::int64_t, Modes> by_match;
    // The source must be a positive number written as text and differ from the match itself, and
    // the start must carry the session that its file is listed under. A start that fails is left
    // out.
    const auto add = [&](const Json& start, std::string_view session) {
        const auto source = positive(parse_i64(text_of(start["sourceGameId"])));
        const std::string_view mode = text_of(start["outputMode"]);
        if (text_of(start["schemaVersion"]) != "review_reminder_started_v1" ||
            start["gameId"].as_i64() != sources.game_id || start["recordingSessionId"].as_text() != session ||
            !source || source == sources.game_id || text_of(start["fireId"]).empty() ||
            text_of(start["startId"]).empty() || std::ranges::find(modes, mode) == modes.end())
            return;
        all.add(mode);
        (text_of(start["ruleId"]).empty() ? of_no_match : by_match[*source]).add(mode);
    };
    // Otherwise no file is opened and the three lists come out empty.
    if (sources.all_sessions_finished && env_switch_or_on("TARNIVEL_REVIEW_REMINDER_RECEIPTS"))
        for (const auto& [file, session] : sources.review_reminder_starts) {
            std::ifstream lines(file, std::ios::binary);
            // A line that can't be parsed is skipped, and the lines after it still count.
            for (std::string line; std::getline(lines, line);)
                if (const auto start = parse_json(line)) add(*start, session);
        }

    Json matches = Json::array();
    for (const auto& [game_id, played] : by_match)
        matches.push(Json::object({{"sourceGameId", std::to_string(game_id)}, {"modes", played.json()}}));
    return Json::object({{"reviewSourcePlayback", all.json()},
                         {"reviewSourcePlaybackByGame", std::move(matches)},
                         {"reviewSourcePlaybackUnattributed", of_no_match.json()}});
}

}
