#include "services/match_history/local_history.hpp"
#include <algorithm>
#include <atomic>
#include <unordered_map>
#include "base/core/atomic_file.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/match_order.hpp"
#include "base/game/match_queues.hpp"
#include "base/game/match_record.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/match_history/match_list_record.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/earlier_installs.hpp"

namespace tarnivel::match_history {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::lcu"};

// How a list is labelled that doesn't say itself where it came from.
constexpr std::string_view database_source = "match-data-hub", file_source = "match-history-file",
                           earlier_source = "legacy-electron-store";

constexpr std::uint64_t fresh_ms = 60'000;
constexpr std::size_t default_enrich_limit = 20, largest_enrich_limit = 200;

std::atomic<std::uint64_t> revision = 0;

// --- Documents ---

LocalMatchHistory read_history(Json document, std::string_view default_source) {
    LocalMatchHistory history;
    history.puuid = json_trimmed_string(document["puuid"]);
    const std::string_view source = json_trimmed_string(document["source"]);
    history.source = source.empty() ? default_source : source;
    history.last_sync_time = std::max<std::int64_t>(lenient_i64(document["lastSyncTime"]), 0);
    history.scanned_matches = lenient_i64(document["scannedMatches"]);
    if (document["duoPartners"].is_array()) history.duo_partners = std::move(document.member("duoPartners"));
    history.matches = document.member("matches").take_items();
    if (history.scanned_matches < 1) history.scanned_matches = static_cast<std::int64_t>(history.matches.size());
    return history;
}

// One match without an id would keep all others from being stored.
Json history_document(const LocalMatchHistory& history) {
    Json::Items matches = history.matches;
    std::erase_if(matches, [](const Json& match) { return match_store::json_record_game_id(match) < 1; });
    return Json::object({{"version", 1},
                         {"puuid", history.puuid},
                         {"lastSyncTime", history.last_sync_time},
                         {"source", history.source},
                         {"scannedMatches", history.scanned_matches},
                         {"duoPartners", history.duo_partners},
                         {"matches", std::move(matches)}});
}

const Json* find_match(std::span<const Json> matches, std::int64_t game_id) {
    const auto found = std::ranges::find(matches, game_id, listed_game_id);
    return found == matches.end() ? nullptr : &*found;
}

// --- Files ---

std::optional<fs::path> match_history_file_path() {
    const auto folder = app_data_dir();
    return folder ? std::optional(*folder / "match_history.json") : std::nullopt;
}

// A file holds one account's list; another account's is none, nor is nobody's that of a player who isn't known yet.
std::optional<LocalMatchHistory> read_history_file(const fs::path& path, std::string_view puuid,
                                                   std::string_view default_source) {
    if (puuid.empty()) return {};
    auto document = read_json(path);
    if (!document || json_trimmed_string((*document)["puuid"]) != puuid) return {};
    return read_history(*std::move(document), default_source);
}

std::optional<LocalMatchHistory> read_own_file(std::string_view puuid) {
    const auto path = match_history_file_path();
    return path ? read_history_file(*path, puuid, file_source) : std::nullopt;
}

Result<> write_own_file(const LocalMatchHistory& history, const Error& database_error) {
    log::warn(target, "match data hub history write failed; using legacy JSON fallback",
              {{"err", database_error.text()}});
    const auto path = match_history_file_path();
    if (!path) return std::unexpected(database_error);
    return replace_file(*path, history_document(history).to_text());
}

// The members of the list are those that say when it was synced last.
Result<> renew_own_file(LocalMatchHistory list, std::span<const match_store::ToldMatch> told,
                        const Error& database_error) {
    if (auto stored = read_own_file(list.puuid)) {
        if (list.last_sync_time < 1)
            std::swap(list, *stored);
        else
            list.matches = std::move(stored->matches);
    }
    for (const match_store::ToldMatch& match : told) {
        const Json* known = find_match(list.matches, listed_game_id(match.summary));
        Json renewed = match_store::renewed_summary(match, known);
        if (known)
            list.matches[static_cast<std::size_t>(known - list.matches.data())] = std::move(renewed);
        else
            list.matches.push_back(std::move(renewed));
    }
    std::ranges::stable_sort(list.matches, newest_match_first_by_id_keys);
    return write_own_file(list, database_error);
}

// The list of an earlier release is taken over the first time that it is shown.
std::optional<LocalMatchHistory> take_over_earlier_list(std::string_view puuid) {
    for (const fs::path& path : settings::legacy_match_history_paths()) {
        auto history = read_history_file(path, puuid, earlier_source);
        if (!history || history->matches.empty()) continue;
        if (const auto stored = persist_local_history(*history); !stored)
            log::warn(target, "get-local-matches: legacy cache seed persist failed",
                      {{"path", path.string()}, {"err", stored.error().text()}});
        leave_out_unlisted(history->matches);
        return history;
    }
    return {};
}

// The details of any match that he looked at are kept, whatever was played.
bool is_listed(const Json& match) { return is_standard_or_listed_queue(match, mayhem_queues); }

// Of thousands of matches a page shows twenty. Whether one of the others counts as a sample is remembered for as long
// as its row stays as it is.
struct KnownRows {
    struct Row {
        std::int64_t stored_at = -1;
        std::optional<bool> is_sample;  // none: damaged, or not listed
    };
    std::string account_key;
    std::unordered_map<std::int64_t, Row> rows;
};
Guarded<KnownRows> known_rows;

// The stored list, of which only the matches of that page are whole, and the newest, which decide whether the list is
// due. In place of each other one stands a match that counts like it.
std::optional<LocalMatchHistory> read_stored_part(std::string_view puuid, HistoryPage page) {
    static const Json sample = Json::object({{"queueId", 420}}), other = Json::object({{"queueId", mayhem_queues[0]}});
    puuid = trim(puuid);
    if (puuid.empty()) return {};
    const std::string account_key = settings::account_key_for_puuid(puuid);
    KnownRows known = known_rows.copy();
    if (known.account_key != account_key) known = {account_key, {}};

    Json::Items matches;
    std::size_t samples = 0;
    const std::size_t deciding = timeline_enrich_limit();
    auto document = match_store::read_match_rows(account_key, [&](const match_store::ListedRow& row) {
        KnownRows::Row& about = known.rows[row.game_id];
        const bool is_known = about.stored_at == row.stored_at;
        if (is_known && !about.is_sample) return;
        const bool is_wanted = samples < deciding || matches.size() / page.size == page.number - 1;
        std::optional<Json> summary;
        if (is_wanted || !is_known) {
            summary = row.summary();
            about = {row.stored_at,
                     summary && is_listed(*summary) ? std::optional(is_gpi_sample(*summary)) : std::nullopt};
        }
        if (!about.is_sample) return;
        samples += *about.is_sample;
        matches.push_back(is_wanted ? *std::move(summary) : *about.is_sample ? sample : other);
    });
    *known_rows.lock() = std::move(known);
    if (!document || !*document) {
        auto history = read_own_file(puuid);
        if (history) leave_out_unlisted(history->matches);
        return history;
    }
    LocalMatchHistory history = read_history(**std::move(document), database_source);
    history.scanned_matches = static_cast<std::int64_t>(matches.size());
    history.matches = std::move(matches);
    return history;
}

}

Json build_local_matches_page(const LocalMatchHistory& history, HistoryPage page) {
    const std::uint64_t total = history.matches.size();
    const std::uint64_t before = page.number - 1;
    const std::uint64_t begin = before > total / page.size ? total : std::min(before * page.size, total);
    const std::uint64_t end = begin + std::min(page.size, total - begin);
    const auto row = [&](std::uint64_t index) { return history.matches.begin() + static_cast<std::ptrdiff_t>(index); };
    return Json::object({{"matches", Json::Items(row(begin), row(end))},
                         {"total", total},
                         {"page", page.number},
                         {"pageSize", page.size},
                         {"totalPages", (total + page.size - 1) / page.size},
                         {"lastSyncTime", history.last_sync_time},
                         {"puuid", history.puuid},
                         {"seasonKey", ""},
                         {"duoPartners", history.duo_partners},
                         {"source", history.source},
                         {"scannedMatches", history.scanned_matches},
                         {"candidateCount", total},
                         {"gpiSampleCount", count_gpi_samples(history.matches)},
                         {"backgroundRefreshInProgress", false},
                         {"syncStatus", "ready"}});
}

void leave_out_unlisted(Json::Items& matches) {
    std::erase_if(matches, [](const Json& match) { return !is_listed(match); });
}

void set_local_matches_sync_status(Json& list_page, std::string_view status, bool refreshing) {
    list_page.set("syncStatus", status);
    list_page.set("backgroundRefreshInProgress", refreshing);
}

std::optional<LocalMatchHistory> load_stored_history(std::string_view puuid) {
    puuid = trim(puuid);
    if (puuid.empty()) return {};
    auto document = match_store::read_local_match_index(settings::account_key_for_puuid(puuid));
    if (document && *document) return read_history(**std::move(document), database_source);
    return read_own_file(puuid);
}

std::optional<CachedMatches> read_cached_local_matches(std::string_view puuid, HistoryPage page, HistoryRows rows,
                                                       std::uint64_t now_ms) {
    auto history = read_stored_part(puuid, page);
    if (!history) history = take_over_earlier_list(trim(puuid));
    if (!history || history->matches.empty()) return {};
    CachedMatches cached{build_local_matches_page(*history, page), local_history_refresh_due(*history, now_ms)};
    if (rows == HistoryRows::completed)
        for (Json& row : cached.page.member("matches").items()) row = enrich_local_match_entry(row, history->puuid);
    return cached;
}

Json read_offline_local_matches(const std::optional<match_store::LastConnectedAccount>& account, HistoryPage page) {
    LocalMatchHistory nothing{.puuid = account ? account->puuid : "", .source = "cache-miss"};
    if (!account) {
        Json list_page = build_local_matches_page(nothing, page);
        set_local_matches_sync_status(list_page, "offline-no-account", false);
        return list_page;
    }
    const auto history = read_stored_part(account->puuid, page);
    Json list_page = build_local_matches_page(history && !history->matches.empty() ? *history : nothing, page);
    list_page.set("offlineAccount", account->profile);
    set_local_matches_sync_status(list_page, "offline-cache", false);
    return list_page;
}

Result<> persist_local_history(const LocalMatchHistory& history) {
    auto stored = match_store::store_match_history_page(settings::account_key_for_puuid(history.puuid),
                                                        history_document(history));
    if (!stored) stored = write_own_file(history, stored.error());
    if (stored) ++revision;
    return stored;
}

Result<> renew_stored_history(const LocalMatchHistory& list, std::span<const match_store::ToldMatch> told) {
    auto stored =
        match_store::renew_match_history(settings::account_key_for_puuid(list.puuid), history_document(list), told);
    if (!stored) stored = renew_own_file(list, told, stored.error());
    if (stored) ++revision;
    return stored;
}

Result<> list_match(std::string_view puuid, std::string_view source, const Json& record) {
    puuid = trim(puuid);
    const std::string label = fmt::format("{}+detail-upsert", source);
    auto stored = match_store::store_match_summary(settings::account_key_for_puuid(puuid), label, record);
    if (!stored) {
        const match_store::ToldMatch told[] = {{record}};
        stored = renew_own_file({.puuid = std::string(puuid), .source = label}, told, stored.error());
    }
    if (stored) ++revision;
    return stored;
}

Result<> add_to_stored_matches(std::string_view puuid, std::span<const Json> additions) {
    TRY(match_store::complete_match_summaries(settings::account_key_for_puuid(puuid), additions));
    ++revision;
    return {};
}

std::uint64_t history_revision() { return revision; }

bool local_history_refresh_due(const LocalMatchHistory& history, std::uint64_t now_ms) {
    return history_needs_timeline_enrichment(history) || !is_freshly_synced(history, now_ms);
}

bool is_freshly_synced(const LocalMatchHistory& history, std::uint64_t now_ms) {
    return history.last_sync_time >= 1 &&
           !has_passed(static_cast<std::uint64_t>(history.last_sync_time), now_ms, fresh_ms);
}

bool history_needs_timeline_enrichment(const LocalMatchHistory& history) {
    return !matches_without_analysis(history).empty();
}

std::vector<std::size_t> matches_without_analysis(const LocalMatchHistory& history) {
    std::vector<std::size_t> found;
    std::size_t samples = 0;
    const std::size_t limit = timeline_enrich_limit();
    for (std::size_t place = 0; place < history.matches.size() && samples < limit; ++place) {
        const Json& match = history.matches[place];
        samples += is_gpi_sample(match);
        if (needs_timeline_analysis(match)) found.push_back(place);
    }
    return found;
}

std::size_t timeline_enrich_limit() {
    auto value = env("TARNIVEL_GPI_BACKGROUND_TIMELINE_ENRICH_LIMIT");
    if (!value) value = env("DOVRANE_GPI_BACKGROUND_TIMELINE_ENRICH_LIMIT");
    const auto number = value ? parse_u64(trim(*value)) : std::nullopt;
    return std::min<std::uint64_t>(number.value_or(default_enrich_limit), largest_enrich_limit);
}

std::optional<Json> find_stored_match_record(std::int64_t game_id) {
    if (game_id < 1) return {};
    if (auto stored = match_store::read_match_summary_any_account(game_id); stored && *stored)
        return *std::move(stored);
    std::vector<fs::path> files = settings::legacy_match_history_paths();
    if (auto own = match_history_file_path()) files.insert(files.begin(), *std::move(own));
    for (const fs::path& file : files) {
        const auto document = read_json(file);
        if (!document) continue;
        if (const Json* match = find_match((*document)["matches"].items(), game_id)) return *match;
    }
    return {};
}

}
