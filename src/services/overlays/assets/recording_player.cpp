#include "services/overlays/assets/recording_player.hpp"
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/log.hpp"
#include "base/core/urls.hpp"
#include "services/bridge/own_origins.hpp"
#include "services/overlays/assets/asset_files.hpp"
#include "services/overlays/assets/recording_places.hpp"
#include "services/recording/files/recording_addresses.hpp"

namespace tarnivel::overlays {

namespace {
constexpr log::Target log_target{"tarnivel_app_lib::overlays::recording_player"};
}

SchemeResponse RecordingPlayer::address() {
    const std::lock_guard lock(starting_);
    if (!server_) {
        secret_ = "/" + to_hex(random_bytes(32)) + "/";
        auto started = LoopbackServer::start({.file = [this](const ServerRequest& request) { return serve(request); },
                                              .http = [this](const ServerRequest& request) { return allow(request); }});
        if (!started) {
            log::warn(log_target, "recordings can't be played", {{"error", started.error().text()}});
            return SchemeResponse::text(503, "no player");
        }
        server_ = std::move(*started);
    }
    return SchemeResponse::text(200, fmt::format("http://127.0.0.1:{}{}", server_->port(), secret_));
}

// Before a page reads a part of a file, its web view asks whether it may say which.
HttpResponse RecordingPlayer::allow(const ServerRequest& request) const {
    const std::string_view origin = request.header("origin").value_or("");
    if (request.method != "OPTIONS" || !within(request.path(), secret_) || !bridge::is_own_origin(origin))
        return {.status = 404};
    return {
        .status = 204,
        .headers = {{"Access-Control-Allow-Origin", std::string(origin)}, {"Access-Control-Allow-Headers", "Range"}}};
}

std::optional<FileAnswer> RecordingPlayer::serve(const ServerRequest& request) const {
    const std::string_view origin = request.header("origin").value_or("");
    const bool reads = request.method == "GET" || request.method == "HEAD";
    const auto path = within(request.path(), secret_);
    if (!path || !reads || (!origin.empty() && !bridge::is_own_origin(origin))) return {};
    const auto place = resolve_recording_target(sources_, decode_percent(*path));
    if (!place || !recording::is_safe_recording_relative_path(place->path)) return {};
    const auto file = within(place->path, "data/raw/");
    auto answer = open_recording(place->folder / "data/raw", *file, request.header("range").value_or(""));
    if (!answer) {
        log::warn(log_target, "recording not played", {{"file", *file}, {"error", answer.error().text()}});
        return {};
    }
    answer->headers.emplace_back("X-Content-Type-Options", "nosniff");
    // Else no canvas may copy what is played.
    if (!origin.empty()) answer->headers.emplace_back("Access-Control-Allow-Origin", std::string(origin));
    return std::move(*answer);
}

}
