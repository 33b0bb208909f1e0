/*
 * Lays down a recording of a match as files of JSON lines, for tests that read it back. A sample
 * wraps the story at one game time in the game id, the account and a wall clock that counts on
 * from a fixed start, so game time and wall time agree. The sources point into the test's own
 * folder, so the folder must be declared before them.
 */
#pragma once
#include <fstream>
#include "coach/reminder_review/reviewed_match.hpp"
#include "support/net/match_story.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::coach {

// The recording of a match, in a folder of the test's own
struct RecordedStory {
    static constexpr std::uint64_t began_ms = 1'760'000'000'000;
    static constexpr const char* account = "riot:p";
    std::string_view position = "MIDDLE";
    test::TemporaryFolder folder;
    recording::ReminderSources sources{.live_client_sample_paths = {folder.path() / "samples.jsonl"},
                                       .runtime_decision_event_paths = {folder.path() / "events.jsonl"},
                                       .minimap_tracks = {{folder.path() / "track.jsonl", "s"}},
                                       .game_id = 7001};

    static std::uint64_t ms(double game_time) { return static_cast<std::uint64_t>(game_time * 1000); }
    Json sample(double game_time) const {
        return Json::object({{"gameId", 7001},
                             {"accountKey", account},
                             {"capturedAtUnixMs", began_ms + ms(game_time)},
                             {"allGameData", test::with_player_in(position, test::story_at(game_time))}});
    }
    // Opening the stream empties the file, so a second write replaces the first.
    void write(const std::filesystem::path& file, const std::vector<Json>& lines) const {
        std::ofstream stream(file);
        for (const Json& line : lines) stream << line.to_text() << "\n";
    }
    // One sample every three seconds
    void play(double from, double to) const {
        std::vector<Json> samples;
        // Both ends count: 280 to 340 gives 21 samples, among them 298, 301, 310 and 313.
        for (double time = from; time <= to; time += 3) samples.push_back(sample(time));
        write(sources.live_client_sample_paths[0], samples);
        write(sources.runtime_decision_event_paths[0], {});
    }
};

}
