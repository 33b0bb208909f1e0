/*
 * Owns the sidecar's shared state, talks to the process over local HTTP and tells pages and
 * clients what changed. Requests go through send, and accepted and json_of turn bad answers into
 * errors. Changes go through publish or publish_health, which edit the record and build the
 * documents under one lock, then send them after it is released. A run is known by its generation,
 * so that a late answer can be told from one of the present run.
 */
#include "services/sidecar/sidecar_core.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/text.hpp"
#include "platform/ocr/text_reader.hpp"
#include "platform/system/process_snapshot.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/ws_messages.hpp"
#include "services/settings/runtime_load_policy.hpp"
#include "services/sidecar/configuration.hpp"

namespace tarnivel::sidecar {

// The process id and a time in nanoseconds make the instance id differ between starts, even when
// the system uses a process id again.
SidecarCore::SidecarCore(const bridge::ServiceContext& services, HttpClient& client, SidecarPorts above)
    : context(services),
      ports(std::move(above)),
      state(fmt::format("native-legacy:{}:{}", own_process_id(),
                        std::chrono::system_clock::now().time_since_epoch() / 1ns)),
      match(services.bridge.clock().unix_ms_u64()),
      nameplates(open_text_recognizer),
      http_(client) {
    const SidecarConfig config = effective_sidecar_config(context.settings);
    const auto initial = state.lock();
    initial->enabled = !sidecar_disabled_by_env();
    if (!initial->enabled) initial->status = "disabled";
    initial->debug = config.debug;
    initial->fps = config.fps;
    initial->preferred_port = sidecar_env_port();
    // The last port can't be below the first: with 9000 preferred, the limit rises from 8797 to
    // 9000.
    initial->max_port = std::max(initial->preferred_port, initial->max_port);
    if (const std::string host(trim(env_or("TARNIVEL_OSTREL_HOST", ""))); !host.empty()) initial->host = host;
}

Clock& SidecarCore::clock() const { return context.bridge.clock(); }
std::uint64_t SidecarCore::now_ms() const { return clock().unix_ms_u64(); }
bool SidecarCore::smooth_mode() const { return settings::smooth_mode_enabled(context.settings); }

std::int64_t SidecarCore::game_id() const {
    const bridge::BridgeState& bridge = context.bridge;
    const bool in_game = is_playing(bridge::current_gameflow_phase(bridge));
    // 0 stands for no game: outside a game, with no id known, or with a negative one.
    return in_game ? std::max<std::int64_t>(bridge::current_game_id(bridge).value_or(0), 0) : 0;
}

Json SidecarCore::shared_match() const {
    const auto known = match.lock();
    return known->capabilities.match_context ? sidecar_match_context_active(*known, now_ms()) : Json();
}

// The generation and port are copied under one lock, so they belong together, and the caller can
// make its request without holding it.
std::optional<SidecarRun> SidecarCore::current_run() const {
    const auto now = state.lock();
    if (!now->enabled || !now->is_held() || !now->port) return {};
    return SidecarRun{now->freshness.generation(), *now->port};
}

// To be asked after a request: a restart in the meantime changes the generation, and the answer
// then belongs to an earlier run.
bool SidecarCore::is_current(const SidecarRun& run) const {
    return state.lock()->freshness.generation() == run.generation;
}

Result<HttpResponse> SidecarCore::send(const Scope& scope, HttpRequest request, std::uint16_t port,
                                       std::string_view path, Duration limit) const {
    // The shown host plays no part here. The system's proxy is left out, since it might not reach
    // this machine's loopback address.
    request.url = fmt::format("http://127.0.0.1:{}{}", port, path);
    request.limits.total = limit;
    request.system_proxy = false;
    return http_.send(scope, std::move(request));
}

Result<HttpResponse> SidecarCore::ask(const Scope& scope, std::uint16_t port, std::string_view path,
                                      Duration limit) const {
    return send(scope, {.limits = {.body = largest_frame}}, port, path, limit);
}

Result<Json> SidecarCore::ask_json(const Scope& scope, std::uint16_t port, std::string_view path,
                                   Duration limit) const {
    // The status is checked before the body is parsed, so an error page gives "http_500" and not a
    // complaint about JSON.
    return json_of(TRY(accepted(ask(scope, port, path, limit))));
}

Result<HttpResponse> SidecarCore::tell(const Scope& scope, std::uint16_t port, std::string_view path,
                                       const Json& content) const {
    HttpRequest request{.method = "POST", .limits = {.body = largest_frame}};
    request.json(content);
    return send(scope, std::move(request), port, path, usual_limit);
}

// The change runs under the lock, so it should be short and must not publish or send a request.
// Both documents are built before the lock is released and so describe the same moment.
Json SidecarCore::publish(const std::function<void(SidecarRuntimeState&)>& change) {
    Json evidence, payload;
    {
        const auto now = state.lock();
        change(*now);
        evidence = sidecar_visual_evidence(*now, now_ms());
        payload = sidecar_health_payload(*now, now_ms());
    }
    emit_sidecar_state(std::move(evidence));
    emit_sidecar_health(payload);
    return payload;
}

Json SidecarCore::publish_health(const std::function<void(SidecarRuntimeState&)>& change) {
    Json payload;
    {
        const auto now = state.lock();
        // An empty change just reports the present health. publish needs a real one, because
        // calling an empty std::function throws.
        if (change) change(*now);
        payload = sidecar_health_payload(*now, now_ms());
    }
    emit_sidecar_health(payload);
    return payload;
}

// The lock is a temporary that lives until the end of the whole expression, so it covers the
// building of the document.
Json SidecarCore::health() const { return sidecar_health_payload(*state.lock(), now_ms()); }

void SidecarCore::emit_sidecar_state(Json evidence) const {
    bridge::emit_to_all(context.application, "ostrel-state", evidence);
    // The move has to come last, as the pages are given the same document first.
    bridge::broadcast_envelope(context.bridge, "HP_STATE_UPDATE", std::move(evidence));
}

void SidecarCore::emit_sidecar_health(Json health) const {
    bridge::emit_to_all(context.application, "ostrel-health", health);
    bridge::broadcast_envelope(context.bridge, "OSTREL_HEALTH", std::move(health));
}

Result<HttpResponse> accepted(Result<HttpResponse> response) {
    // A failure to connect passes through with its own error; an answer such as 404 becomes
    // "http_404".
    if (response && !response->ok()) return fail(fmt::format("http_{}", response->status));
    return response;
}

Result<Json> json_of(const HttpResponse& response) {
    auto content = parse_json(response.body);
    if (!content) return fail("invalid_json:" + content.error().text());
    return content;
}

}
