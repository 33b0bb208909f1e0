/*
 * Talks to the game's replay interface and turns its answers into JSON or one of a few fixed error
 * texts. The certificate rule is settled once, on opening, and goes into each request made
 * afterwards. Finding out which endpoints answer and which process the game is both rest on get,
 * and take its failure simply as no answer.
 */
#include "services/live_client/replay_api.hpp"
#include <limits>
#include "base/core/json_fields.hpp"
#include "base/core/parallel.hpp"
#include "services/live_client/game_certificates.hpp"

namespace tarnivel::live_client {

Result<ReplayApi> ReplayApi::open(HttpClient& http, const settings::Settings& settings) {
    auto certificates = live_client_certificates(settings);
    if (!certificates) return fail("replay_api_client_unavailable");
    return ReplayApi(http, *std::move(certificates));
}

// Makes a new request at each call, so post can change method and body without touching later
// ones.
HttpRequest ReplayApi::request(std::string_view path) const {
    return {.url = fmt::format("https://127.0.0.1:2999{}", path),
            .limits = {.connect = 2s, .total = 8s},
            .certificates = certificates_,
            .system_proxy = false};
}

Result<Json> ReplayApi::get(const Scope& scope, std::string_view path) const {
    const auto answer = http_->send(scope, request(path));
    if (!answer || !answer->ok()) return fail("replay_api_unavailable");
    auto document = parse_json(answer->body);
    if (!document) return fail("replay_api_invalid_response");
    return document;
}

Result<Json> ReplayApi::post(const Scope& scope, std::string_view path, const Json& body) const {
    HttpRequest change = request(path);
    change.method = "POST";
    change.json(body);
    // Takes over the clock and the deadline but not the caller's stop, so the request can still
    // run out of time.
    const auto answer = http_->send(Scope(scope.clock(), {}, scope.deadline()), std::move(change));
    if (!answer || !answer->ok()) return fail("replay_api_request_failed");
    // An empty answer to a successful change is fine and gives a null value; parsing it would make
    // an error of it.
    if (answer->body.empty()) return Json();
    auto document = parse_json(answer->body);
    if (!document) return fail("replay_api_invalid_response");
    return document;
}

ReplayApi::Endpoints ReplayApi::probe(const Scope& scope) const {
    constexpr std::string_view paths[] = {playback, render, recording};
    bool answers[std::size(paths)] = {};
    in_parallel(std::size(paths), std::size(paths), [&](std::size_t begin, std::size_t end) {
        // Each index is written by the one range that holds it, so the plain array needs no lock.
        for (std::size_t i = begin; i < end; ++i) answers[i] = get(scope, paths[i]).has_value();
    });
    // The order ties the paths above to the members of Endpoints; a change to one has to be made
    // in the other.
    return {answers[0], answers[1], answers[2]};
}

std::optional<std::uint32_t> ReplayApi::process_id(const Scope& scope) const {
    const auto document = get(scope, game);
    if (!document) return {};
    const std::int64_t id = lenient_i64(first_present_key(*document, {"processID", "processId", "process_id"}));
    // Checked before the cast, which would wrap: 4294967296 would become 0. A missing or
    // unreadable id has to fail here too, hence the lower bound of 1.
    if (id < 1 || id > std::numeric_limits<std::uint32_t>::max()) return {};
    return static_cast<std::uint32_t>(id);
}

}
