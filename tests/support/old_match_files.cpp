/*
 * Lays out a data folder of made-up match files as JSON. The history list grows in the same loop
 * that writes the detail and timeline files, and is saved after it together with one review and
 * one recording index. The numbers follow from the ids, so a test can work out what it should
 * find.
 */
#include "support/old_match_files.hpp"
#include "base/core/atomic_file.hpp"

namespace tarnivel::test {

namespace {

// The numbers tell where they come from: game 2, player 3 and field 4 give 2 * 3 + 4 = 10.
Json players(int game_id) {
    Json list = Json::array();
    for (int player = 1; player <= 10; ++player) {
        Json stats = Json::object();
        for (int field = 0; field < 10; ++field) stats.set(fmt::format("stat{}", field), game_id * player + field);
        list.push(Json::object({{"participantId", player}, {"stats", std::move(stats)}}));
    }
    return list;
}

// Frames stand at 0, 60'000 and 120'000 ms. The minute is added to the id, so a player's numbers
// grow from frame to frame.
Json timeline(int game_id) {
    Json frames = Json::array();
    for (int minute = 0; minute < 3; ++minute)
        frames.push(Json::object({{"timestamp", minute * 60'000}, {"participantFrames", players(game_id + minute)}}));
    return Json::object({{"frames", std::move(frames)}});
}

void write(const fs::path& path, const Json& content) {
    fs::create_directories(path.parent_path());
    FileWriter file = FileWriter::create(path).value();
    file.write(content.to_text()).value();
}

}

// With a count of 0 the history holds an empty list, while the review and the recording of game 1
// are still written.
void write_old_match_files(const fs::path& data_folder, int count) {
    Json matches = Json::array();
    for (int id = 1; id <= count; ++id) {
        const std::string name = fmt::format("{}.json", id);
        matches.push(Json::object({{"gameId", id}, {"gameCreation", 1'750'000'000'000 + id}, {"queueId", 420}}));
        write(
            data_folder / "match_detail_cache" / name,
            Json::object({{"source", "lcu"}, {"data", Json::object({{"gameId", id}, {"participants", players(id)}})}}));
        write(data_folder / "match_timeline_cache" / name, timeline(id));
    }
    write(data_folder / "match_history.json", Json::object({{"puuid", "p-1"}, {"matches", std::move(matches)}}));
    write(data_folder / "postgame_review_cache_v1/riot_p-1/1.json",
          Json::object({{"gameId", 1}, {"tier", "deep"}, {"analysisMethod", "Deep"}, {"data", Json::object()}}));
    write(data_folder / "data/raw/recording_source_index.json",
          Json::object({{"sessions",
                         Json::object({{"s1", Json::object({{"gameId", 1},
                                                            {"accountKey", "riot:p-2"},
                                                            {"manifestPath", "/recordings/s1/manifest.json"}})}})}}));
}

}
