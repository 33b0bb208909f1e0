#include "services/lcu/client_http.hpp"
#include "base/core/codecs.hpp"
#include "base/core/text.hpp"

namespace tarnivel::lcu {

namespace {

constexpr std::size_t shown_body_characters = 200;

constexpr HttpLimits limits{.connect = 2s, .total = 5s};

HttpRequest request_to(const LcuConnection& connection, std::string_view method, std::string_view path,
                       std::string accepted) {
    return {
        .method = std::string(method),
        .url = lcu_base_url(connection) + std::string(path),
        .headers = {{"Authorization", lcu_basic_authorization(connection)}, {"Accept", std::move(accepted)}},
        .limits = limits,
        .certificates = {CertificateRule::Kind::unchecked},  // the client makes its own
        .system_proxy = false,
    };
}

Error status_error(const HttpResponse& response, std::string_view method, std::string_view url) {
    const std::string body = repair_utf8(response.body);
    return Error(fmt::format("status {}", response.status))
        .in(fmt::format("LCU {} {} responded {} {}: {}", method, url, response.status, reason_phrase(response.status),
                        first_characters(body, shown_body_characters)));
}

}

std::string resource::champion_detail(std::int64_t champion_id) {
    return fmt::format("/lol-game-data/assets/v1/champions/{}.json", champion_id);
}
std::string resource::own_matches(std::uint32_t begin, std::uint32_t end) {
    return fmt::format("/lol-match-history/v1/products/lol/current-summoner/matches?begIndex={}&endIndex={}", begin,
                       end);
}
std::string resource::matches_of(std::string_view puuid, std::uint32_t begin, std::uint32_t end) {
    return fmt::format("/lol-match-history/v1/products/lol/{}/matches?begIndex={}&endIndex={}", encode_segment(puuid),
                       begin, end);
}
std::string resource::game_detail(std::int64_t game_id) {
    return fmt::format("/lol-match-history/v1/games/{}", game_id);
}
std::string resource::summoner_of(std::string_view puuid) {
    return fmt::format("/lol-summoner/v2/summoners/puuid/{}", encode_segment(puuid));
}
std::string resource::ranked_stats_of(std::string_view puuid) {
    return fmt::format("/lol-ranked/v1/ranked-stats/{}", encode_segment(puuid));
}
std::string resource::champion_mastery(std::string_view puuid) {
    return fmt::format("/lol-champion-mastery/v1/{}/champion-mastery", encode_segment(puuid));
}

std::string lcu_base_url(const LcuConnection& connection) {
    return fmt::format("{}://127.0.0.1:{}", connection.protocol, connection.port);
}

std::string lcu_basic_authorization(const LcuConnection& connection) {
    return "Basic " + to_base64("riot:" + connection.password);
}

Result<Json> lcu_request_json(const Scope& scope, HttpClient& http, const LcuConnection& connection,
                              std::string_view method, std::string_view path, const Json* body) {
    HttpRequest request = request_to(connection, method, path, "application/json");
    if (body) request.json(*body);

    const std::string url = request.url;
    auto response = http.send(scope, std::move(request));
    if (!response)
        return std::unexpected(
            std::move(response).error().in(fmt::format("LCU {} request to {} failed", ascii_upper(method), url)));
    if (!response->ok()) return std::unexpected(status_error(*response, method, url));
    if (trim(response->body).empty()) return Json();
    auto value = parse_foreign_json(response->body);
    if (!value)
        return std::unexpected(Error(std::string(http_failure::decode)).in(value.error().text()).in("parse JSON body"));
    return value;
}

Result<Json> parse_foreign_json(std::string_view text) {
    auto value = parse_json(text);
    if (!value && !is_utf8(text)) value = parse_json(repair_utf8(text));
    return value;
}

Result<ClientPicture> lcu_get_picture(const Scope& scope, HttpClient& http, const LcuConnection& connection,
                                      std::string_view path) {
    constexpr std::size_t largest = 16 << 20;
    HttpRequest request = request_to(connection, "GET", path, "image/*");
    request.limits.body = largest;
    const std::string url = request.url;
    auto response = http.send(scope, std::move(request));
    if (!response) return std::unexpected(std::move(response).error().in("LCU GET " + url));
    if (!response->ok())
        return fail(fmt::format("LCU GET {} responded {} {}", url, response->status, reason_phrase(response->status)));
    std::string type(response->header("content-type").value_or("application/octet-stream"));
    if (!type.starts_with("image/") && type != "application/octet-stream") return fail("not a picture: " + type);
    return ClientPicture{std::move(type), std::move(response->body)};
}

Result<Json> lcu_get_json(const Scope& scope, HttpClient& http, const LcuConnection& connection,
                          std::string_view path) {
    return lcu_request_json(scope, http, connection, "GET", path);
}

bool is_not_found_or_bad_request(const Error& error) {
    const auto status = status_of(error);
    return status == 404 || status == 400;
}

}
