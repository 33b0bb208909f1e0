#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "platform/net/http.hpp"
#include "services/settings/settings.hpp"

// What the game serves while it plays a replay, if its settings allow that: where the replay stands, what it shows, and
// a recorder of its own.
namespace tarnivel::live_client {

class ReplayApi {
public:
    static constexpr std::string_view playback = "/replay/playback", render = "/replay/render",
                                      recording = "/replay/recording", game = "/replay/game";

    // Fails with "replay_api_client_unavailable" where nobody knows which certificate to expect.
    static Result<ReplayApi> open(HttpClient& http, const settings::Settings& settings);

    // Fails with "replay_api_unavailable" or "replay_api_invalid_response".
    Result<Json> get(const Scope& scope, std::string_view path) const;
    // Fails with "replay_api_request_failed" or "replay_api_invalid_response". Isn't broken off when the scope is told
    // to stop: nobody would know what the game still does.
    Result<Json> post(const Scope& scope, std::string_view path, const Json& body) const;

    struct Endpoints {
        bool playback = false, render = false, recording = false;
        bool all() const { return playback && render && recording; }
    };
    Endpoints probe(const Scope& scope) const;  // which of them answer

    std::optional<std::uint32_t> process_id(const Scope& scope) const;  // of the game, in the game's own words

private:
    ReplayApi(HttpClient& http, CertificateRule certificates) : http_(&http), certificates_(std::move(certificates)) {}
    HttpRequest request(std::string_view path) const;

    HttpClient* http_;
    CertificateRule certificates_;
};

}
