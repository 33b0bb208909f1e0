/*
 * Gathers the records of one kind from the side files of several recordings of a match and merges
 * them into one list. For each index entry the path goes from side_file to records_in, then each
 * record must pass belongs_to and bring a key not seen before. Only after all entries are read is
 * the list sorted by time and cut to the limit. An entry whose file can't be settled is skipped,
 * so the others still count.
 */
#include "services/recording/replay/session_records.hpp"
#include <algorithm>
#include <filesystem>
#include <set>
#include "base/core/json_fields.hpp"
#include "services/recording/documents/record_time.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/replay/recorded_rows.hpp"

namespace tarnivel::recording {

namespace {

namespace fs = std::filesystem;

// These are the index's own field names. They also steer how a file is found and read and how its
// records are told apart, so they must match the index exactly.
constexpr std::string_view samples_key = "liveClientSamplesPath", notes_key = "coachNotesPath",
                           events_key = "runtimeDecisionEventsPath";

// The file that the entry names, if it lies in its recording's folder
std::optional<fs::path> side_file(const Json& entry, std::string_view key) {
    const fs::path scene_index = text_of(entry["sceneIndexPath"]);
    if (scene_index.empty()) return {};
    const fs::path folder = scene_index.parent_path();
    const auto named = entry[key].as_text();
    // Decision events have a usual file name in the recording's folder, so an entry may leave them
    // unnamed. For other kinds no name means no file.
    if (!named && key != events_key) return {};
    fs::path file = named ? fs::path(*named) : folder / session_files::decision_events;
    return file_within_directory(folder, file) ? std::optional(std::move(file)) : std::nullopt;
}

// The limit counts here for each file and again for the merged list. Samples are read in their
// compact form, unless schemas are asked for, which takes the other reader.
std::vector<Json> records_in(const fs::path& file, const WantedRecords& wanted) {
    if (wanted.schemas) return read_matching_tail_records(file, wanted.limit, *wanted.schemas);
    return read_recorded_samples(file, wanted.limit,
                                 wanted.key == samples_key ? RecordContent::compact_sample : RecordContent::whole);
}

// Judges by game, then account, then session. An entry with a sessionMode demands that the record
// name the game; without one, a record that names no game may pass.
bool belongs_to(const Json& record, const Json& entry, const WantedRecords& wanted) {
    const bool is_own_file = entry.contains("sessionMode");  // since then every record says whose it is
    const Json* game = first_member(record, {"gameId", "game_id"});
    const bool names_game = game && !game->is_null();
    if (names_game ? json_i64_or_text(*game) != wanted.game_id : is_own_file) return false;

    const Json *account = record.find("accountKey"), *entry_account = entry.find("accountKey");
    // Two absent accounts count as the same, while one absent and one present do not.
    const bool same_account = account && entry_account ? *account == *entry_account : account == entry_account;
    const bool must_name_account = (account && account->is_text()) || (is_own_file && wanted.key == samples_key);
    if (must_name_account && !same_account) return false;

    const Json* session = first_member(record, {"sessionId", "recordingSessionId", "recording_session_id"});
    return !session || !session->is_text() || !entry["sessionId"].is_text() || *session == entry["sessionId"];
}

// Records without an id of their own are known by file and position. Two entries that name the
// same file thus still yield each record once, and records in different files stay apart.
std::string dedup_key(const Json& record, std::string_view key, const fs::path& file, std::size_t position) {
    if (key == notes_key) {
        if (auto own = coach_note_dedup_key(record)) return *std::move(own);
    } else if (const auto id = text_of(record[key == samples_key ? "sampleBundleId" : "eventId"]); !id.empty())
        return std::string(id);
    return fmt::format("{}:{}", recording_path_key(file), position);
}

}

std::vector<Json> recording_session_sources(std::span<const Json> entries, const WantedRecords& wanted) {
    std::vector<Json> found;
    std::set<std::string> seen;
    for (const Json& entry : entries) {
        const auto file = side_file(entry, wanted.key);
        if (!file) continue;
        std::vector<Json> records = records_in(*file, wanted);
        // Ownership is tested before the key is stored, so that a rejected record can't take the
        // key from one that belongs here.
        for (std::size_t i = 0; i < records.size(); ++i)
            if (belongs_to(records[i], entry, wanted) &&
                seen.insert(dedup_key(records[i], wanted.key, *file, i)).second)
                found.push_back(std::move(records[i]));
    }
    std::ranges::stable_sort(found, {}, record_time_key);
    // The list is in order of time, so the earliest go: of 10 records with a limit of 4, the first
    // 6 are erased.
    if (found.size() > wanted.limit)
        found.erase(found.begin(), found.end() - static_cast<std::ptrdiff_t>(wanted.limit));
    return found;
}

// An id of the note's own wins. Otherwise trigger, time and text together stand for it, as in
// "fallback:gank|600|go". The prefixes keep an id from being mistaken for such a combination.
std::optional<std::string> coach_note_dedup_key(const Json& note) {
    for (const char* key : {"note_id", "id"})
        if (const auto id = text_of(note[key]); !id.empty()) return fmt::format("id:{}", id);
    const Json* trigger = first_member(note, {"trigger_id", "trigger"});
    const Json* time = first_member(note, {"game_time", "gameTime", "time"});
    const Json* text = first_member(note, {"message", "text", "speech_text"});
    if (!trigger && !time && !text) return {};
    return fmt::format("fallback:{}|{}|{}", trigger ? text_of(*trigger) : "", time ? time->to_text() : "",
                       text ? text_of(*text) : "");
}

// A record without a game time counts as 0 and so sorts to the front, where the cut to the limit
// takes it first.
RecordTime record_time_key(const Json& record) {
    return {static_cast<std::int64_t>(recorded_time_ms(record).value_or(0)),
            lenient_i64(first_present_key(record, {"capturedAtUnixMs", "written_at_unix_ms"})),
            lenient_i64(first_present_key(record, {"sequenceNo", "sampleIndex"}))};
}

}
