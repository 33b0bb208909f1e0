#include "services/match_store/legacy_import.hpp"
#include <algorithm>
#include <array>
#include <filesystem>
#include <system_error>
#include <vector>
#include "base/game/match_fields.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/match_store/artifact_refs.hpp"
#include "services/match_store/canonical_matches.hpp"
#include "services/match_store/legacy_files.hpp"
#include "services/match_store/match_index.hpp"
#include "services/match_store/migration_journal.hpp"
#include "services/match_store/review_cache.hpp"
#include "services/match_store/storage_status.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/earlier_installs.hpp"

namespace tarnivel::match_store {

namespace fs = std::filesystem;

namespace {

// Something made ready for the database, and whose it is.
template <class T>
struct Item {
    std::string account_key;
    std::int64_t game_id;
    T content;
};
struct SourcedDocument {
    std::string source;
    CanonicalDocument document;
};
struct DatedArtifact {
    ArtifactRef ref;
    std::int64_t created_at;
};

struct LegacyData {
    std::string default_account{legacy_unbound_account};  // whose the files are that name nobody
    std::string history_source;
    std::vector<Item<MatchIndexEntry>> summaries;
    std::vector<Item<SourcedDocument>> documents;
    std::vector<Item<ReviewCacheEntry>> reviews;
    std::vector<Item<DerivedProduct>> products;
    std::vector<Item<DatedArtifact>> artifacts;
};

// The files of a recorded match, by the members of its session that name them.
struct RecordedFile {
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

class LegacyReader {
public:
    LegacyReader(const Scope& scope, MigrationReport& report, LegacyData& data)
        : scope_(scope), report_(report), data_(data) {}

    Result<> read_everything();

private:
    using Take = void (LegacyReader::*)(Json file, const fs::path& path);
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

    std::string account_of(const Json& record) const {
        return normalize_account_key(json_trimmed_string(record["accountKey"]), data_.default_account);
    }

    const Scope& scope_;
    MigrationReport& report_;
    LegacyData& data_;
    const std::int64_t started_at_ = system_clock().unix_ms();
};

bool is_there(const fs::path& path) {
    std::error_code error;
    return fs::exists(path, error);
}

Result<> LegacyReader::read_everything() {
    TRY(read_history());
    if (const auto folder = app_data_dir()) {
        TRY(read_each(list_json_files(*folder / "match_detail_cache"), &LegacyReader::take_match));
        TRY(read_each(list_json_files(*folder / "match_timeline_cache"), &LegacyReader::take_timeline));
        TRY(read_each(list_json_files_recursive(*folder / "postgame_review_cache_v1"), &LegacyReader::take_review));
        TRY(read_each(list_json_files_recursive(*folder / "postgame_popup_cache"), &LegacyReader::take_popup));
    }
    std::vector<fs::path> indexes;
    for (const fs::path& folder : settings::app_data_dir_candidates())
        if (const fs::path index = folder / "data/raw/recording_source_index.json"; is_there(index))
            indexes.push_back(index);
    return read_each(indexes, &LegacyReader::take_recordings);
}

Result<> LegacyReader::read_each(const std::vector<fs::path>& files, Take take) {
    for (const fs::path& path : files) {
        TRY(scope_.check());
        if (auto file = read(path)) (this->*take)(*std::move(file), path);
    }
    return {};
}

std::optional<Json> LegacyReader::read(const fs::path& path) {
    auto file = read_json_document(path);
    if (file) return *std::move(file);
    report_.add_error(path, file.error());
    return {};
}

// The first match list that there is counts; later candidates are of earlier builds.
Result<> LegacyReader::read_history() {
    report_.details.set("historyPath", {});
    report_.details.member("validation").set("historyDocumentHash", {});
    std::vector<fs::path> candidates = settings::legacy_match_history_paths();
    if (const auto folder = app_data_dir()) candidates.insert(candidates.begin(), *folder / "match_history.json");
    for (const fs::path& path : candidates) {
        TRY(scope_.check());
        const auto history = is_there(path) ? read(path) : std::nullopt;
        if (!history) continue;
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
    data_.products.push_back({data_.default_account, 0, history_meta_product(history)});
    report_.details.member("validation").set("historyDocumentHash", json_hash(history));
}

void LegacyReader::take_document(CanonicalKind kind, Json file, const fs::path& path) {
    const CachedDocument cached = cached_document(std::move(file), path);
    if (cached.game_id == 0 || cached.document.is_null()) {
        ++report_.skipped;
        return;
    }
    data_.documents.push_back({cached.account_key.empty() ? data_.default_account : cached.account_key,
                               cached.game_id,
                               {cached.source, CanonicalDocument(kind, cached.document)}});
}

void LegacyReader::take_review(Json file, const fs::path& path) {
    const std::int64_t game_id = json_i64_or_zero(file["gameId"]);
    const std::string_view tier = json_trimmed_string(file["tier"]);
    const std::string_view method = json_trimmed_string(file["analysisMethod"]);
    const Json& review = file["data"];
    if (game_id < 1 || tier.empty() || method.empty() || review.is_null()) {
        ++report_.skipped;
        return;
    }
    std::string input_hash(json_trimmed_string(file["inputHash"]));
    if (input_hash.empty()) input_hash = json_hash(review);
    // One that nobody could find again must not cost the player all the others.
    if (auto entry = review_cache_entry(tier, method, input_hash, review))
        data_.reviews.push_back({account_of(file), game_id, *std::move(entry)});
    else
        report_.add_error(path, entry.error());
}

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
    if (!index["sessions"].is_object()) ++report_.skipped;
    for (const auto& [name, session] : index["sessions"].members()) take_session(name, session);
}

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
    if (id.empty()) id = name;
    const std::int64_t ended_at = json_i64_or_zero(first_present_key(session, {"finishedAtUnixMs", "startedAtUnixMs"}));
    for (const auto& [member, kind, is_protected] : recorded_files)
        if (const auto path = json_trimmed_string(session[member]); !path.empty())
            data_.artifacts.push_back({account,
                                       game_id,
                                       {ArtifactRef(kind, fmt::format("{}:{}", id, member), path, "", is_protected),
                                        std::max(started_at_, ended_at)}});
}

class LegacyWriter {
public:
    LegacyWriter(Database& database, MigrationReport& report, LegacyData& data)
        : database_(database), report_(report), data_(data) {}

    Result<> write_everything();

private:
    Result<> forget_known();
    template <class T>
    Result<> forget_known(std::vector<Item<T>>& items, std::string_view statement,
                          const std::function<std::vector<SqlValue>(const T&)>& own_key);
    Result<> count_rows();

    Database& database_;
    MigrationReport& report_;
    LegacyData& data_;
};

Result<> LegacyWriter::write_everything() {
    TRY(forget_known());
    for (const auto& [account, game_id, entry] : data_.summaries)
        TRY(upsert_match_index(database_, account, data_.history_source, entry));
    for (const auto& [account, game_id, cached] : data_.documents)
        TRY(store_canonical_record(database_, account, game_id, cached.source, cached.document));
    for (const auto& [account, game_id, entry] : data_.reviews)
        TRY(store_review_cache_entry(database_, account, game_id, entry));
    for (const auto& [account, game_id, product] : data_.products)
        TRY(replace_derived_product(database_, account, game_id, product));
    for (const auto& [account, game_id, artifact] : data_.artifacts)
        TRY(insert_artifact_ref(database_, account, game_id, artifact.ref, artifact.created_at));

    const auto of_matches = std::ranges::count_if(data_.products, [](const auto& item) { return item.game_id != 0; });
    report_.imported =
        static_cast<std::int64_t>(data_.summaries.size() + data_.documents.size() + data_.reviews.size()) + of_matches;
    return count_rows();
}

// An import may come late, after one that failed: what was stored meanwhile is newer than every old file. Matches and
// timelines are merged by their sources anyway.
Result<> LegacyWriter::forget_known() {
    using Values = std::vector<SqlValue>;
    TRY(forget_known<MatchIndexEntry>(data_.summaries, "SELECT 1 FROM match_index WHERE account_key=? AND game_id=?",
                                      [](const auto&) { return Values(); }));
    TRY(forget_known<ReviewCacheEntry>(
        data_.reviews, "SELECT 1 FROM review_cache WHERE account_key=? AND game_id=? AND tier=? AND analysis_method=?",
        [](const auto& entry) {
            return Values{entry.tier, entry.method_key};
        }));
    return forget_known<DerivedProduct>(
        data_.products, "SELECT 1 FROM derived_products WHERE account_key=? AND game_id=? AND consumer=?",
        [](const auto& product) { return Values{product.consumer}; });
}

template <class T>
Result<> LegacyWriter::forget_known(std::vector<Item<T>>& items, std::string_view statement,
                                    const std::function<std::vector<SqlValue>(const T&)>& own_key) {
    std::vector<Item<T>> unknown;
    for (Item<T>& item : items) {
        std::vector<SqlValue> key = own_key(item.content);
        key.insert(key.begin(), {item.account_key, item.game_id});
        bool is_known = false;
        TRY(database_.each(statement, key, [&](const SqlRow&) {
            is_known = true;
            return false;
        }));
        if (!is_known)
            unknown.push_back(std::move(item));
        else if (item.game_id != 0)
            ++report_.skipped;
    }
    items = std::move(unknown);
    return {};
}

Result<> LegacyWriter::count_rows() {
    Json& validation = report_.details.member("validation");
    for (const auto& [name, table] :
         {std::pair("matchIndexCount", "match_index"), std::pair("canonicalMatchCount", "canonical_matches"),
          std::pair("canonicalTimelineCount", "canonical_timelines")})
        validation.set(name, TRY(count_table_rows(database_, table)));
    return {};
}

}

Result<> import_legacy_json(Database& database, const Scope& scope) {
    LegacyData data;
    return run_migration(
        database,
        {.id = legacy_import_id,
         .prepare = [&](MigrationReport& report) { return LegacyReader(scope, report, data).read_everything(); },
         .write = [&](MigrationReport& report) { return LegacyWriter(database, report, data).write_everything(); }});
}

bool legacy_files_taken_over() {
    auto database = open_match_data_hub_read_only();
    return database && std::ranges::all_of(std::array{legacy_import_id, timeline_backfill_id}, [&](auto id) {
               const auto entry = migration_status_entry(*database, id);
               return entry && (*entry)["status"].as_text() == "completed";
           });
}

}
