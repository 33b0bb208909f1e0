/*
 * Gathers what the older files hold into `LegacyData` and leaves the database alone. The match
 * list is read first, because it may set the default account, to which later records that name no
 * account are given. After that each list of files goes through `read_each`, which parses a file
 * and passes it to one of the `take_` methods; these append items or count the file as skipped. A
 * file that can't be parsed is noted in the report and the reading goes on, while a failed check
 * of the scope ends it.
 */
#include "services/match_store/legacy_reader.hpp"
#include <algorithm>
#include <array>
#include <filesystem>
#include <system_error>
#include "base/game/match_fields.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/match_store/legacy_files.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/earlier_installs.hpp"

namespace tarnivel::match_store {

namespace fs = std::filesystem;

namespace {

// The files of a recorded match, by the members of its session that name them.
struct RecordedFile {
    // Serves twice: as the key of the path in the session and as the second half of the artifact's
    // id.
    const char* member;
    const char* kind;
    bool is_protected;
};
constexpr std::array recorded_files{
    RecordedFile{"manifestPath", "recording_manifest", true},
    RecordedFile{"liveClientSamplesPath", "recording_telemetry", false},
    RecordedFile{"coachNotesPath", "coach_notes", true},
    RecordedFile{"sceneIndexPath", "scene_index", true},
};

// Holds references only, so scope, report and data must outlive it.
class LegacyReader {
public:
    LegacyReader(const Scope& scope, MigrationReport& report, LegacyData& data)
        : scope_(scope), report_(report), data_(data) {}

    Result<> read_everything();

private:
    using Take = void (LegacyReader::*)(Json file, const fs::path& path);
    // All takers share one signature so that they can be passed here, which is why some are given
    // a path that they don't use.
    Result<> read_each(const std::vector<fs::path>& files, Take take);
    std::optional<Json> read(const fs::path& path);

    Result<> read_history();
    void take_history(const Json& history);
    void take_match(Json file, const fs::path& path) { take_document(CanonicalKind::match, std::move(file), path); }
    void take_timeline(Json file, const fs::path& path) {
        take_document(CanonicalKind::timeline, std::move(file), path);
    }
    void take_document(CanonicalKind kind, Json file, const fs::path& path);
    void take_review(Json file, const fs::path& path);
    void take_popup(Json file, const fs::path& path);
    void take_recordings(Json index, const fs::path& path);
    void take_session(std::string_view name, const Json& session);

    // Right only after `read_history`, which may still change the default account.
    std::string account_of(const Json& record) const {
        return normalize_account_key(json_trimmed_string(record["accountKey"]), data_.default_account);
    }

    const Scope& scope_;
    MigrationReport& report_;
    LegacyData& data_;
    // Taken once, so that all artifacts of a run are measured against the same time.
    const std::int64_t started_at_ = system_clock().unix_ms();
};

// The form with an error code gives false where the other would throw, for instance when a folder
// above can't be entered.
bool is_there(const fs::path& path) {
    std::error_code error;
    return fs::exists(path, error);
}

Result<> LegacyReader::read_everything() {
    TRY(read_history());
    // Without this folder the four caches are left out, but the recordings are still looked for
    // below.
    if (const auto folder = app_data_dir()) {
        TRY(read_each(list_json_files(*folder / "match_detail_cache"), &LegacyReader::take_match));
        TRY(read_each(list_json_files(*folder / "match_timeline_cache"), &LegacyReader::take_timeline));
        TRY(read_each(list_json_files_recursive(*folder / "postgame_review_cache_v1"), &LegacyReader::take_review));
        TRY(read_each(list_json_files_recursive(*folder / "postgame_popup_cache"), &LegacyReader::take_popup));
    }
    // Every index that is there gets read, unlike the match lists, of which one is taken. A
    // session that stands in two indexes is therefore added twice.
    std::vector<fs::path> indexes;
    for (const fs::path& folder : settings::app_data_dir_candidates())
        if (const fs::path index = folder / "data/raw/recording_source_index.json"; is_there(index))
            indexes.push_back(index);
    return read_each(indexes, &LegacyReader::take_recordings);
}

Result<> LegacyReader::read_each(const std::vector<fs::path>& files, Take take) {
    for (const fs::path& path : files) {
        // Asked before each file, so a failed check is noticed after one file at the latest and
        // not at the end of a long list.
        TRY(scope_.check());
        if (auto file = read(path)) (this->*take)(*std::move(file), path);
    }
    return {};
}

// Empty means that the error is in the report already, so callers just go on.
std::optional<Json> LegacyReader::read(const fs::path& path) {
    auto file = read_json_document(path);
    if (file) return *std::move(file);
    report_.add_error(path, file.error());
    return {};
}

// The first match list that there is counts; later candidates are of earlier builds.
Result<> LegacyReader::read_history() {
    // Both keys are set before the search, so the report has them even when no list is found.
    report_.details.set("historyPath", {});
    report_.details.member("validation").set("historyDocumentHash", {});
    std::vector<fs::path> candidates = settings::legacy_match_history_paths();
    // Goes to the front, so that the list in the current folder wins over the others.
    if (const auto folder = app_data_dir()) candidates.insert(candidates.begin(), *folder / "match_history.json");
    for (const fs::path& path : candidates) {
        TRY(scope_.check());
        // A candidate that doesn't exist is no error, so it is tested before `read` could report
        // it.
        const auto history = is_there(path) ? read(path) : std::nullopt;
        if (!history) continue;
        // A file that parses but has no array of matches counts as skipped, and the search goes
        // on. If the first candidate is broken, the second has no matches and the third is good,
        // that makes one error, one skipped and the third taken.
        if ((*history)["matches"].is_array()) {
            take_history(*history);
            report_.details.set("historyPath", repair_utf8(path.string()));
            break;
        }
        ++report_.skipped;
    }
    return {};
}

void LegacyReader::take_history(const Json& history) {
    // Comes before the loop, which files each summary under this account. Without a puuid the
    // account for unbound data stays in place.
    if (const auto puuid = json_trimmed_string(history["puuid"]); !puuid.empty())
        data_.default_account = settings::account_key_for_puuid(puuid);
    data_.history_source = json_trimmed_string(history["source"]);
    if (data_.history_source.empty()) data_.history_source = "legacy-history";
    for (const Json& match : history["matches"].items()) {
        if (auto entry = match_index_entry(match))
            data_.summaries.push_back({data_.default_account, entry->game_id, *std::move(entry)});
        else
            ++report_.skipped;
    }
    // Id 0 marks a product of the account itself; the writer leaves it out of its counts.
    data_.products.push_back({data_.default_account, 0, history_meta_product(history)});
    report_.details.member("validation").set("historyDocumentHash", json_hash(history));
}

void LegacyReader::take_document(CanonicalKind kind, Json file, const fs::path& path) {
    const CachedDocument cached = cached_document(std::move(file), path);
    // Without an id there is no key to store it under, and without a document nothing to store.
    if (cached.game_id == 0 || cached.document.is_null()) {
        ++report_.skipped;
        return;
    }
    // An account that the file names goes before the default one.
    data_.documents.push_back({cached.account_key.empty() ? data_.default_account : cached.account_key,
                               cached.game_id,
                               {cached.source, CanonicalDocument(kind, cached.document)}});
}

void LegacyReader::take_review(Json file, const fs::path& path) {
    const std::int64_t game_id = json_i64_or_zero(file["gameId"]);
    const std::string_view tier = json_trimmed_string(file["tier"]);
    const std::string_view method = json_trimmed_string(file["analysisMethod"]);
    const Json& review = file["data"];
    // Match, tier and method are parts of the key by which a review is looked up, so none of them
    // may be missing.
    if (game_id < 1 || tier.empty() || method.empty() || review.is_null()) {
        ++report_.skipped;
        return;
    }
    std::string input_hash(json_trimmed_string(file["inputHash"]));
    // A file without an input hash gets the hash of its own review in that place.
    if (input_hash.empty()) input_hash = json_hash(review);
    // One that nobody could find again must not cost the player all the others.
    if (auto entry = review_cache_entry(tier, method, input_hash, review))
        data_.reviews.push_back({account_of(file), game_id, *std::move(entry)});
    else
        report_.add_error(path, entry.error());
}

// The id may stand at the top or deep in the payload. A missing one reads as 0, so the larger is
// the one that is there: 0 and 4711 give 4711. Pop-ups go to the default account, whatever the
// file says.
void LegacyReader::take_popup(Json file, const fs::path&) {
    const std::int64_t game_id =
        std::max(json_i64_or_zero(file["gameId"]), json_i64_or_zero(file.at_pointer("/payload/meta/game_id")));
    if (game_id < 1)
        ++report_.skipped;
    else
        data_.products.push_back(
            {data_.default_account, game_id, product_of_itself("postgame_popup", "postgame_popup_cache_v1", file)});
}

void LegacyReader::take_recordings(Json index, const fs::path&) {
    // Counts the index once; sessions without a match are counted one by one in `take_session`.
    if (!index["sessions"].is_object()) ++report_.skipped;
    for (const auto& [name, session] : index["sessions"].members()) take_session(name, session);
}

// Makes one product of the whole session and an artifact for each file that it names: with a
// manifest and a scene index, one product and two artifacts.
void LegacyReader::take_session(std::string_view name, const Json& session) {
    const std::int64_t game_id = json_i64_or_zero(session["gameId"]);
    if (game_id < 1) {
        ++report_.skipped;
        return;
    }
    const std::string account = account_of(session);
    data_.products.push_back(
        {account, game_id, product_of_itself("recording_manifest", "tarnivel_recording_source_index_v1", session)});

    std::string_view id = json_trimmed_string(session["sessionId"]);
    // The session's name in the index stands in for a missing id. Together with the member it
    // gives ids like "s1:manifestPath", which keep the files of one session apart.
    if (id.empty()) id = name;
    // 0 when the session has no usable time. The later of this and the start of the run becomes
    // the artifact's date, so a recording that ended at 1000 and is imported at 5000 is dated
    // 5000.
    const std::int64_t ended_at = json_i64_or_zero(first_present_key(session, {"finishedAtUnixMs", "startedAtUnixMs"}));
    for (const auto& [member, kind, is_protected] : recorded_files)
        if (const auto path = json_trimmed_string(session[member]); !path.empty())
            data_.artifacts.push_back({account,
                                       game_id,
                                       {ArtifactRef(kind, fmt::format("{}:{}", id, member), path, "", is_protected),
                                        std::max(started_at_, ended_at)}});
}

}

// `data` is filled in place, so after a failure it holds what was read until then.
Result<> read_legacy_data(const Scope& scope, MigrationReport& report, LegacyData& data) {
    return LegacyReader(scope, report, data).read_everything();
}

}
