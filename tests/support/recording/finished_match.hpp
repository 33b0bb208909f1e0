/*
 * Makes the folder that a recorded match leaves behind, from the made-up story and ten fixed
 * people. The live document and the official record both go by place in the roster, so the same
 * person stands in both. FinishedMatch writes its manifest and evidence when it is made; samples
 * and decisions are then appended to the recording, while their counts change in the manifest in
 * memory. A test calls write() again to bring those counts, or its own changes, to disk.
 */
#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/atomic_file.hpp"
#include "base/core/text.hpp"
#include "services/recording/documents/live_client_sample.hpp"
#include "services/recording/documents/session_documents.hpp"
#include "services/recording/replay/replay_archive.hpp"
#include "support/net/match_story.hpp"
#include "support/parsed.hpp"

namespace tarnivel::test {

// Ten people who aren't called like their champions, in the order of the game's roster. The third is the player.
struct NamedPlayer {
    std::string name, tag, puuid;
    std::string whole_name() const { return name + "#" + tag; }
};
inline const std::vector<NamedPlayer>& named_players() {
    static const std::vector<NamedPlayer> players = [] {
        const char* names[] = {"Mirabel", "Gray Fox", "Lenka",    "Odalys",  "Sventje",
                               "Pirmin",  "Ludowika", "Noorande", "Inesque", "Kaiwan"};
        std::vector<NamedPlayer> made;
        for (const char* name : names) {
            const std::string start = replace_all(name, " ", "-") + "-";
            // Tags go by place, from T10X to T19X. The puuid is filled up to 78 characters:
            // "Gray-Fox-" has 9, so 69 times p follow. A name has to leave room for that, as the
            // subtraction is unsigned.
            made.push_back({name, fmt::format("T{}X", made.size() + 10), start + std::string(78 - start.size(), 'p')});
        }
        return made;
    }();
    return players;
}

// The game's own document of the made-up match, as those people play it
inline Json named_story_at(double game_time) {
    Json game = story_at(game_time);
    std::map<std::string, std::string, std::less<>> names;
    std::size_t place = 0;
    for (Json& player : game.member("allPlayers").items()) {
        // People are given out by place, so the story may have ten players at most.
        const NamedPlayer& named = named_players()[place++];
        // The old name is noted before it is overwritten below, because the events still use it.
        names[std::string(*std::as_const(player)["riotIdGameName"].as_text())] = named.name;
        player.set("riotId", named.whole_name());
        player.set("summonerName", named.whole_name());
        player.set("riotIdGameName", named.name);
        player.set("riotIdTagLine", named.tag);
    }
    const NamedPlayer& own = named_players()[2];
    for (const char* key : {"riotId", "summonerName"}) game.member("activePlayer").set(key, own.whole_name());
    // Events without these names stay as they are. A name that isn't in the roster makes at()
    // throw, so a story whose killer is no player can't pass unnoticed.
    for (Json& event : game.member("events").member("Events").items())
        for (const char* key : {"KillerName", "VictimName"})
            if (const auto name = std::as_const(event)[key].as_text()) event.set(key, names.at(std::string(*name)));
    return game;
}

// The official record of it, as services tell it afterwards
inline Json official_detail(std::int64_t game_id, std::int64_t queue = 420) {
    Json detail = Json::object({{"gameId", game_id},
                                {"gameDuration", 1800},
                                {"queueId", queue},
                                {"mapId", 11},
                                {"gameMode", "CLASSIC"},
                                {"gameCreation", 1'750'000'000'000}});
    // Just the champions' names are taken from the story, so the moment hardly matters.
    const Json game = story_at(100);
    // Ids start at 1 and places at 0. Ids 1 to 5 are team 100 and win, 6 to 10 are team 200 and
    // lose. The kills equal the id, so a test can tell from the 7 kills of participant 7 whether
    // rows were mixed up. The championId, 101 to 110, also goes by place and isn't derived from
    // the champion's name.
    for (int id = 1; id <= 10; ++id) {
        const NamedPlayer& player = named_players()[std::size_t(id) - 1];
        detail.member("participants")
            .push(Json::object({{"participantId", id},
                                {"teamId", id <= 5 ? 100 : 200},
                                {"championId", 100 + id},
                                {"championName", game["allPlayers"][id - 1]["championName"]},
                                {"stats", Json::object({{"win", id <= 5}, {"kills", id}})}}));
        detail.member("participantIdentities")
            .push(Json::object(
                {{"participantId", id},
                 {"player",
                  Json::object({{"puuid", player.puuid}, {"gameName", player.name}, {"tagLine", player.tag}})}}));
    }
    return detail;
}

// A recording of that match that has ended, with its official record: all that the recorder leaves of it
class FinishedMatch {
public:
    struct Owner {
        std::string account, user_scope;
    };
    FinishedMatch(const fs::path& root, std::int64_t game_id, const Owner& owner, std::uint64_t started_at_ms) {
        session_.id = fmt::format("game_{}_telemetry_{}{}", game_id, started_at_ms, recording::session_suffix);
        session_.folder = root / session_.id;
        // The scope comes before the account here, the other way round than in Owner.
        session_.identity = {owner.user_scope, owner.account, game_id};
        session_.mode = recording::CollectionMode::telemetry_only;
        session_.started_at_ms = started_at_ms;
        // Repeats what session_ says of the match, and the two have to agree. The last update lies
        // 1,800,000 ms after the start, which is the gameDuration of 1800 s in the official
        // record.
        manifest = Json::object({{"gameId", game_id},
                                 {"accountKey", owner.account},
                                 {"userScopeKey", owner.user_scope},
                                 {"sessionId", session_.id},
                                 {"sessionMode", "telemetry_only"},
                                 {"startedAtUnixMs", started_at_ms},
                                 {"updatedAtUnixMs", started_at_ms + 1'800'000},
                                 {"lifecycleStatus", "finished"},
                                 {"stopReason", "phase-exit"},
                                 {"truncated", false},
                                 {"sampleCount", 0},
                                 {"droppedRows", 0},
                                 {"skippedSlots", 0},
                                 {"droppedAfterLastInGameSample", 0},
                                 {"runtimeDecisionEventCount", 0}});
        evidence = Json::object({{"schemaVersion", recording::official_archive_schema},
                                 {"accountKey", owner.account},
                                 {"userScopeKey", owner.user_scope},
                                 {"gameId", game_id},
                                 {"status", "available"},
                                 {"detailAvailable", true},
                                 {"detailSource", "sgp"},
                                 {"detail", official_detail(game_id)},
                                 {"timelineAvailable", false}});
        // Comes last, as both documents have to be complete by now.
        write();
    }

    const fs::path& folder() const { return session_.folder; }
    void write() const {
        replace_json(folder() / recording::session_files::manifest, manifest).value();
        replace_json(folder() / recording::session_files::official_evidence, evidence).value();
    }

    // With what the coach and the client knew at that moment
    void add_sample(double game_time) {
        live_client::LiveClientSnapshot snapshot;
        snapshot.document = named_story_at(game_time);
        // The time of the game counts from the start of the recording: at 12.5 the sample was
        // captured 12,500 ms after it. A negative time would not survive the cast to an unsigned
        // number.
        snapshot.request_finished_at_ms = session_.started_at_ms + std::uint64_t(game_time * 1000);
        recording::SampleEvidence known;
        known.replay_context = context;
        // The health changes with the time, 0.36 at 100 and 0.37 at 200, so samples can be told
        // apart by what the coach knew.
        known.runtime = Json::object({{"headline", "Kaiwan is low"}, {"enemyLaneHealth", 0.35 + game_time / 10'000}});
        // Raised before the sample is built, so the first one has the index 1.
        session_.sample_count += 1;
        Json sample = recording::build_live_client_sample(
            session_,
            {.snapshot = snapshot, .captured_at_ms = snapshot.request_finished_at_ms, .index = session_.sample_count},
            known);
        recording::append_live_client_sample(session_, std::move(sample)).value();
        manifest.set("sampleCount", session_.sample_count);
    }
    void add_decision(Json event) {
        // Replaces a gameId the event may have brought, so decisions belong to this match.
        event.set("gameId", manifest["gameId"]);
        add_line(recording::session_files::decision_events, event);
        // Counted after the line is written; if that fails, value() throws and the count stays.
        manifest.set("runtimeDecisionEventCount", ++decisions_);
    }
    void add_line(std::string_view file, const Json& record) const {
        append_line(folder() / file, record.to_text()).value();
    }

    // Open to tests, which may change them and call write() to leave a recording in another state.
    Json manifest, evidence;
    // Goes into samples as they are added, so a change affects later ones alone. The threat uses
    // the whole name of the sixth player, tag included, and has to follow named_players() if that
    // list changes.
    Json context = parsed(R"({"schemaVersion": "recording_replay_context_v1", "gameVersion": "14.1",
        "settings": {"recordingPreferences": {"managedDirectories": ["/media/lenka/Tarnivel"], "quality": "720p30"},
                     "activeShortcuts": {"toggleOverlay": "Alt+1"}},
        "lcu": {"gamePhase": "InProgress", "matchContext": {"focus": {"role": "MID", "championId": 103}}},
        "coachPlan": {"opening": "Farm to six", "threats": ["Pirmin#T15X likes to roam"]},
        "references": {"questPlan": {"id": "q-1"}}})");

private:
    recording::RecordingSession session_;
    std::uint64_t decisions_ = 0;
};

}
