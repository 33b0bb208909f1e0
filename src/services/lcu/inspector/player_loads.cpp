/*
 * Loads one player in three pieces, the profile, the ranked stats and the match history, and
 * caches the outcome. A load asks SGP for the pieces first and the League client for those still
 * missing, then builds one result from whatever was found. After each round it checks that the
 * inspector session still matches, and otherwise gives a superseded result, which is not cached.
 * Failed requests are logged and leave their piece empty, so callers see gaps in the coverage
 * instead of errors.
 */
#include "services/lcu/inspector/player_loads.hpp"
#include <array>
#include "base/core/log.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_http.hpp"
#include "services/lcu/concurrent_requests.hpp"
#include "services/lcu/inspector/recent_games.hpp"

namespace tarnivel::lcu {

namespace {

constexpr log::Target target{"tarnivel_app_lib::lcu::inspector"};

// The values index pieces_ and both message arrays, so their order must agree. A new piece also
// needs its own branch in ask_sgp and ask_client, where whatever is neither profile nor ranked is
// taken for history.
enum Piece : std::size_t { profile, ranked, history, piece_count };

constexpr std::array<std::string_view, piece_count> sgp_failures{"inspector: SGP summoner request failed",
                                                                 "inspector: SGP ranked request failed",
                                                                 "inspector: SGP history request failed"};
constexpr std::array<std::string_view, piece_count> client_failures{"inspector: LCU summoner fallback failed",
                                                                    "inspector: LCU ranked fallback failed",
                                                                    "inspector: LCU history fallback failed"};

// The source doubles as the mark of success: a null value with a source counts as found, and a
// value without one as missing.
struct Found {
    Json value;
    std::string_view source;  // empty: nothing found
    explicit operator bool() const { return !source.empty(); }
};
using Pieces = std::array<Found, piece_count>;

// Holds references to its arguments and so must not outlive them. It serves a single run, since
// pieces_ is filled step by step and not reset.
class PlayerLoad {
public:
    PlayerLoad(ClientLink& link, const Scope& scope, const bridge::InspectorSession& session,
               const InspectorSources& sources, const std::string& puuid)
        : link_(link), scope_(scope), session_(session), sources_(sources), puuid_(puuid) {}

    LoadedPlayer run() {
        ask_for_all([this](std::size_t piece) { return ask_sgp(piece); }, sources_.sgp.has_value());
        // A summoner without a usable name is dropped, so that the client is asked for the profile
        // too. Otherwise the piece would count as found while the identity stayed null.
        if (pieces_[profile] && build_player_identity(pieces_[profile].value).is_null()) pieces_[profile] = {};
        // Once the session has changed, ask_for_all skips requests, so a gap may mean that nobody
        // asked. A result built from such gaps would wrongly report the player as unknown.
        if (!is_current()) return superseded_player_result(now_ms());
        ask_for_all([this](std::size_t piece) { return ask_client(piece); }, sources_.client.has_value());
        if (!is_current()) return superseded_player_result(now_ms());
        return result();
    }

private:
    std::uint64_t now_ms() const { return link_.bridge.clock().unix_ms_u64(); }
    bool is_current() const { return bridge::inspector_session_matches(link_.bridge, session_); }

    // Those that are still missing, at once
    template <class Ask>
    void ask_for_all(Ask ask, bool possible) {
        // Also guards the optionals that ask_sgp and ask_client dereference without a test.
        if (!possible) return;
        // Each task writes just its own element of pieces_, so the array needs no lock. The caller
        // reads it right afterwards and relies on the tasks having ended by then.
        run_together(link_.tasks, "inspector request", piece_count, [&](std::size_t piece) {
            if (pieces_[piece]) return;
            // The permit is held until the lambda ends and so covers the whole request. The
            // session is checked after getting it, so that a load that went stale in the meantime
            // sends nothing.
            const auto permit = link_.inspector.requests.acquire(scope_);
            if (permit && is_current()) pieces_[piece] = ask(piece);
        });
    }

    Found ask_sgp(std::size_t piece) {
        auto answer = piece == profile  ? fetch_sgp_summoner(link_, scope_, *sources_.sgp, puuid_)
                      : piece == ranked ? fetch_sgp_ranked_stats(link_, scope_, *sources_.sgp, puuid_)
                                        : fetch_sgp_match_history(link_, scope_, *sources_.sgp, puuid_,
                                                                  {.start = 0, .count = session_.history_count});
        if (!answer) {
            log::debug(target, sgp_failures[piece], {{"err", describe_sgp_error(answer.error())}});
            return {};
        }
        if (piece != profile) return {*std::move(answer), "sgp"};
        // The summoner answer is a list, of which the first entry counts. An empty list leaves the
        // profile missing, just as an error does.
        auto players = answer->take_items();
        return players.empty() ? Found() : Found{std::move(players.front()), "sgp"};
    }

    Found ask_client(std::size_t piece) {
        // The client's history is asked for by first and last index, that of SGP by start and
        // count: 20 games are 0 to 19 here.
        const std::string path = piece == profile  ? resource::summoner_of(puuid_)
                                 : piece == ranked ? resource::ranked_stats_of(puuid_)
                                                   : resource::matches_of(puuid_, 0, session_.history_count - 1);
        auto answer = lcu_get_json(scope_, *link_.http, *sources_.client, path);
        if (answer) return {*std::move(answer), "lcu"};
        log::debug(target, client_failures[piece], {{"err", answer.error().text()}});
        return {};
    }

    std::string_view source() const {
        std::string_view source;
        // Once "mixed", it stays so, since no piece has that source: sgp, lcu, sgp goes from "sgp"
        // to "mixed" and remains there.
        for (const Found& piece : pieces_)
            if (piece) source = source.empty() || source == piece.source ? piece.source : "mixed";
        return source.empty() ? "unavailable" : source;
    }

    // Missing pieces are passed on as null JSON, from which the readers make empty values.
    // Coverage is what tells a history that wasn't found from one without games.
    LoadedPlayer result() const {
        Json games = summarize_recent_games(pieces_[history].value, puuid_, session_.history_count);
        // Has to come before games is moved into the result below.
        Json aggregate = aggregate_recent_games(games);
        return std::make_shared<PlayerLoadResult>(PlayerLoadResult{
            .identity = build_player_identity(pieces_[profile].value),
            .ranked = ranked_queue_entries(pieces_[ranked].value),
            .rankedSeason = resolve_ranked_season_context(pieces_[ranked].value),
            .recentGames = std::move(games),
            .aggregate = std::move(aggregate),
            .source = source(),
            .fetchedAt = now_ms(),
            .coverage = {bool(pieces_[profile]), bool(pieces_[ranked]), bool(pieces_[history])},
        });
    }

    ClientLink& link_;
    const Scope& scope_;
    const bridge::InspectorSession& session_;
    const InspectorSources& sources_;
    const std::string& puuid_;
    Pieces pieces_;
};

}

InspectorSources InspectorSources::current(const bridge::BridgeState& state) {
    InspectorSources sources{.sgp = current_sgp_access(state), .client = bridge::current_lcu_connection(state)};
    // Copied out, so the state is locked for this statement only.
    const auto region = state.inner.lock()->sgp.server_key;
    // Without a region the client's port separates the cache entries: port 50000 gives
    // "lcu:50000".
    sources.scope = region ? *region : sources.client ? fmt::format("lcu:{}", sources.client->port) : "local";
    return sources;
}

// The history count belongs in the key because it limits the games in a result: one loaded for 20
// games must not answer a session that wants 50.
std::string InspectorSources::cache_key(std::string_view puuid, const bridge::InspectorSession& session) const {
    return fmt::format("{}:{}:{}", scope, puuid, session.history_count);
}

LoadedPlayer load_inspector_player(ClientLink& link, const Scope& scope, const bridge::InspectorSession& session,
                                   const InspectorSources& sources, const std::string& puuid, bool reload) {
    const std::string cache_key = sources.cache_key(puuid, session);
    auto now_ms = [&] { return link.bridge.clock().unix_ms_u64(); };
    // The cache is locked for single statements, here and below, and not while requests are
    // running. A reload drops the old result first, so it won't come back if the new load fails.
    if (reload)
        link.inspector.results.lock()->remove(cache_key);
    else if (auto known = link.inspector.results.lock()->get(cache_key, now_ms()))
        return known;

    // The lambda borrows locals of this call, so it must not be run after loads.get has returned.
    const auto loaded = link.inspector.loads.get(scope, session.mark(puuid), [&]() -> Result<LoadedPlayer> {
        LoadedPlayer result = PlayerLoad(link, scope, session, sources, puuid).run();
        TRY(scope.check());  // what was cut short says nothing about the player
        // Takes the time anew, so that the time spent loading doesn't shorten the stay in the
        // cache.
        if (!result->superseded) link.inspector.results.lock()->put(cache_key, result, now_ms());
        return result;
    });
    // An error, such as that of a cancelled scope, becomes a superseded result, so callers needn't
    // handle a failure.
    return loaded ? *loaded : superseded_player_result(now_ms());
}

}
