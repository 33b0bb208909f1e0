#include "services/match_history/lcu_timeline_source.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/log.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/match_record.hpp"
#include "base/game/timeline/gpi_timeline_analysis.hpp"
#include "base/game/timeline/lcu_sgp_timeline.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_http.hpp"
#include "services/lcu/lcu_sgp_circuit.hpp"
#include "services/lcu/sgp_credentials.hpp"
#include "services/match_history/current_player.hpp"
#include "services/match_history/match_products.hpp"
#include "services/match_history/recorded_evidence.hpp"
#include "services/settings/earlier_installs.hpp"

namespace tarnivel::match_history {

using match_store::CanonicalRecord;

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::lcu_timeline_source"};

// Stored with every timeline, so they never change.
constexpr std::string_view own_cache_source = "tarnivel-timeline-cache";
constexpr std::string_view legacy_cache_source = "legacy-electron-timeline-cache";

bool has_frames(const Json& timeline) { return !timeline["frames"].items().empty(); }

// --- Cache files ---

std::optional<fs::path> timeline_cache_file_path(std::int64_t game_id) {
    const auto folder = app_data_dir();
    if (game_id < 1 || !folder) return {};
    return *folder / "match_timeline_cache" / fmt::format("{}.json", game_id);
}

// The file holds the timeline itself, or it under "data".
std::optional<CanonicalRecord> extract_cached_timeline(const Json& file, std::string_view default_source) {
    const Json& timeline = file["frames"].is_array() ? file : file["data"];
    if (!has_frames(timeline)) return {};
    const std::string_view source = json_trimmed_string(file["source"]);
    return CanonicalRecord{timeline, std::string(source.empty() ? default_source : source)};
}

std::optional<CanonicalRecord> read_cache_file(const fs::path& path, std::int64_t game_id, std::string_view source) {
    const auto file = read_json(path);
    if (!file) return {};
    auto cached = extract_cached_timeline(*file, source);
    if (!cached) log::warn(target, "stale timeline cache ignored", {{"game_id", game_id}, {"path", path.string()}});
    return cached;
}

std::optional<CanonicalRecord> read_cached_timeline_fallback(std::int64_t game_id) {
    if (const auto path = timeline_cache_file_path(game_id))
        if (auto cached = read_cache_file(*path, game_id, own_cache_source)) return cached;
    for (const fs::path& path : settings::legacy_match_timeline_cache_dir(game_id))
        if (auto cached = read_cache_file(path, game_id, legacy_cache_source)) return cached;
    return {};
}

// --- Services ---

// One timeline on its way, and what went wrong so far.
class TimelineFetch {
public:
    TimelineFetch(lcu::ClientLink& link, const Scope& scope, std::int64_t game_id)
        : link_(link),
          scope_(scope),
          game_id_(game_id),
          account_key_(stored_account_key(resolve_current_puuid(link.bridge))),
          connection_(bridge::current_lcu_connection(link.bridge)) {}

    Result<FetchedTimeline> run() {
        if (auto stored = match_store::read_canonical_timeline(account_key_, game_id_); stored && *stored)
            return FetchedTimeline{std::move((*stored)->document), std::move((*stored)->source), true, {}};
        if (auto cached = read_cached_timeline_fallback(game_id_)) {
            store(cached->document, cached->source);
            return FetchedTimeline{std::move(cached->document), std::move(cached->source), true, {}};
        }
        if (auto timeline = from_sgp()) return fetched(std::move(*timeline), "sgp");
        if (auto timeline = from_client()) return fetched(std::move(*timeline), "lcu");
        TRY(scope_.check());
        return fail(first_failure_.value_or("match_timeline_unavailable"));
    }

private:
    std::optional<Json> from_sgp() {
        if (lcu::sgp_circuit_open(link_)) return failed(lcu::sgp_circuit_open_error);
        const auto access = lcu::current_sgp_access(link_.bridge);
        if (!access) return {};
        (void)link_.sgp_servers.refresh_sgp_runtime_config(scope_, *link_.http);  // the known list does too
        const auto document = ask_sgp(*access);
        if (!document) {
            if (!scope_.check()) return {};  // given up: that says nothing about the service
            const std::string error = document.error().text();
            lcu::record_sgp_failure(link_, "timeline", error);
            log::warn(target, "SGP timeline request failed", {{"game_id", game_id_}, {"err", error}});
            return failed(error);
        }
        lcu::reset_sgp_circuit(link_);
        Json timeline = normalize_sgp_timeline(*document);
        if (!has_frames(timeline)) return failed("sgp_timeline_frames_unavailable");
        return timeline;
    }

    // Once more with a new token, if that was what the service didn't like.
    Result<Json> ask_sgp(const lcu::SgpAccess& access) {
        const auto ask = [&](const lcu::SgpAccess& with) {
            return lcu::fetch_sgp_match_detail(link_, scope_, with, game_id_);
        };
        auto answer = ask(access);
        if (!answer && answer.error().kind == lcu::SgpError::Kind::Unauthorized) {
            if (!connection_) return fail("sgp_timeline_unauthorized_without_lcu_credentials");
            log::info(target, "SGP answered 401; asking for new tokens", {{"game_id", game_id_}});
            const lcu::RenewedSgpAccess renewed = TRY(lcu::renew_sgp_access(link_, scope_, *connection_, access));
            answer = ask(renewed.access);
        }
        if (!answer) return fail(lcu::describe_sgp_error(answer.error()));
        return *std::move(answer);
    }

    std::optional<Json> from_client() {
        if (!connection_ || !scope_.check()) return {};
        const std::string path = fmt::format("/lol-match-history/v1/game-timelines/{}", game_id_);
        auto timeline = lcu::lcu_get_json(scope_, *link_.http, *connection_, path);
        if (!timeline && !scope_.check()) return {};
        if (!timeline) {
            log::warn(target, "LCU timeline request failed", {{"game_id", game_id_}, {"err", timeline.error().text()}});
            return failed(timeline.error().text());
        }
        if (!has_frames(*timeline)) return failed("lcu_timeline_frames_unavailable");
        return *std::move(timeline);
    }

    std::nullopt_t failed(std::string_view error) {
        if (!first_failure_) first_failure_ = error;
        return std::nullopt;
    }

    FetchedTimeline fetched(Json timeline, std::string source) {
        store(timeline, source);
        return {std::move(timeline), std::move(source), false, first_failure_};
    }

    // What can't be stored is still an answer.
    void store(const Json& timeline, std::string_view source) {
        if (const auto stored = persist_fetched_timeline(timeline, source); !stored)
            log::warn(target, "timeline not stored",
                      {{"game_id", game_id_}, {"source", source}, {"err", stored.error().text()}});
    }

    Result<> persist_fetched_timeline(const Json& timeline, std::string_view source) {
        const auto stored = match_store::store_canonical_timeline(account_key_, game_id_, source, timeline);
        if (stored) return {};
        log::warn(target, "match data hub timeline write failed; using legacy JSON fallback",
                  {{"game_id", game_id_}, {"err", stored.error().text()}});
        const auto path = timeline_cache_file_path(game_id_);
        if (!path) return {};
        return replace_json(
            *path, Json::object({{"cachedAt", scope_.clock().unix_ms()}, {"data", timeline}, {"source", source}}));
    }

    lcu::ClientLink& link_;
    const Scope& scope_;
    const std::int64_t game_id_;
    const std::string account_key_;
    const std::optional<lcu::LcuConnection> connection_;
    std::optional<std::string> first_failure_;
};

}

Result<FetchedTimeline> fetch_timeline_from_sources(lcu::ClientLink& link, const Scope& scope, std::int64_t game_id) {
    if (game_id < 1) return fail("invalid_game_id");
    return TimelineFetch(link, scope, game_id).run();
}

std::optional<CanonicalRecord> load_stored_timeline(std::int64_t game_id, std::string_view puuid) {
    const std::string account_key = stored_account_key(puuid);
    if (auto stored = match_store::read_canonical_timeline(account_key, game_id); stored && *stored)
        return *std::move(stored);
    if (auto cached = read_cached_timeline_fallback(game_id)) return cached;
    return read_official_evidence_for_game(game_id, account_key, "timeline");
}

Json fetch_timeline_with_sgp_refresh(lcu::ClientLink& link, const Scope& scope, const Json& entry, const Json& detail,
                                     std::string_view puuid) {
    const auto in_game = [&] { return is_loading_or_playing(bridge::current_gameflow_phase(link.bridge)); };
    const std::int64_t game_id = listed_game_id(entry);
    if (in_game() || game_id < 1) return entry;
    const auto fetched = fetch_timeline_from_sources(link, scope, game_id);
    if (in_game()) return entry;
    if (fetched) {
        store_match_products(game_id, detail, puuid, &fetched->timeline);
        return build_gpi_timeline_analysis(entry, detail, fetched->timeline, fetched->source, puuid);
    }
    Json without = entry;
    if (!without.is_object()) return without;
    without.set("combatTimelineAvailable", false);
    without.set("combatTimelineSource", nullptr);
    without.set("combatBreakdown",
                Json::object({{"available", false}, {"reason", fetched.error().text()}, {"source", nullptr}}));
    return without;
}

}
