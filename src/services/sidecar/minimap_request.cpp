/*
 * Sends one bounded request to the sidecar's port and parses the answer as JSON. Whatever goes
 * wrong becomes the caller's prefix with a fixed ending, so "candidate" with an answer over the
 * limit gives "candidate_size".
 */
#include "services/sidecar/minimap_request.hpp"

namespace tarnivel::sidecar {

namespace {
constexpr std::string_view not_ready = "_not_ready";
}

Result<Json> request_minimap(const Scope& scope, const SidecarCore& core, const SidecarRun& run, MinimapRequest request,
                             std::string_view prefix) {
    const auto failure = [&](std::string_view what) { return fail(std::string(prefix).append(what)); };
    // A status that isn't a success is refused at the head of the answer. That failure carries
    // not_ready as its cause, which is how it is told from a transport failure below.
    HttpRequest sent{.headers = std::move(request.headers),
                     .limits = {.body = request.longest_answer},
                     .answered = [](const HttpResponse& head) -> Result<> {
                         if (!head.ok()) return fail(std::string(not_ready));
                         return {};
                     }};
    const auto answer = core.send(scope, std::move(sent), run.port, request.path, request.longest_wait);
    if (!answer) {
        const std::string& cause = answer.error().cause();
        return failure(cause == not_ready ? not_ready : cause == http_failure::too_large ? "_size" : "_transport");
    }
    auto document = parse_json(answer->body);
    if (!document) return failure("_json");
    return document;
}

}
