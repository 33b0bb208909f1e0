/*
 * Answers what pages ask of the tarn-overlay scheme. OverlayAssets::handle checks the origin and
 * wraps the responder so that the common headers are added to whatever comes back; route then
 * picks the source by the start of the decoded path. Pictures from disk or from the client and
 * recordings are fetched in tasks through answer_later, which keeps the object alive until they
 * are done. Those tasks share the limit on recording requests and the gate for log lines. The
 * functions at the end build addresses that lead back into route.
 */
#include "services/overlays/assets/asset_protocol.hpp"
#include <algorithm>
#include "base/core/log.hpp"
#include "base/core/log_throttle.hpp"
#include "base/core/text.hpp"
#include "base/core/urls.hpp"
#include "services/bridge/own_origins.hpp"
#include "services/lcu/client_http.hpp"
#include "services/overlays/assets/asset_files.hpp"
#include "services/overlays/assets/recording_places.hpp"
#include "services/overlays/assets/recording_player.hpp"
#include "services/overlays/assets/spoken_lines.hpp"

namespace tarnivel::overlays {

namespace {

constexpr log::Target log_target{"tarnivel_app_lib::overlays::asset_protocol"};

constexpr const char* no_sniffing = "X-Content-Type-Options";

// "a b/c" of "tarn-overlay://localhost/a%20b/c?d"
std::string overlay_request_path(std::string_view address) {
    // An address that can't be parsed gives an empty path, which route answers with 404.
    const auto url = Url::parse(address);
    const std::string_view written = url ? std::string_view(url->path) : std::string_view();
    const std::string_view path = written.substr(written.starts_with('/') ? 1 : 0);
    // Decoding happens once and before any check, so "%2e%2e" is already ".." when is_inner_path
    // sees it. Bytes that aren't UTF-8 after decoding leave the path as it was written.
    std::string decoded = decode_percent(path);
    return is_utf8(decoded) ? decoded : std::string(path);
}

// A document that isn't the program's own would else run its scripts as one of its pages.
SchemeResponder without_scripts(SchemeResponder responder) {
    // The shared pointer lets the lambda be copied even where a responder can't be.
    return SchemeResponder([kept = std::make_shared<SchemeResponder>(std::move(responder))](SchemeResponse response) {
        // Added beside a policy that serve_file may have set: browsers enforce all policies of a
        // response together, so this one can only narrow it.
        response.headers.emplace_back("Content-Security-Policy", "sandbox");
        kept->answer(std::move(response));
    });
}

// Must be made with std::make_shared, as serve_overlay_assets does, because answer_later calls
// shared_from_this.
class OverlayAssets : public std::enable_shared_from_this<OverlayAssets> {
public:
    explicit OverlayAssets(AssetSources sources) : sources_(std::move(sources)) {}

    void handle(SchemeRequest request, SchemeResponder responder) {
        // A missing header counts as an empty origin. Such a request is answered, but without the
        // header that would let a script of another origin read the result.
        const std::string origin(request.header("origin").value_or(""));
        if (!origin.empty() && !bridge::is_own_origin(origin))
            return responder.answer(SchemeResponse::text(403, "forbidden"));
        // Pictures come without an origin and need no leave to be shown.
        auto guarded = std::make_shared<SchemeResponder>(std::move(responder));
        // The wrapper runs when the answer comes, perhaps long after handle has returned, so it
        // holds its own copy of the origin.
        route(std::move(request), SchemeResponder([guarded, origin](SchemeResponse response) {
                  // Erased before it is added, so that the header is there just once, whoever set
                  // it before.
                  std::erase_if(response.headers, [](const auto& header) { return header.first == no_sniffing; });
                  response.headers.emplace_back(no_sniffing, "nosniff");
                  if (!origin.empty()) {
                      response.headers.emplace_back("Access-Control-Allow-Origin", origin);
                      // Scripts can't see these two headers of an answer from another origin
                      // unless they are named here.
                      response.headers.emplace_back("Access-Control-Expose-Headers", "Content-Range, Accept-Ranges");
                  }
                  guarded->answer(std::move(response));
              }));
    }

private:
    void route(SchemeRequest request, SchemeResponder responder) {
        const std::string path = overlay_request_path(request.url);
        // One leading slash was already taken off, so "/" is what is left of an address that ends
        // in "//".
        if (path.empty() || path == "/") {
            log::warn(log_target, "tarn-overlay: empty path requested");
            return responder.answer(SchemeResponse::text(404, "empty path"));
        }
        // Comes before the choice by path because it judges the whole request. Request and
        // responder are moved away only in a branch that returns.
        if (is_spoken_line(request)) return serve_spoken_line(sources_.tasks, std::move(request), std::move(responder));
        if (const auto asset = within(path, "lcu/"))
            return client_picture(*asset, without_scripts(std::move(responder)));
        if (path == "recording-player") return responder.answer(player_.address());
        for (const char* folder : {"recording/", "recording-root/", "recording-managed/"})
            if (path.starts_with(folder)) return recording(request, path, std::move(responder));
        // The rest is copied into a string of its own, since the task outlives `path`.
        // client_picture can do with a view, as it builds its address before its task starts.
        if (const auto file = within(path, "asset_cache/"))
            return cached(std::string(*file), without_scripts(std::move(responder)));
        if (const auto file = within(path, "companion-pets/"))
            return companion_look(std::string(*file), without_scripts(std::move(responder)));
        // The check covers the path before "public/" is taken off. Both "public/a.png" and "a.png"
        // ask for the same built-in file, and it is answered at once, without a task.
        responder.answer(is_inner_path(path) ? sources_.built_in(within(path, "public/").value_or(path))
                                             : SchemeResponse::text(403, "forbidden"));
    }

    // Reading may take a while, and this is the thread that all windows live on.
    void answer_later(std::string name, SchemeResponder responder, std::function<SchemeResponse(const Scope&)> serve) {
        // `self` is what allows the `serve` functions below to capture a plain `this`: the object
        // lives at least as long as the task.
        sources_.tasks.start(std::move(name), [self = shared_from_this(), serve = std::move(serve),
                                               responder = std::make_shared<SchemeResponder>(std::move(responder))](
                                                  const Scope& scope) { responder->answer(serve(scope)); });
    }

    void cached(std::string path, SchemeResponder responder) {
        answer_later("cached picture", std::move(responder), [this, path = std::move(path)](const Scope&) {
            const auto folders = sources_.data_folders();
            if (folders.empty()) return SchemeResponse::text(404, "app data dir unavailable");
            // The first data folder that has the file wins. If none has it, the first folder is
            // used all the same, so that serve_file gives the usual refusal and log line.
            const auto holder = std::ranges::find_if(
                folders, [&](const auto& folder) { return file_beneath(folder / "asset_cache", path).has_value(); });
            return serve_file((holder == folders.end() ? folders.front() : *holder) / "asset_cache", path);
        });
    }

    // What begins with a dot is half installed or was removed.
    void companion_look(std::string path, SchemeResponder responder) {
        // Tested for every part of the path, so nothing inside such a folder is served either.
        if (std::ranges::any_of(split(path, '/'), [](std::string_view name) { return name.starts_with('.'); }))
            return responder.answer(SchemeResponse::text(403, "forbidden"));
        answer_later("companion look", std::move(responder), [this, path = std::move(path)](const Scope&) {
            const auto data = sources_.data_folder();
            return data ? serve_file(*data / "companion-pets", path)
                        : SchemeResponse::text(404, "app data dir unavailable");
        });
    }

    // The client's other answers are the player's own business, so this road leads to its pictures alone.
    void client_picture(std::string_view path, SchemeResponder responder) {
        constexpr std::string_view pictures = "lol-game-data/assets/";
        // Both tests are needed: "lol-game-data/assets/../../x" has the right start, but its ".."
        // would lead to other addresses of the client.
        if (!path.starts_with(pictures) || !is_inner_path(path))
            return responder.answer(SchemeResponse::text(403, "forbidden"));
        auto connection = sources_.client();
        // The task keeps this plain pointer, so the HttpClient must outlive it. The connection is
        // moved into the task instead.
        HttpClient* http = sources_.http();
        if (!connection || !http) {
            log::debug(log_target, "tarn-overlay: lcu proxy: no credentials");
            return responder.answer(SchemeResponse::text(404, "lcu: not connected"));
        }
        std::string address;
        // The path was decoded for the checks, so each part is encoded again on its own, which
        // keeps the slashes between them: "a b/c" becomes "/a%20b/c".
        for (const std::string_view part : split(path, '/')) address += "/" + encode_segment(part);
        answer_later(
            "client picture", std::move(responder),
            [this, address = std::move(address), connection = *std::move(connection), http](const Scope& scope) {
                auto picture = lcu::lcu_get_picture(scope, *http, connection, address);
                if (picture)
                    return SchemeResponse{.headers = {{"Content-Type", std::move(picture->content_type)}},
                                          .body = std::move(picture->data)};
                // A client that lacks one picture lacks many, and pages ask for them again and again.
                if (const auto unnoted = missing_pictures_.pass(scope.clock().now()))
                    log::warn(log_target, "tarn-overlay: lcu proxy error",
                              {{"path", address}, {"err", picture.error().text()}, {"unnoted", *unnoted}});
                return SchemeResponse::text(404, "lcu error");
            });
    }

    // The player's folder may lie on a disk that has to wake up first.
    void recording(const SchemeRequest& request, std::string_view path, SchemeResponder responder) {
        // Path, method and range are copied, because the request is only borrowed for the length
        // of this call.
        answer_later("recording file", std::move(responder),
                     [this, path = std::string(path), method = request.method,
                      range = std::string(request.header("range").value_or(""))](const Scope& scope) {
                         return recording_part(scope, path, method, range);
                     });
    }

    SchemeResponse recording_part(const Scope& scope, std::string_view path, std::string_view method,
                                  std::string_view range) {
        const auto place = resolve_recording_target(sources_, path);
        if (!place) return SchemeResponse::text(404, "recording root unavailable");
        const bool is_head = method == "HEAD";
        if (!is_head && method != "GET")
            return {.status = 405, .headers = {{"Allow", "GET, HEAD"}, {"Accept-Ranges", "bytes"}}};
        // At most four recordings are read at once, each with up to 64 MiB in memory. A request
        // waits up to five seconds for its turn and is then told to come back after one. The slot
        // is given back when this method returns.
        const auto slot = recording_request_slots_.acquire(scope.within(5s));
        if (!slot) return {.status = 503, .headers = {{"Retry-After", "1"}, {"Accept-Ranges", "bytes"}}};
        // Only what lies below "data/raw" can be had. It is taken off here and put back as part of
        // the folder, so file_beneath also refuses links that lead from there to other files of
        // the recordings folder.
        const auto file = within(place->path, "data/raw/");
        if (!file) return SchemeResponse::text(403, "forbidden");
        return serve_recording(place->folder / "data/raw", *file, is_head, range);
    }

    // Stands before player_, which is built from it: members are initialised in the order of their
    // declaration. It holds the TaskPool by reference, so the pool must outlive this object.
    const AssetSources sources_;
    MinuteLogGate missing_pictures_;
    Semaphore recording_request_slots_{4};
    RecordingPlayer player_{sources_};
};

}

SchemeHandler serve_overlay_assets(AssetSources sources) {
    // Copies of the handler share one OverlayAssets, and with it the recording slots.
    return [assets = std::make_shared<OverlayAssets>(std::move(sources))](SchemeRequest request,
                                                                          SchemeResponder responder) {
        assets->handle(std::move(request), std::move(responder));
    };
}

// The path is put in as it is, so callers must encode it themselves, as icon_url does.
std::string overlay_asset_url(std::string_view path) { return fmt::format("http://tarn-overlay.localhost/{}", path); }

// The "lcu/" start leads to client_picture, and what follows matches the only folder that it
// allows.
std::string profile_icon_overlay_url(std::int64_t id) {
    return overlay_asset_url(fmt::format("lcu/lol-game-data/assets/v1/profile-icons/{}.jpg", id));
}

std::string champion_icon_overlay_url(std::int64_t id) {
    return overlay_asset_url(fmt::format("lcu/lol-game-data/assets/v1/champion-icons/{}.png", id));
}

}
