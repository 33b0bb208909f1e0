/*
 * Checks when rules fire as they are replayed over a recording, and that a rule gets a reason
 * instead of times where the recording can't tell. The tests write samples, events or a minimap
 * track into the folder, then let a rule run through a helper that reads the match and replays it.
 * The later ones look at the reading itself: where a file stops counting, and what damaged lines
 * do.
 */
#include "coach/reminder_review/rule_replay.hpp"
#include <gtest/gtest.h>
#include <random>
#include "base/core/json_fields.hpp"
#include "coach/reminder_review/minimap_frames.hpp"
#include "coach/reminder_review/recorded_story.hpp"
#include "services/recording/minimap/track_lines.hpp"
#include "services/recording/session/recording_session.hpp"
#include "support/stored_reminders.hpp"

namespace tarnivel::coach {
namespace {

struct RuleReplay : testing::Test, RecordedStory {
    // Where the player's team is seen every half second: Thresh comes to Ahri
    void show_minimap(double from, double to) const {
        std::vector<Json> lines;
        // Thresh stands by Jinx for the first half and by Ahri from the middle on: from 281 to 339
        // he has come at 310.
        for (double time = from; time <= to; time += 0.5) {
            recording::MinimapTrackFrame frame;
            frame.game_id = 7001;
            frame.game_time_ms = ms(time);
            frame.captured_at_ms = began_ms + ms(time);
            frame.source = "run";
            frame.sequence = lines.size() + 1;
            frame.scope = recording::MinimapTrackFrame::Scope::both_teams;
            frame.bounds = sidecar::MinimapBox{980, 420, 1280, 720};
            const bool has_come = time >= (from + to) / 2;
            frame.positions = {
                {"garen", 1800, 12000, 0.9},
                {"vi", 9000, 5000, 0.9},
                {"ahri", 7400, 7400, 0.9},
                {"jinx", 13000, 1500, 0.9},
                {"thresh", std::uint16_t(has_come ? 7600 : 13000), std::uint16_t(has_come ? 7500 : 1800), 0.9}};
            lines.push_back(parsed(recording::track_line(frame, "s:segment:1")));
        }
        write(sources.minimap_tracks[0].first, lines);
    }

    // "300 303", or why it can't be said
    std::string times(const std::string& conditions, std::string_view text = "Ward now.") const {
        // An empty answer means that the rule was replayed and never fired. The text counts as
        // well as the conditions, for it may name something that wasn't recorded.
        Json rule = stored_rule();
        rule.set("text", text);
        rule.set("conditions", parsed("[" + conditions + "]"));
        const TriedRules tried{"standard", Json::array({rule})};
        const ReviewedMatch match = read_match_with_minimap(sources, account, Scope());
        EXPECT_TRUE(match.can_be_replayed());
        const Json entry = replay_rules(match, {&tried, 1}, Scope()).value()[0]["rules"][0];
        if (entry["gameTimes"].is_null()) return std::string(text_of(entry["unavailableReason"]));
        std::string all;
        for (const Json& time : entry["gameTimes"].items())
            all += fmt::format("{}{}", all.empty() ? "" : " ", *time.as_f64());
        return all;
    }
};

constexpr const char *
    company =
       R"({"kind": "nearby_count", "metric": "allies", "value": 2, "team": "my", "position": "self", "compare": "gte"})",
   *call =
       R"({"kind": "jungle_call", "call": "gank", "lane": "any", "objective": "any", "team": "my", "position": "self", "compare": "gte"})";

TEST_F(RuleReplay, SaysWhatARecordingCantTell) {
    // Samples fall on 298 and 301, so 300 is first seen at 301; 500 lies past the end and gives no
    // time.
    play(280, 340);
    const struct {
        const char *condition, *times;
    } cases[] = {
        {R"({"kind": "at_time", "value": 300, "team": "my", "position": "self", "compare": "gte"})", "301"},
        {R"({"kind": "at_time", "value": 500, "team": "my", "position": "self", "compare": "gte"})", ""},
        {company, "no_visual"},
        {call, "no_jungle_decisions"},
        {R"({"kind": "game_phase", "phase": "EndOfGame", "team": "my", "position": "self", "compare": "gte"})",
         "not_recorded"},
    };
    for (const auto& c : cases) EXPECT_EQ(times(c.condition), c.times) << c.condition;
    // The condition alone could be told, as the first case shows, but not the gold in the text.
    EXPECT_EQ(times(cases[0].condition, "{gold_short} gold to go."), "not_recorded");
}

TEST_F(RuleReplay, KnowsKeystones) {
    std::vector<Json> samples;
    // 310 falls between the samples of 309 and 312. No event file is written here, and the match
    // can still be replayed.
    for (double time = 300; time < 330; time += 3) {
        Json& made = samples.emplace_back(sample(time));
        for (Json& player : made.member("allGameData").member("allPlayers").items())
            player.set("runes", parsed(R"({"keystone": {"id": 8112, "displayName": "Electrocute"}})"));
    }
    write(sources.live_client_sample_paths[0], samples);
    EXPECT_EQ(times(R"({"kind": "at_time", "value": 310, "team": "my", "position": "self", "compare": "gte"},
                       {"kind": "roster", "team": "enemy", "position": "self", "keystone": 8112, "compare": "gte"})",
                    "They have {opponent_keystone}."),
              "312");
}

TEST_F(RuleReplay, KnowsTheMinimapFromItsTrack) {
    play(280, 340);
    show_minimap(281, 339);
    // No sample lies on 311, as they are at 310 and 313, so the track gives the replay moments of
    // its own. It holds positions and no health bars, hence the second answer.
    EXPECT_EQ(times(company), "311");
    EXPECT_EQ(times(R"({"kind": "enemy_vitals", "value": 40, "position": "self"})"), "no_visual") << "of health bars";
}

TEST_F(RuleReplay, HearsTheCallsOfTheMatch) {
    // Must be set before play, which writes the position into each sample.
    position = "JUNGLE";
    play(280, 340);
    const Json made = parsed(R"({"schemaVersion": "jungle_call_event_v1", "gameId": 7001, "gameTimeMs": 311500,
        "callEventId": "c1", "call": "gank", "lane": "top", "instance": "w1", "deliveryStatus": "observed"})");
    // Replaces the empty file that play left. The skipped call of 290 would have shown at 292; the
    // observed one of 311.5 is heard at the next sample, 313.
    write(sources.runtime_decision_event_paths[0],
          {changed(made, R"({"gameTimeMs": 290000, "deliveryStatus": "skipped"})"), made});
    EXPECT_EQ(times(call), "313");
}

// Older versions recorded what the coach judged, and not always why.
TEST_F(RuleReplay, SaysWhetherCallsMayBeTooMany) {
    play(280, 340);
    const TriedRules tried{"standard", Json::array({stored_rule()})};
    // The samples stay, and only the event file is written anew. Without the evidence the result
    // is marked as an upper bound.
    for (const bool is_told : {false, true}) {
        Json judged = parsed(R"({"gameId": 7001, "gameTimeMs": 300000, "eventKind": "status_decision",
            "deliveryStatus": "evaluated", "role": "JUNGLE", "status": {"copyId": "gank_window_pending.top"}})");
        if (is_told) judged.member("status").set("evidence", parsed(R"({"pendingOnlyVetoesLeft": false})"));
        write(sources.runtime_decision_event_paths[0], {judged});
        const ReviewedMatch match = read_reviewed_match(sources, account, Scope());
        const Json result = replay_rules(match, {&tried, 1}, Scope()).value()[0];
        EXPECT_EQ(result["legacyNarrowingUpperBound"], Json(!is_told));
    }
}

TEST_F(RuleReplay, EndsAFileWhereItBelongsToSomebodyElse) {
    // Only the third of five lines is changed. Another account or game, or no game id, ends the
    // file there, so the two good lines after it are lost too. A line without an account is kept,
    // and one without game data costs just its own frame.
    const struct {
        const char* change;
        std::size_t frames;
        bool complete;
    } cases[] = {
        {"{}", 5, true},
        {R"({"accountKey": null})", 5, true},
        {R"({"accountKey": "riot:q"})", 2, false},
        {R"({"gameId": 7002})", 2, false},
        {R"({"gameId": null})", 2, false},
        {R"({"allGameData": null})", 4, true},
    };
    for (const auto& c : cases) {
        std::vector<Json> lines;
        for (int i = 0; i < 5; ++i) lines.push_back(sample(300 + i));
        lines[2] = changed(lines[2], c.change);
        write(sources.live_client_sample_paths[0], lines);
        const ReviewedMatch match = read_reviewed_match(sources, account, Scope());
        EXPECT_EQ(match.frames.size(), c.frames) << c.change;
        EXPECT_EQ(match.complete, c.complete) << c.change;
    }
}

// Recordings lie on a disk for long, and players pass them on.
TEST_F(RuleReplay, SurvivesDamagedRecordings) {
    constexpr int files = 250, rows = 40;
    // A fixed seed makes the same damage in each run, and the plain remainder avoids
    // distributions, whose results differ between libraries.
    std::mt19937 random(7);
    const auto below = [&](std::size_t limit) { return random() % limit; };
    std::vector<std::string> sound;
    for (int i = 0; i < rows; ++i) sound.push_back(sample(280 + i).to_text());
    const TriedRules tried{"standard", Json::array({stored_rule()})};
    int complete = 0;
    for (int file = 0; file < files; ++file) {
        std::ofstream stream(sources.live_client_sample_paths[0]);
        std::uint64_t lines = 0;
        for (std::string row : sound) {
            // About one row in 40 is cut short, and one in 40 gets a digit somewhere, which may
            // leave it readable. The check for an empty row keeps the remainder from dividing by
            // zero.
            if (below(rows) == 0) row.resize(below(row.size()));
            if (!row.empty() && below(rows) == 0) row[below(row.size())] = static_cast<char>('0' + below(10));
            // A row cut down to nothing leaves a blank line, which isn't a row to be read.
            lines += !row.empty();
            stream << row << "\n";
        }
        stream.close();
        const ReviewedMatch match = read_reviewed_match(sources, account, Scope());
        complete += match.complete;
        // Complete must mean that no line with text was passed over.
        EXPECT_EQ(match.complete, match.rows == lines);
        if (match.can_be_replayed()) {
            EXPECT_TRUE(replay_rules(match, {&tried, 1}, Scope()));
        }
    }
    // Both kinds of file must have come up, or the loop would have tried only one of them.
    EXPECT_GT(complete, 0);
    EXPECT_LT(complete, files);
}

}
}
