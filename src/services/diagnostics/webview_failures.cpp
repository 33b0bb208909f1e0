#include "services/diagnostics/webview_failures.hpp"
#include <algorithm>
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "services/diagnostics/reported_windows.hpp"

namespace tarnivel::diagnostics {

namespace {

constexpr log::Target log_target{"tarnivel_app_lib::client_diagnostics::webview_failures"};

constexpr std::string_view final_state = "disposed", states[] = {"observing", "failed", final_state};

constexpr std::string_view failure_names[] = {
    "browser_process_exited",      "render_process_exited",       "render_process_unresponsive",
    "frame_render_process_exited", "utility_process_exited",      "sandbox_helper_process_exited",
    "gpu_process_exited",          "ppapi_plugin_process_exited", "ppapi_broker_process_exited"};
constexpr int exited_kind = 1, silent_kind = 2;

constexpr std::size_t most_recent = 32, most_logged = 12;
constexpr std::uint64_t repeats_within_ms = 5'000, minute_ms = 60'000;

}

std::string_view failure_name(const WebviewFailure& failure) {
    const int kind = failure.kind.value_or(-1);
    return kind >= 0 && kind < std::ssize(failure_names) ? failure_names[kind] : "unknown_process_failure";
}

void WebviewFailures::install_process_failure_observer(const WebWindow& window) {
    const auto generation = register_webview_observer(window.label());
    if (!generation) return;
    window.on_event([this, generation = *generation](const WebWindow& observed, const WindowEvent& event) {
        using enum WindowEvent::Kind;
        // One that the program itself has ended, for a better one, hasn't failed.
        if (event.kind == process_ended && event.reason != "terminated")
            record_webview_process_failure(observed.label(), generation,
                                           {.kind = exited_kind, .reason = event.reason_code});
        if (event.kind == process_unresponsive)
            record_webview_process_failure(observed.label(), generation, {.kind = silent_kind});
        if (event.kind == destroyed) update_webview_observer(observed.label(), generation, final_state);
    });
    update_webview_observer(window.label(), *generation, "observing");
}

std::optional<std::uint64_t> WebviewFailures::register_webview_observer(std::string_view label) {
    const std::string_view known = reported_window(label);
    if (known.empty()) return {};
    const auto state = state_.lock();
    WebviewSurfaceObserver& observer = state->observers[known];
    observer = {.generation = observer.generation + 1, .updated_at_ms = clock_.unix_ms_u64()};
    return observer.generation;
}

void WebviewFailures::update_webview_observer(std::string_view label, std::uint64_t generation, std::string_view status,
                                              std::optional<int> registration_error) {
    const auto known = std::ranges::find(states, status);
    const auto state = state_.lock();
    const auto found = state->observers.find(label);
    if (known == std::end(states) || found == state->observers.end()) return;
    WebviewSurfaceObserver& observer = found->second;
    if (observer.generation != generation || observer.state == final_state) return;
    observer = {*known, generation, registration_error, clock_.unix_ms_u64()};
}

bool WebviewFailures::Entry::is_repeated_by(const Entry& later) const {
    return surface == later.surface && generation == later.generation && failure == later.failure &&
           ms_since(last_ms, later.last_ms) < repeats_within_ms;
}

bool WebviewFailures::State::take(Entry entry) {
    const std::uint64_t now = entry.last_ms;
    ++failures;
    const auto same = std::ranges::find_if(recent, [&](const Entry& known) { return known.is_repeated_by(entry); });
    const bool is_repeat = same != recent.end();
    if (is_repeat) {
        entry.first_ms = same->first_ms;
        entry.repeats = same->repeats + 1;
        recent.erase(same);
    }
    recent.push_back(entry);
    if (recent.size() > most_recent) {
        recent.pop_front();
        ++evicted;
    }
    while (!logged_at_ms.empty() && has_passed(logged_at_ms.front(), now, minute_ms)) logged_at_ms.pop_front();
    if (is_repeat || logged_at_ms.size() >= most_logged) {
        ++not_logged;
        return false;
    }
    logged_at_ms.push_back(now);
    return true;
}

void WebviewFailures::record_webview_process_failure(std::string_view label, std::uint64_t generation,
                                                     const WebviewFailure& failure) {
    {
        const auto state = state_.lock();
        const auto observer = state->observers.find(label);
        if (observer == state->observers.end() || generation == 0 || generation > observer->second.generation) return;
        const std::uint64_t now = clock_.unix_ms_u64();
        if (!state->take({observer->first, generation, failure, now, now})) return;
    }
    log::warn(log_target, "webview native process failure",
              {{"surface", label},
               {"observer_generation", generation},
               {"kind", failure_name(failure)},
               {"kind_code", failure.kind},
               {"failure_reason_code", failure.reason},
               {"exit_code", failure.exit_code},
               {"query_hresult", failure.query_error}});
    if (tell_) tell_(label, failure);
}

Json WebviewFailures::Entry::to_json() const {
    return Json::object({{"surface", surface},
                         {"observerGeneration", generation},
                         {"kind", failure_name(failure)},
                         {"kindCode", failure.kind},
                         {"failureReasonCode", failure.reason},
                         {"exitCode", failure.exit_code},
                         {"queryHresult", failure.query_error},
                         {"occurredAtUnixMs", first_ms},
                         {"lastOccurredAtUnixMs", last_ms},
                         {"repeatCount", repeats}});
}

Json WebviewFailures::snapshot() const {
    Json surfaces = Json::object(), recent = Json::array();
    const auto state = state_.lock();
    for (const auto& [label, observer] : state->observers)
        surfaces.set(label, Json::object({{"observerGeneration", observer.generation},
                                          {"observerStatus", observer.state},
                                          {"registrationHresult", observer.registration_error},
                                          {"observedAtUnixMs", observer.updated_at_ms}}));
    for (const Entry& entry : state->recent) recent.push(entry.to_json());
    return Json::object({{"schemaVersion", "webview_process_failures_v1"},
                         {"scope", "native_webview_notifications_not_game_process_crashes"},
                         {"failureCount", state->failures},
                         {"evictedEvents", state->evicted},
                         {"suppressedLogEvents", state->not_logged},
                         {"surfaces", std::move(surfaces)},
                         // The ring's newest entry is always the last one that happened.
                         {"lastFailure", state->recent.empty() ? Json() : state->recent.back().to_json()},
                         {"recent", std::move(recent)}});
}

}
