#include "services/lcu/sgp.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/lcu/client_http.hpp"
#include "services/settings/beta_coach_features.hpp"

namespace tarnivel::lcu {

namespace {

constexpr std::size_t shown_body_characters = 200;
constexpr std::string_view unauthorized = "unauthorized";

SgpError classify_sgp_request_error(const Error& error) {
    const std::string_view cause = error.cause();
    if (cause == unauthorized) return {.kind = SgpError::Kind::Unauthorized, .text = {}};
    const std::string_view kind = cause == http_failure::timeout                                      ? "timeout"
                                  : cause == http_failure::connect || cause == http_failure::tls      ? "connect"
                                  : cause == http_failure::broken || cause == http_failure::too_large ? "body"
                                  : cause == http_failure::decode                                     ? "decode"
                                                                                                      : "unknown";
    return {.kind = SgpError::Kind::Network, .text = std::string(kind)};
}

SgpResult<> read_sgp_json_response(const HttpResponse& response) {
    const auto shown = [&] { return std::string(first_characters(repair_utf8(response.body), shown_body_characters)); };
    if (!response.ok())
        return std::unexpected(SgpError{.kind = SgpError::Kind::Http, .text = shown(), .status = response.status});
    auto value = parse_foreign_json(response.body);
    if (!value)
        return std::unexpected(
            SgpError{.kind = SgpError::Kind::Http,
                     .text = fmt::format("invalid JSON response: {}; body={}", value.error().text(), shown()),
                     .status = response.status});
    return *std::move(value);
}

void capture_sgp_response(ClientLink& link, std::string_view kind, std::string_view address, const Json& response) {
    if (!settings::quest_debug_flags(link.settings)) return;
    const std::uint64_t now = link.bridge.clock().unix_ms_u64();
    Json record = Json::object({{"capturedAtMs", now},
                                {"captured_at_ms", now},
                                {"kind", kind},
                                {"url", address.substr(0, address.find('?'))},
                                {"response", response}});
    link.tasks.start("match history capture",
                     [&link, record = std::move(record)](const Scope&) { link.observers.sgp_response.notify(record); });
}

SgpResult<> ask(ClientLink& link, const Scope& scope, HttpRequest request, std::string_view capture_kind) {
    const std::string address = request.url;
    const auto response = link.http->send(scope, std::move(request));
    if (!response) return std::unexpected(classify_sgp_request_error(response.error()));
    auto value = read_sgp_json_response(*response);
    if (value && !capture_kind.empty()) capture_sgp_response(link, capture_kind, address, *value);
    return value;
}

SgpResult<> ask_about_game(ClientLink& link, const Scope& scope, const SgpAccess& access, std::int64_t game_id,
                           std::string_view document, std::string_view capture_kind) {
    const std::string base = TRY(link.sgp_servers.sgp_match_history_base_url(access.server_key));
    const std::string match = fmt::format("{}_{}", link.sgp_servers.sgp_region_path_param(access.server_key), game_id);
    return ask(link, scope,
               sgp_request(access, url(base, {"match-history-query", "v1", "products", "lol", match, document})),
               capture_kind);
}

}

std::optional<SgpAccess> current_sgp_access(const bridge::BridgeState& state) {
    const auto inner = state.inner.lock();
    if (!inner->sgp.server_key || !inner->sgp.entitlements_token) return {};
    return SgpAccess{*inner->sgp.server_key, *inner->sgp.entitlements_token};
}

HttpRequest sgp_request(const SgpAccess& access, std::string address) {
    return {
        .url = std::move(address),
        .headers = {{"Authorization", "Bearer " + access.entitlements_token},
                    {"User-Agent", std::string(sgp_user_agent)}},
        .limits = sgp_limits,
        .system_proxy = false,
        // Without reading further
        .answered = [](const HttpResponse& head) -> Result<> {
            if (head.status == 401 || head.status == 403) return fail(std::string(unauthorized));
            return {};
        },
    };
}

SgpResult<std::string> sgp_match_history_url(const ClientLink& link, const SgpAccess& access, std::string_view puuid,
                                             const SgpHistoryPage& page) {
    const std::string base = TRY(link.sgp_servers.sgp_match_history_base_url(access.server_key));
    std::string address = url(base, {"match-history-query", "v1", "products", "lol", "player", puuid, "SUMMARY"},
                              {{"startIndex", std::to_string(page.start)}, {"count", std::to_string(page.count)}});
    if (const std::string_view tag = page.tag ? trim(*page.tag) : ""; !tag.empty())
        address = url(address, {}, {{"tag", tag}});
    return address;
}

SgpResult<> fetch_sgp_summoner(ClientLink& link, const Scope& scope, const SgpAccess& access, std::string_view puuid) {
    const std::string base = TRY(link.sgp_servers.sgp_common_base_url(access.server_key));
    const std::string region = ascii_lower(link.sgp_servers.sgp_region_path_param(access.server_key));
    HttpRequest request =
        sgp_request(access, url(base, {"summoner-ledge", "v1", "regions", region, "summoners", "puuids"}));
    request.method = "POST";
    request.json(Json::array({puuid}));
    return ask(link, scope, std::move(request), "summoner");
}

SgpResult<> fetch_sgp_ranked_stats(ClientLink& link, const Scope& scope, const SgpAccess& access,
                                   std::string_view puuid) {
    const std::string base = TRY(link.sgp_servers.sgp_common_base_url(access.server_key));
    return ask(link, scope, sgp_request(access, url(base, {"leagues-ledge", "v2", "rankedStats", "puuid", puuid})),
               "ranked_stats");
}

SgpResult<> fetch_sgp_match_history(ClientLink& link, const Scope& scope, const SgpAccess& access,
                                    std::string_view puuid, const SgpHistoryPage& page) {
    std::string address = TRY(sgp_match_history_url(link, access, puuid, page));
    return ask(link, scope, sgp_request(access, std::move(address)),
               page.tag ? "match_history_tagged" : "match_history");
}

SgpResult<> fetch_sgp_match_detail(ClientLink& link, const Scope& scope, const SgpAccess& access,
                                   std::int64_t game_id) {
    return ask_about_game(link, scope, access, game_id, "DETAILS", {});
}

SgpResult<> fetch_sgp_match_summary(ClientLink& link, const Scope& scope, const SgpAccess& access,
                                    std::int64_t game_id) {
    return ask_about_game(link, scope, access, game_id, "SUMMARY", "game_detail");
}

}
