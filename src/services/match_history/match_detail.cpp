#include "services/match_history/match_detail.hpp"
#include "base/core/log.hpp"
#include "base/game/lcu_sgp_summary.hpp"
#include "base/game/match_context.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/match_impact.hpp"
#include "base/game/match_record.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_data.hpp"
#include "services/lcu/client_http.hpp"
#include "services/lcu/sgp_credentials.hpp"
#include "services/match_history/current_player.hpp"
#include "services/match_history/lcu_sgp_detail.hpp"
#include "services/match_history/match_detail_cache.hpp"
#include "services/match_history/match_products.hpp"

namespace tarnivel::match_history {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::lcu"};

bool is_refusal(const lcu::SgpError& error) { return error.kind == lcu::SgpError::Kind::Unauthorized; }

// Where a detail was fetched, as pages, the database and the log call it.
struct Origin {
    std::string_view source, stored_as, context, message;
};
constexpr Origin authoritative{"sgp", "sgp-detail", "authoritative_sgp",
                               "fetch-match-detail: authoritative SGP success"};
constexpr Origin client{"lcu", "lcu-detail", "live_lcu", "fetch-match-detail: live success"};
constexpr Origin after_client{"sgp", "sgp-detail", "live_sgp", "fetch-match-detail: SGP fallback success"};
constexpr Origin after_renewal{"sgp", "sgp-detail", "refreshed_sgp",
                               "fetch-match-detail: refreshed SGP fallback success"};
constexpr Origin without_client{"sgp", "sgp-detail", "credentialless_sgp",
                                "fetch-match-detail: credentialless SGP success"};

// One detail on its way. Client and credentials are those of the beginning.
class DetailFetch {
public:
    DetailFetch(lcu::ClientLink& link, const Scope& scope, std::int64_t game_id)
        : link_(link),
          scope_(scope),
          game_id_(game_id),
          puuid_(resolve_current_puuid(link.bridge)),
          connection_(bridge::current_lcu_connection(link.bridge)),
          access_(lcu::current_sgp_access(link.bridge)) {}

    Result<MatchDetail> run() {
        note(log::Level::info, "fetch-match-detail: begin");
        auto cached = lookup_match_detail_cache(game_id_, puuid_);
        if (cached && ascii_lower(cached->source).contains("sgp")) {
            note(log::Level::info, "fetch-match-detail: cache hit", "source", cached->source);
            return stored(*std::move(cached), {});
        }
        if (cached)
            note(log::Level::debug, "fetch-match-detail: lower-authority cache held for fallback", "source",
                 cached->source);

        auto summary = fetch_authoritative_sgp_detail(link_, scope_, puuid_, game_id_);
        if (summary && *summary) return fetched(**std::move(summary), authoritative);
        TRY(scope_.check());
        if (!summary)
            note(log::Level::warn, "fetch-match-detail: preferred SGP unavailable; falling back", "err",
                 lcu::describe_sgp_error(summary.error()));

        // A finished match doesn't change, so a copy is as good as what the client would tell.
        if (cached) {
            note(log::Level::info, "fetch-match-detail: using lower-authority immutable cache", "source",
                 cached->source);
            return stored(*std::move(cached), "SGP unavailable; reused cached official detail");
        }
        if (connection_) return from_client();
        if (access_) return without_any_client();
        note(log::Level::warn, "fetch-match-detail: no detail source available");
        return fail("match detail source unavailable");
    }

private:
    Result<MatchDetail> from_client() {
        auto detail = lcu::lcu_get_json(scope_, *link_.http, *connection_, lcu::resource::game_detail(game_id_));
        if (detail) return fetched(*std::move(detail), client);
        TRY(scope_.check());
        const std::string error = detail.error().text();
        note(log::Level::warn, "fetch-match-detail: LCU detail fetch failed", "err", error);
        return in_place_of_client(error);
    }

    Result<MatchDetail> in_place_of_client(const std::string& client_error) {
        const auto failed = [&](std::string_view message, std::string_view reason, std::string_view error) {
            note(log::Level::warn, message, "err", error);
            return fail(fmt::format("LCU detail fetch failed: {}; {}{}", client_error, reason, error));
        };
        if (!access_)
            return failed("fetch-match-detail: SGP unavailable after LCU failure",
                          "SGP entitlements token or server id not available", "");
        auto summary = fetch_sgp_game_detail(link_, scope_, *access_, game_id_);
        if (summary) return fetched(*std::move(summary), after_client, client_error);
        TRY(scope_.check());
        if (!is_refusal(summary.error()))
            return failed("fetch-match-detail: SGP fallback failed",
                          "SGP fallback failed: ", lcu::describe_sgp_error(summary.error()));

        note(log::Level::warn, "fetch-match-detail: SGP unauthorized, refreshing token");
        const auto renewed = lcu::renew_sgp_access(link_, scope_, *connection_, *access_);
        if (!renewed)
            return failed("fetch-match-detail: SGP token refresh failed", "SGP entitlements token refresh failed", "");
        summary = fetch_sgp_game_detail(link_, scope_, renewed->access, game_id_);
        if (summary) return fetched(*std::move(summary), after_renewal, client_error);
        return failed("fetch-match-detail: refreshed SGP fallback failed",
                      "SGP fallback after token refresh failed: ", lcu::describe_sgp_error(summary.error()));
    }

    Result<MatchDetail> without_any_client() {
        auto summary = fetch_sgp_game_detail(link_, scope_, *access_, game_id_);
        if (summary) return fetched(*std::move(summary), without_client, "LCU credentials unavailable");
        TRY(scope_.check());
        if (is_refusal(summary.error())) {
            note(log::Level::warn, "fetch-match-detail: no credentials available for token refresh");
            return fail(
                "LCU credentials unavailable; SGP token expired and no LCU credentials are available for refresh");
        }
        const std::string error = lcu::describe_sgp_error(summary.error());
        note(log::Level::warn, "fetch-match-detail: credentialless SGP failed", "err", error);
        return fail("LCU credentials unavailable; SGP fallback failed: " + error);
    }

    MatchDetail fetched(Json document, const Origin& origin, std::optional<std::string> warning = {}) {
        if (origin.source == "sgp")
            if (auto normalized = normalize_sgp_game_summary(document)) document = *std::move(normalized);
        persist_match_detail(game_id_, document, puuid_, origin.stored_as, origin.context);
        note(log::Level::info, origin.message, "source", origin.source);
        return {.detail = std::move(document),
                .source = std::string(origin.source),
                .puuid = puuid_,
                .warning = std::move(warning)};
    }

    MatchDetail stored(CanonicalRecord record, std::optional<std::string> warning) {
        return {.detail = std::move(record.document),
                .source = std::move(record.source),
                .puuid = puuid_,
                .from_cache = true,
                .warning = std::move(warning)};
    }

    void note(log::Level level, std::string_view message) const {
        log::write(level, target, message, {{"game_id", game_id_}});
    }
    void note(log::Level level, std::string_view message, std::string_view key, std::string_view value) const {
        if (value.empty()) return note(level, message);
        log::write(level, target, message, {{"game_id", game_id_}, {key, value}});
    }

    lcu::ClientLink& link_;
    const Scope& scope_;
    const std::int64_t game_id_;
    const std::string puuid_;
    const std::optional<lcu::LcuConnection> connection_;
    const std::optional<lcu::SgpAccess> access_;
};

}

Result<MatchDetail> fetch_match_detail(lcu::ClientLink& link, const Scope& scope, std::int64_t game_id) {
    return DetailFetch(link, scope, game_id).run();
}

lcu::SgpResult<std::optional<Json>> fetch_authoritative_sgp_detail(lcu::ClientLink& link, const Scope& scope,
                                                                   std::string_view puuid, std::int64_t game_id) {
    lcu::recover_sgp_tokens(link, scope);
    const auto access = lcu::current_sgp_access(link.bridge);
    if (!access) return std::nullopt;
    const auto connection = bridge::current_lcu_connection(link.bridge);
    auto summary = fetch_sgp_game_detail(link, scope, *access, game_id);
    if (summary || !connection || !is_refusal(summary.error())) return summary;

    const auto is_same_account = [&] {
        return json_trimmed_string(lcu::current_summoner(link.bridge)["puuid"]) == puuid;
    };
    if (!is_same_account()) return std::nullopt;
    const auto renewed = lcu::renew_sgp_access(link, scope, *connection, *access);
    if (!is_same_account()) return std::nullopt;
    if (!renewed) return summary;
    return fetch_sgp_game_detail(link, scope, renewed->access, game_id);
}

Json attach_match_impact(MatchDetail match) {
    const std::int64_t game_id = match_game_id(match.detail);
    const auto timeline = game_id >= 1 ? load_stored_timeline(game_id, match.puuid) : std::nullopt;
    Json context = build_match_context_from_detail(match.detail, match.puuid, match.source);
    Json scorecard = score_match_impact(match.detail, timeline ? &timeline->document : nullptr);
    Json game = match.detail;
    return Json::object({{"success", true},
                         {"game", std::move(game)},
                         {"data", std::move(match.detail)},
                         {"matchContext", std::move(context)},
                         {"matchImpactScorecard", std::move(scorecard)},
                         {"cache", match.from_cache},
                         {"source", match.source},
                         {"warning", match.warning}});
}

Result<FetchedTimeline> fetch_match_timeline(lcu::ClientLink& link, const Scope& scope, std::int64_t game_id) {
    FetchedTimeline fetched = TRY(fetch_timeline_from_sources(link, scope, game_id));
    const std::string puuid = resolve_current_puuid(link.bridge);
    if (const auto match = lookup_match_detail_cache(game_id, puuid))
        store_match_products(game_id, match->document, puuid, &fetched.timeline);
    return fetched;
}

}
