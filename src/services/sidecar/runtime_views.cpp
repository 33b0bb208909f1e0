/*
 * Turns the runtime record into the JSON documents that are sent out and reported. The functions
 * read the state without locking it, so the caller holds the lock while one is built. The larger
 * documents take the time as an argument and judge the stable frame once, then pass that answer
 * on, so that the fields within one document agree. Small helpers supply the shared parts: ages,
 * addresses, picture quality and the capture target.
 */
#include <utility>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/spellings.hpp"
#include "services/evidence/visual_source_health.hpp"
#include "services/sidecar/observation_values.hpp"
#include "services/sidecar/runtime_state.hpp"

namespace tarnivel::sidecar {

namespace {

// An unknown time gives null and not 0, which would read as "just now".
Json age_of(std::optional<std::uint64_t> time_ms, std::uint64_t now_ms) {
    return time_ms ? Json(ms_since(*time_ms, now_ms)) : Json();
}

// A path can hold text that isn't valid Unicode, so it is repaired before it goes into JSON.
Json path_or_null(const std::filesystem::path& path) {
    return path.empty() ? Json() : Json(repair_utf8(path.native()));
}

// Frames may spell the key either way; without both, the id is null.
Json frame_id(const Json& frame) {
    const Json* id = first_member(frame, {"frame_id", "frameId"});
    return id ? *id : Json();
}

// Without a port there is no address to show. An empty path gives the bare base address.
Json url_of(const SidecarRuntimeState& state, std::string_view path) {
    return state.port ? Json(fmt::format("http://{}:{}{}", state.host, *state.port, path)) : Json();
}

Json debug_url(const SidecarRuntimeState& state) { return state.debug ? url_of(state, "/debug.jpg") : Json(); }

Json teammate_hud_summary(const Json& frame) {
    const Json* hud = first_member(frame, {"teammate_hud", "teammateHud", "ally_hud_status", "allyHudStatus"});
    // Null, unlike an object with empty fields, tells the caller that this frame has no such data;
    // the health payload then tries the stable frame.
    if (!hud) return {};
    Json summary = Json::object();
    for (std::string_view copied : {"enabled", "status", "available", "source", "layout", "summary"})
        summary.set(copied, (*hud)[copied]);
    const Json* layout_source = first_member(*hud, {"layout_source", "layoutSource"});
    summary.set("layout_source", layout_source ? *layout_source : Json());
    const Json& slots = (*hud)["slots"];
    // Anything but an array counts as no slots, so the field stays a number.
    summary.set("slot_count", slots.is_array() ? slots.size() : 0);
    return summary;
}

// The sidecar's own answer counts first, but not once it has stopped running or its source is
// lost.
bool has_state(const SidecarRuntimeState& state) {
    if (state.status != "running" || state.visual_source_unavailable) return false;
    const Json* reported = first_member(state.health_document, {"has_state", "hasState"});
    const auto answer = reported ? reported->as_bool() : std::nullopt;
    // Without a yes or no from the health document, having a raw frame is the answer. A reported
    // false therefore wins even when a raw frame is there.
    return answer.value_or(!state.raw_frame.is_null());
}

// Each value goes in under both spellings, for readers of either. visual_ready comes from the
// caller, so that this part can't disagree with the rest of the same document.
void add_quality(Json& view, const SidecarRuntimeState& state, bool visual_ready) {
    const auto evidence = visual_evidence_status(state, visual_ready);
    set_both(view, "visualSourceUnavailable", "visual_source_unavailable", state.visual_source_unavailable);
    set_both(view, "visualQualityDegraded", "visual_quality_degraded", state.visual_quality_degraded);
    set_both(view, "visualQualityReason", "visual_quality_reason", text_value_or_null(state.visual_quality_reason));
    set_both(view, "visualEvidenceSchemaVersion", "visual_evidence_schema_version", "tarnivel_visual_evidence_v1");
    set_both(view, "visualEvidenceStatus", "visual_evidence_status", evidence.status);
    set_both(view, "visualEvidenceReason", "visual_evidence_reason", text_value_or_null(evidence.reason));
}

// The reason is also given as capture_target_sync_error, so the two fields hold the same text or
// are both null.
void add_capture_target(Json& view, const SidecarRuntimeState& state) {
    const auto target = capture_target_readiness(state);
    const Json reason = text_value_or_null(state.capture_target_reason);
    set_both(view, "captureTargetReady", "capture_target_ready", target.ready);
    set_both(view, "captureTargetStatus", "capture_target_status", target.status);
    set_both(view, "captureTargetReason", "capture_target_reason", reason);
    view.set("capture_target_sync_error", reason);
}

}

void copy_observation_identity(Json& target, const Json& source_freshness) {
    constexpr std::size_t longest_id = 128;
    const Json* id = source_freshness.find("sourceInstanceId");
    const std::string_view id_text = id ? text_of(*id) : std::string_view();
    // A null id is copied as it is, and a text of 1 to 128 bytes too. With an empty one, one of
    // 129 bytes or another kind of value, the target keeps what it had.
    if (id && (id->is_null() || (!id_text.empty() && id_text.size() <= longest_id)))
        target.set("sourceInstanceId", *id);
    // Null or an unsigned number passes; a negative number or a text is left out and doesn't fail
    // the whole copy.
    for (std::string_view key : {"sourceGeneration", "observationSeq", "freshForMs"})
        if (const Json* number = source_freshness.find(key); number && (number->is_null() || number->as_u64()))
            target.set(key, *number);
}

Json sidecar_source_health(const SidecarRuntimeState& state, std::uint64_t now_ms) {
    const bool is_fresh = stable_frame_is_fresh(state, now_ms);
    const auto evidence = visual_evidence_status(state, is_fresh);
    // A fresh stable frame already implies a running sidecar, a source and an undegraded picture,
    // so evidence is "ready" exactly when is_fresh holds. A new condition in either function can
    // part the two, and then both have to agree here.
    const bool is_usable = is_fresh && evidence.status == "ready";
    // The observed time is that of the stable frame while it is fresh, and otherwise that of the
    // raw frame, so that a consumer can still see how old the last picture is. It is empty when
    // there was no raw frame either.
    Json health = evidence::visual_evidence_source_health({
        .source = "ostrel_sidecar",
        .source_status = state.status,
        .status = evidence.status,
        .reason = evidence.reason,
        .observed_at_ms = is_fresh ? state.stable_frame_at_ms : state.raw_frame_at_ms,
        .generated_at_ms = now_ms,
        .source_available = evidence.source_available,
        .quality_accepted = is_usable,
        .usable = is_usable,
    });
    copy_observation_identity(health, state.freshness.source_freshness(state.fresh_for_ms));
    return health;
}

Json sidecar_visual_evidence(const SidecarRuntimeState& state, std::uint64_t now_ms) {
    // This one answer also decides whether the stable frame and its age are shown below. A stale
    // one becomes null, while the raw frame and its age are given however old they are.
    const bool visual_ready = stable_frame_is_fresh(state, now_ms);
    // Success is false just for "missing_exe" and "failed": a sidecar that is idle or disabled
    // still counts as success.
    Json view = Json::object({{"success", !one_of(state.status, {"missing_exe", "failed"})},
                              {"enabled", state.enabled},
                              {"status", state.status},
                              {"port", state.port},
                              {"url", url_of(state, "")},
                              {"debug_url", debug_url(state)},
                              {"raw_hp_state", state.raw_frame},
                              {"stable_hp_state", visual_ready ? state.stable_frame : Json()},
                              {"raw_age_ms", age_of(state.raw_frame_at_ms, now_ms)},
                              {"stable_age_ms", visual_ready ? age_of(state.stable_frame_at_ms, now_ms) : Json()},
                              {"stable_ttl_ms", state.fresh_for_ms},
                              {"health", state.health_document},
                              {"last_error", text_value_or_null(state.last_error)}});
    add_quality(view, state, visual_ready);
    return view;
}

Json sidecar_health_payload(const SidecarRuntimeState& state, std::uint64_t now_ms) {
    const bool visual_ready = stable_frame_is_fresh(state, now_ms);
    // Ready means that the process answers, not that the picture can be used: a health document
    // without a frame is enough. Whether the picture is usable is told by visual_ready.
    const bool ready = state.status == "running" && !(state.raw_frame.is_null() && state.health_document.is_null());
    // The rate from the health document goes first, and the frame's own is used when that one is
    // missing or no number.
    const auto health_fps = state.health_document["fps"].as_f64(), frame_fps = state.raw_frame["fps"].as_f64();
    Json view = state.freshness.source_freshness(state.fresh_for_ms);
    // Unlike in the visual evidence, the stable age is given here even when the frame is stale.
    // The field "running" tells whether a process is held, so it can be true while the status
    // isn't "running".
    const Json::Field members[] = {{"success", true},
                                   {"enabled", state.enabled},
                                   {"status", state.status},
                                   {"port", state.port},
                                   {"fps", rounded_number_value(health_fps ? health_fps : frame_fps, 2)},
                                   {"frame_id", frame_id(state.raw_frame)},
                                   {"observedAtMs", state.freshness.last_accepted_ms()},
                                   {"degraded", state.raw_frame["degraded"].as_bool().value_or(false)},
                                   {"running", state.is_held()},
                                   {"external", state.external},
                                   {"scheduled_stop_at", state.scheduled_stop_at},
                                   {"startup_age_ms", age_of(state.started_at_ms, now_ms)},
                                   {"stable_age_ms", age_of(state.stable_frame_at_ms, now_ms)},
                                   {"raw_age_ms", age_of(state.raw_frame_at_ms, now_ms)},
                                   {"restart_count", state.restart_count},
                                   {"consecutive_errors", state.consecutive_errors},
                                   {"last_error", text_value_or_null(state.last_error)},
                                   {"exe_path", path_or_null(state.exe_path)},
                                   {"config_path", path_or_null(state.config_path)},
                                   {"debug_url", debug_url(state)},
                                   {"ready", ready}};
    for (const auto& [key, value] : members) view.set(key, std::move(value));
    set_both(view, "serviceReady", "service_ready", ready);
    set_both(view, "hasState", "has_state", has_state(state));
    set_both(view, "visualReady", "visual_ready", visual_ready);
    set_both(view, "stateReady", "state_ready", visual_ready);
    // The raw frame goes first because it is newer; the stable one fills in when the raw one has
    // no such section at all.
    Json hud = teammate_hud_summary(state.raw_frame);
    if (hud.is_null()) hud = teammate_hud_summary(state.stable_frame);
    set_both(view, "teammateHud", "teammate_hud", std::move(hud));
    add_quality(view, state, visual_ready);
    add_capture_target(view, state);
    return view;
}

Json sidecar_model_versions(const SidecarRuntimeState& state) {
    // A frame without models gives an empty object, so that readers can go through it without a
    // check for null.
    const Json* models = newest_frame(state).find("models");
    return models ? *models : Json::object();
}

Json sidecar_status_payload(const SidecarRuntimeState& state, std::uint64_t now_ms) {
    // The raw frame, or the stable one when there is none, supplies the rate, id, degraded flag
    // and HUD here. The health payload takes the first three from the raw frame alone, so the two
    // documents can differ.
    const Json& frame = newest_frame(state);
    const auto health_fps = state.health_document["fps"].as_f64();
    Json view = Json::object({{"enabled", state.enabled},
                              {"status", state.status},
                              {"port", state.port},
                              {"fps", rounded_number_value(health_fps ? health_fps : frame["fps"].as_f64(), 2)},
                              {"frame_id", frame_id(frame)},
                              {"degraded", frame["degraded"].as_bool().value_or(false)},
                              {"visual_quality_degraded", state.visual_quality_degraded},
                              {"visual_quality_reason", text_value_or_null(state.visual_quality_reason)},
                              {"last_error", text_value_or_null(state.last_error)},
                              {"model_versions", sidecar_model_versions(state)},
                              {"restart_count", state.restart_count},
                              {"consecutive_errors", state.consecutive_errors},
                              {"stable_age_ms", age_of(state.stable_frame_at_ms, now_ms)},
                              {"raw_age_ms", age_of(state.raw_frame_at_ms, now_ms)}});
    set_both(view, "teammateHud", "teammate_hud", teammate_hud_summary(frame));
    return view;
}

}
