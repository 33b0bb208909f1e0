#include "services/diagnostics/input_capture.hpp"
#include <cmath>
#include "services/diagnostics/kept_values.hpp"

namespace tarnivel::diagnostics {

namespace {

constexpr std::uint64_t most_bytes = std::uint64_t{1} << 56;
constexpr double longest_frame_ms = 3'600'000, longest_pause_ms = 60'000;

using Keep = Json (*)(const Json& value);
struct Rule {
    std::string_view key;
    Keep keep;
};
using Rules = std::initializer_list<Rule>;

// Members that the source lacks stay absent.
Json kept_members(const Json& source, Rules rules) {
    Json kept = Json::object();
    for (const auto& [key, keep] : rules)
        if (const Json* value = source.find(key)) kept.set(key, keep(*value));
    return kept;
}
// With them, as null
Json all_members(const Json& source, Rules rules) {
    if (!source.is_object()) return {};
    Json kept = Json::object();
    for (const auto& [key, keep] : rules) kept.set(key, keep(source[key]));
    return kept;
}

Json count(const Json& value) { return kept_count(value); }
Json number(const Json& value) { return kept_number(value); }
Json error_number(const Json& value) { return kept_count(value, std::numeric_limits<std::uint32_t>::max()); }
Json large_count(const Json& value) { return kept_count(value, most_bytes); }

template <double most>
Json bounded(const Json& value) {
    const Json kept = kept_number(value, most);
    return kept.as_f64();  // always with a fraction
}

Json latency(const Json& value) {
    return kept_members(value, {{"sampleCount", count},
                                {"atLeast8Ms", count},
                                {"atLeast16Ms", count},
                                {"atLeast50Ms", count},
                                {"lastSlowAtUnixMs", count},
                                {"maxMs", number},
                                {"lastSlowMs", number}});
}

Json hook_minutes(const Json& value) {
    constexpr std::size_t most_minutes = 5;
    Json minutes = Json::array();
    for (const Json& minute : value.items().first(std::min(value.items().size(), most_minutes)))
        minutes.push(kept_members(minute, {{"minuteStartUnixMs", count},
                                           {"callbackCount", count},
                                           {"p99Us", count},
                                           {"over1Ms", count},
                                           {"snapshotBusy", kept_flag}}));
    return minutes;
}

Json raw_mouse_input(const Json& source) {
    return kept_members(
        source, {{"schemaVersion", [](const Json& v) { return kept_word(v, {"raw_mouse_input_diagnostic_v1"}); }},
                 {"registered", kept_flag},
                 {"started", kept_flag},
                 {"loopExited", kept_flag},
                 {"subscribedMs", count},
                 {"registrationCount", count},
                 {"unregistrationCount", count},
                 {"wakeCount", count},
                 {"inputNotifications", count},
                 {"invalidNotifications", count},
                 {"mousePackets", count},
                 {"drainFailures", count},
                 {"malformedBatches", count},
                 {"lastRegisterError", error_number},
                 {"lastUnregisterError", error_number},
                 {"lastBatchMs", number},
                 {"maxBatchMs", number}});
}

Json mouse_key_sampler(const Json& source) {
    return kept_members(source, {{"running", kept_flag},
                                 {"mouseBinding", kept_flag},
                                 {"overlayVisible", kept_flag},
                                 {"intervalMs", count},
                                 {"sampleCount", count}});
}

Json keyboard_hook(const Json& source) {
    return kept_members(source,
                        {{"schemaVersion", [](const Json& v) { return kept_word(v, {"keyboard_hook_diagnostic_v1"}); }},
                         {"installSucceeded", kept_flag},
                         {"hookThreadRunning", kept_flag},
                         {"installObservedAtUnixMs", count},
                         {"registrationHresult", kept_code},
                         {"routing", latency},
                         {"nextHook", latency}});
}

Json passive_mouse_hook(const Json& source) {
    Json kept = kept_members(
        source, {{"schemaVersion", [](const Json& v) { return kept_word(v, {"passive_mouse_hook_diagnostic_v1"}); }},
                 {"interactionMethod",
                  [](const Json& v) {
                      return kept_word(v, {"ll_hook", "cursor_poll"});
                  }},
                 {"p99Kind", [](const Json& v) { return kept_word(v, {"histogram_upper_bound"}); }},
                 {"hookThreadReady", kept_flag},
                 {"hookWorkerReady", kept_flag},
                 {"drainingOwnedPress", kept_flag},
                 {"timeCriticalPriority", kept_flag},
                 {"installedMs", count},
                 {"installCount", count},
                 {"uninstallCount", count},
                 {"registrationFailures", count},
                 {"snapshotContention", count},
                 {"bridgeContention", count},
                 {"passThroughSwitchCount", count},
                 {"p99FineResolutionUs", count},
                 {"p99TailStartUs", count},
                 {"p99TailRelativeErrorPercent", number},
                 {"routing", latency},
                 {"nextHook", latency}});
    if (source["minutes"].is_array()) kept.set("minutes", hook_minutes(source["minutes"]));
    return kept;
}

Json provider_names(const Json& value) {
    constexpr std::size_t most_names = 8;
    if (!value.is_array()) return {};
    Json names = Json::array();
    for (const Json& name : value.items().first(std::min(value.items().size(), most_names))) {
        const Json known = kept_word(name, {"DmlExecutionProvider", "CUDAExecutionProvider", "CPUExecutionProvider",
                                            "TensorrtExecutionProvider", "OpenVINOExecutionProvider"});
        names.push(known.is_null() ? Json("other") : known);
    }
    return names;
}

// The reason's detail after a colon may hold anything.
Json adapter_reason(const Json& value) {
    const auto text = value.as_text();
    if (!text) return {};
    for (const std::string_view known : {"factory6_unavailable", "rank_out_of_range", "luid_not_in_display_order",
                                         "selected_adapter_init_failed", "not_windows", "enumeration_failed"})
        if (text->starts_with(known) && (text->size() == known.size() || (*text)[known.size()] == ':')) return known;
    return "other";
}

Json inference_adapter(const Json& value) {
    constexpr std::uint64_t most_memory_mb = std::uint64_t{1} << 30, last_rank = 15;
    return all_members(value,
                       {{"name", [](const Json& v) { return is_device_name(v.as_text().value_or("")) ? v : Json(); }},
                        {"vendorId", error_number},
                        {"dedicatedVideoMemoryMb", [](const Json& v) { return kept_count(v, most_memory_mb); }},
                        {"performanceRank", [](const Json& v) { return kept_count(v, last_rank); }},
                        {"selection",
                         [](const Json& v) {
                             return kept_word(v, {"high_performance", "display_order"});
                         }},
                        {"reason", adapter_reason}});
}

Json hp_capture(const Json& source);

Json recent_captures(const Json& value) {
    constexpr std::size_t most_captures = 12;
    Json captures = Json::array();
    for (const Json& entry : value.items().last(std::min(value.items().size(), most_captures)))
        if (entry["observedAtUnixMs"].as_u64() && entry["snapshot"].is_object())
            captures.push(Json::object(
                {{"observedAtUnixMs", entry["observedAtUnixMs"]}, {"snapshot", hp_capture(entry["snapshot"])}}));
    return captures;
}

Json hp_capture(const Json& source) {
    Json kept = kept_members(
        source, {{"method",
                  [](const Json& v) {
                      return kept_word(v, {"mss_gdi_bitblt", "mss", "imagegrab", "offline_image", "unavailable"});
                  }},
                 {"captureBltDisabled", kept_flag},
                 {"workingSetBytes", large_count},
                 {"stateAgeMs", large_count},
                 {"minionTiles", large_count},
                 {"heroTiles", large_count},
                 {"frameTotalMs", bounded<longest_frame_ms>},
                 {"inferenceProviders",
                  [](const Json& v) {
                      return all_members(
                          v, {{"minion", provider_names}, {"hero", provider_names}, {"minimap", provider_names}});
                  }},
                 {"inferenceAdapter", inference_adapter},
                 {"gpuPacing",
                  [](const Json& v) {
                      return all_members(v, {{"modelCostMs", bounded<longest_pause_ms>},
                                             {"frameModelMs", bounded<longest_pause_ms>},
                                             {"intervalMs", bounded<longest_pause_ms>},
                                             {"dutyLimit", bounded<1.0>},
                                             {"limited", kept_flag}});
                  }},
                 {"cpuPriorityClass",
                  [](const Json& v) {
                      return kept_word(v, {"below_normal", "other"});
                  }},
                 {"gpuPriorityClass",
                  [](const Json& v) {
                      return kept_word(v, {"idle", "below_normal", "normal", "above_normal", "high", "realtime"});
                  }},
                 {"gpuPrioritySetStatus", kept_code},
                 {"gpuPriorityReadStatus", kept_code}});
    // It says something about that one way of capturing alone.
    if (kept.contains("captureBltDisabled") && std::as_const(kept)["method"] != "mss_gdi_bitblt")
        kept.set("captureBltDisabled", {});
    if (source["recent"].is_array()) kept.set("recent", recent_captures(source["recent"]));
    return kept;
}

constexpr Rule sections[] = {{"rawMouseInput", raw_mouse_input},
                             {"mouseKeySampler", mouse_key_sampler},
                             {"passiveMouseHook", passive_mouse_hook},
                             {"keyboardHook", keyboard_hook},
                             {"hpCapture", hp_capture}};

}

Json compact_input_capture_section(std::string_view section, const Json& value) {
    const auto known = std::ranges::find(sections, section, &Rule::key);
    return known != std::end(sections) && value.is_object() ? known->keep(value) : Json();
}

}
