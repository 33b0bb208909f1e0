#include "services/lcu/sgp_credentials.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_http.hpp"

namespace tarnivel::lcu {

namespace {

constexpr log::Target target{"tarnivel_app_lib::lcu"};
constexpr auto recovery_pause = 30s;

struct FetchedTokens {
    Result<std::string> entitlements, league_session;
};

FetchedTokens fetch_sgp_tokens(ClientLink& link, const Scope& scope, const LcuConnection& connection) {
    FetchedTokens tokens{fail(std::string(cancelled)), fail(std::string(cancelled))};
    const Task other = link.tasks.start("league session token", [&](const Scope&) {
        tokens.league_session = fetch_league_session_token(link, scope, connection);
    });
    tokens.entitlements = fetch_entitlements_token(link, scope, connection);
    other.join();
    return tokens;
}

std::optional<std::string> value_of(const Result<std::string>& token) {
    return token ? std::optional(*token) : std::nullopt;
}

// Credentials belong to the client that gave them: for another one, or none, they are dropped.
bool store_tokens_of(ClientLink& link, const LcuConnection& connection, bridge::SgpTokens tokens) {
    auto inner = link.bridge.inner.lock();
    if (inner->lcu_connection != connection) return false;
    inner->sgp = std::move(tokens);
    return true;
}

bool begin_recovery(ClientLink& link) {
    auto last = link.last_sgp_recovery.lock();
    const TimePoint now = link.bridge.clock().now();
    if (*last && now - **last < recovery_pause) return false;
    *last = now;
    return true;
}

}

Result<std::string> fetch_entitlements_token(ClientLink& link, const Scope& scope, const LcuConnection& connection) {
    const Json answer = TRY(lcu_get_json(scope, *link.http, connection, "/entitlements/v1/token"));
    const auto token = answer["accessToken"].as_text();
    if (!token) return fail("entitlements token response missing accessToken");
    return std::string(*token);
}

Result<std::string> fetch_league_session_token(ClientLink& link, const Scope& scope, const LcuConnection& connection) {
    const Json answer = TRY(lcu_get_json(scope, *link.http, connection, "/lol-league-session/v1/league-session-token"));
    const auto token = answer.as_text();
    if (!token) return fail("league-session-token response is not a string");
    return std::string(*token);
}

void bootstrap_sgp_credentials(ClientLink& link, const Scope& scope, const LcuConnection& connection) {
    const FetchedTokens tokens = fetch_sgp_tokens(link, scope, connection);
    if (scope.stopping()) return;
    if (!tokens.entitlements)
        log::debug(target, "fetch_entitlements_token failed", {{"err", tokens.entitlements.error().text()}});
    if (!tokens.league_session)
        log::debug(target, "fetch_league_session_token failed", {{"err", tokens.league_session.error().text()}});

    const auto server = sgp_server_key(link.sgp_servers, connection.region, connection.rsoPlatformId);
    if (tokens.entitlements && tokens.league_session)
        log::info(target, "SGP tokens cached", {{"server_id", server}});
    else
        log::info(target, "SGP tokens unavailable at credential bootstrap",
                  {{"entitlements", tokens.entitlements.has_value()},
                   {"league_session", tokens.league_session.has_value()},
                   {"server_id", server}});
    store_tokens_of(link, connection, {value_of(tokens.entitlements), value_of(tokens.league_session), server});
}

bool recover_sgp_tokens(ClientLink& link, const Scope& scope) {
    const bridge::SgpTokens before = link.bridge.inner.lock()->sgp;
    if (before.entitlements_token && before.server_key) return true;
    const auto connection = bridge::current_lcu_connection(link.bridge);
    if (!connection || !begin_recovery(link)) return false;

    const FetchedTokens tokens = fetch_sgp_tokens(link, scope, *connection);
    const auto server = before.server_key
                            ? before.server_key
                            : sgp_server_key(link.sgp_servers, connection->region, connection->rsoPlatformId);
    const bool recovered = tokens.entitlements && server;
    if (!store_tokens_of(link, *connection,
                         {tokens.entitlements ? *tokens.entitlements : before.entitlements_token,
                          tokens.league_session ? *tokens.league_session : before.league_session_token, server}))
        return false;
    if (recovered)
        log::info(target, "SGP tokens recovered after bootstrap miss", {{"server_id", server}});
    else
        log::warn(target, "SGP tokens still unavailable",
                  {{"entitlements", tokens.entitlements.has_value()}, {"server_id", server}});
    return recovered;
}

Result<RenewedSgpAccess> renew_sgp_access(ClientLink& link, const Scope& scope, const LcuConnection& connection,
                                          const SgpAccess& refused) {
    Semaphore::Permit turn = TRY(link.sgp_renewal.acquire(scope));
    const bridge::SgpTokens before = link.bridge.inner.lock()->sgp;
    const std::string known = before.entitlements_token.value_or("");
    if (!trim(known).empty() && known != refused.entitlements_token)
        return RenewedSgpAccess{{refused.server_key, known}, std::move(turn)};

    const auto token = fetch_entitlements_token(link, scope, connection);
    TRY(scope.check());  // a request that was given up says nothing about the token
    store_tokens_of(link, connection, {value_of(token), before.league_session_token, refused.server_key});
    if (!token) return fail("sgp_entitlements_token_unavailable_after_refresh");
    return RenewedSgpAccess{{refused.server_key, *token}, std::move(turn)};
}

std::optional<std::string> sgp_server_key(const SgpServers& servers, std::string_view region_text,
                                          std::string_view platform_text) {
    std::string region = ascii_upper(trim(region_text)), platform = ascii_upper(trim(platform_text));
    if (region == "TENCENT") {
        if (platform.empty()) return {};
        return "TENCENT_" + platform;
    }
    if (region.empty()) std::swap(region, platform);
    if (region.empty()) return {};
    return !servers.sgp_server_known(region) && servers.sgp_server_known(platform) ? platform : region;
}

}
