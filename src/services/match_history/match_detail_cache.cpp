#include "services/match_history/match_detail_cache.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/log.hpp"
#include "base/game/match_context.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/match_record.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/match_history/current_player.hpp"
#include "services/match_history/lcu_timeline_source.hpp"
#include "services/match_history/local_history.hpp"
#include "services/match_history/match_list_record.hpp"
#include "services/match_history/match_products.hpp"
#include "services/match_history/recorded_evidence.hpp"
#include "services/settings/earlier_installs.hpp"

namespace tarnivel::match_history {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::lcu"};

constexpr std::string_view cache_schema = "match_detail_cache_v2", context_schema = "match_context_v1";

// Stored with details, so they never change.
constexpr std::string_view own_cache_source = "tarnivel-detail-cache";
constexpr std::string_view legacy_cache_source = "legacy-electron-detail-cache";

std::optional<fs::path> detail_cache_file_path(std::int64_t game_id) {
    const auto folder = app_data_dir();
    if (game_id < 1 || !folder) return {};
    return *folder / "match_detail_cache" / fmt::format("{}.json", game_id);
}

bool has_detail(const Json& file) {
    return file["schemaVersion"] == cache_schema && file["matchContext"]["schemaVersion"] == context_schema &&
           file.contains("data") && !names_one_player(file["data"]);
}

std::optional<CanonicalRecord> read_own_file(std::int64_t game_id, std::string_view puuid) {
    const auto path = detail_cache_file_path(game_id);
    const auto file = path ? read_json(*path) : fail("no folder");
    if (!file) return {};
    const std::string_view account = json_trimmed_string((*file)["accountKey"]), player = trim(puuid);
    const bool is_others = !player.empty() && !account.empty() && !ascii_equal(player, account);
    if (is_others || !has_detail(*file)) {
        log::debug(target, "fetch-match-detail: stale detail cache ignored",
                   {{"game_id", game_id}, {"path", path->string()}});
        return {};
    }
    const std::string_view source = json_trimmed_string((*file)["source"]);
    return CanonicalRecord{(*file)["data"], std::string(source.empty() ? own_cache_source : source)};
}

std::optional<CanonicalRecord> read_legacy_files(std::int64_t game_id) {
    for (const fs::path& path : settings::legacy_match_detail_cache_dir(game_id)) {
        const auto file = read_json(path);
        if (!file) continue;
        if (has_detail(*file)) return CanonicalRecord{(*file)["data"], std::string(legacy_cache_source)};
        log::debug(target, "fetch-match-detail: stale legacy detail cache ignored",
                   {{"path", path.string()}, {"game_id", game_id}});
    }
    return {};
}

Result<> write_match_detail_cache(std::int64_t game_id, const Json& detail, std::string_view puuid,
                                  std::string_view source) {
    const auto stored = match_store::store_canonical_match(stored_account_key(puuid), game_id, source, detail);
    if (stored) return {};
    log::warn(target, "match data hub detail write failed; using legacy JSON fallback",
              {{"game_id", game_id}, {"err", stored.error().text()}});
    const auto path = detail_cache_file_path(game_id);
    if (!path) return {};
    return replace_file(*path, Json::object({{"accountKey", puuid},
                                             {"cachedAt", system_clock().unix_ms()},
                                             {"data", detail},
                                             {"gameId", game_id},
                                             {"matchContext", build_match_context_from_detail(detail, puuid, source)},
                                             {"schemaVersion", cache_schema},
                                             {"source", source}})
                                   .to_text());
}

void store_derived_products_from_cache(std::int64_t game_id, const Json& detail, std::string_view puuid) {
    const auto timeline = load_stored_timeline(game_id, puuid);
    store_match_products(game_id, detail, puuid, timeline ? &timeline->document : nullptr);
}

// From a source that is as good
bool is_stored_as_well(std::int64_t game_id, std::string_view puuid, std::string_view source) {
    const auto known = match_store::complete_match_source(stored_account_key(puuid), game_id);
    return known && !known->empty() &&
           match_store::source_authority_rank(*known) >= match_store::source_authority_rank(source);
}

}

std::optional<CanonicalRecord> lookup_match_detail_cache(std::int64_t game_id, std::string_view puuid) {
    if (game_id < 1) return {};
    const std::string account_key = stored_account_key(puuid);
    if (auto stored = match_store::read_canonical_match(account_key, game_id);
        stored && *stored && !names_one_player((*stored)->document))
        return *std::move(stored);
    if (auto cached = read_own_file(game_id, puuid)) return cached;
    if (auto cached = read_legacy_files(game_id)) return cached;
    return read_official_evidence_for_game(game_id, account_key, "detail");
}

void persist_match_detail(std::int64_t game_id, const Json& detail, std::string_view puuid, std::string_view source,
                          std::string_view context) {
    if (names_one_player(detail)) return;
    if (const auto written = write_match_detail_cache(game_id, detail, puuid, source); !written)
        log::warn(target, "fetch-match-detail: persist detail cache failed",
                  {{"game_id", game_id}, {"detail_context", context}, {"err", written.error().text()}});

    // Other people's matches are looked at too; they don't belong into the player's list.
    if (!trim(puuid).empty() && match_game_id(detail) >= 1 && find_match_participant(detail, puuid))
        if (const auto listed = list_match(puuid, source, build_local_match_record(detail, puuid)); !listed)
            log::warn(target, "fetch-match-detail: upsert match cache failed",
                      {{"game_id", game_id},
                       {"detail_context", context},
                       {"history_source", source},
                       {"err", listed.error().text()}});
    store_derived_products_from_cache(game_id, detail, puuid);
}

void persist_match_details_batch(std::span<const Json> details, std::string_view puuid, std::string_view source) {
    for (const Json& detail : details) {
        const std::int64_t game_id = match_game_id(detail);
        if (game_id < 1 || !detail["participants"].is_array() || !detail["participantIdentities"].is_array() ||
            names_one_player(detail) || is_stored_as_well(game_id, puuid, source))
            continue;
        if (const auto written = write_match_detail_cache(game_id, detail, puuid, source); !written)
            log::warn(target, "get-local-matches: detail cache persist failed",
                      {{"game_id", game_id}, {"err", written.error().text()}});
        store_derived_products_from_cache(game_id, detail, puuid);
    }
}

}
