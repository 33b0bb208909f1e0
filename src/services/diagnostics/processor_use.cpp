/*
 * Turns processor times that only add up into percentages: two readings of one process give the
 * time it used and the time that passed between them. ProcessorHistory and WebViewProcessorUse
 * keep the earlier reading themselves, so each call is measured against the one before it and a
 * first call has no percentage. The history also keeps its last 12 samples and the busiest one,
 * while the web view's side compares a whole list by pid and sends its result through the same
 * reduction that other JSON values can be put through.
 */
#include "services/diagnostics/processor_use.hpp"
#include <ranges>
#include "services/diagnostics/kept_values.hpp"

namespace tarnivel::diagnostics {

namespace {

constexpr std::string_view percent_basis = "100_percent_equals_one_logical_core";
constexpr std::string_view web_view_scope = "main_webview_environment";
constexpr std::size_t most_samples = 12, most_processes = 128;
constexpr double most_percent = 409'600;  // of 4096 cores

std::optional<ProcessorReading> reading(const std::optional<ProcessTimes>& times, TimePoint at) {
    return times ? std::optional(ProcessorReading{*times, at}) : std::nullopt;
}

std::string_view name_of(WebViewProcess::Kind kind) {
    return kind == WebViewProcess::Kind::renderer ? "renderer" : "utility";
}

}

// 500 ms of work in 1000 ms give 50, and 3000 ms in 2000 ms give 150, as several cores can work at
// once. Two readings at the same moment give nothing, which avoids a division by zero.
std::optional<double> ProcessorUse::single_core_percent() const {
    return interval_ms > 0 ? std::optional(cpu_ms / interval_ms * 100) : std::nullopt;
}

std::optional<ProcessorUse> processor_use(const std::optional<ProcessorReading>& before,
                                          const std::optional<ProcessorReading>& now) {
    // A pid can be given to a new process. Its start differs then, and the difference of the two
    // times would mean nothing.
    if (!before || !now || before->times.started != now->times.started) return {};
    const ProcessorUse use{.cpu_ms = now->times.cpu_ms - before->times.cpu_ms,
                           .interval_ms = std::chrono::duration<double, std::milli>(now->at - before->at).count()};
    return use.cpu_ms >= 0 && use.interval_ms >= 0 ? std::optional(use) : std::nullopt;
}

void ProcessorHistory::record(std::uint64_t now_ms, TimePoint now, const std::optional<ProcessTimes>& times) {
    const auto present = reading(times, now);
    const auto use = processor_use(before_, present);
    // Replaced even when there are no times, so after a gap the first sample has no percentage
    // again and the second has one.
    before_ = present;
    const auto percent = use ? use->single_core_percent() : std::nullopt;
    Json sample = Json::object({{"sampledAtUnixMs", now_ms},
                                {"cpuSampleAvailable", times.has_value()},
                                {"processCpuMs", times ? Json(times->cpu_ms) : Json()},
                                {"cpuDeltaMs", use ? Json(use->cpu_ms) : Json()},
                                {"sampleIntervalMs", use ? Json(use->interval_ms) : Json()},
                                {"singleCorePercent", percent}});
    // Without a peak the value to beat is -1, so even a first 0 percent becomes the peak. Of equal
    // samples the earlier stays. The copy is made here because the next line moves the sample
    // away.
    if (percent && *percent > std::as_const(peak_)["singleCorePercent"].as_f64().value_or(-1)) peak_ = sample;
    recent_.push_back(std::move(sample));
    if (recent_.size() > most_samples) recent_.pop_front();
}

Json ProcessorHistory::to_json() const {
    return Json::object({{"recent", Json(Json::Items(recent_.begin(), recent_.end()))},
                         {"peak", peak_},
                         {"cpuPercentBasis", percent_basis}});
}

Json process_performance(const ProcessorHistory& program, const ProcessorHistory& sidecar) {
    Json record = program.to_json();
    record.set("schemaVersion", "process_performance_diagnostic_v1");
    record.set("ostrel", sidecar.to_json()).set("scope", "owned_ostrel_child");
    return record;
}

Json WebViewProcessorUse::record(TimePoint now, const std::optional<std::vector<WebViewProcess>>& processes) {
    // The map is emptied first and refilled below with what is found now, so processes that have
    // ended don't pile up in it.
    const auto before = std::exchange(before_, {});
    if (!processes) return {};
    std::vector<WebViewProcess> sorted = *processes;
    // Renderers sort before utility processes, and each kind by pid, so a list that is too long
    // loses the same end each time.
    std::ranges::sort(sorted, {}, [](const WebViewProcess& process) { return std::pair(process.kind, process.pid); });

    Json list = Json::array();
    for (const WebViewProcess& process : sorted | std::views::take(most_processes)) {
        const auto present = reading(process.times, now);
        const auto known = before.find(process.pid);
        const auto use = processor_use(known == before.end() ? std::nullopt : std::optional(known->second), present);
        if (present) before_.emplace(process.pid, *present);
        list.push(Json::object({{"kind", name_of(process.kind)},
                                {"cpuSampleAvailable", present.has_value()},
                                {"singleCorePercent", use ? Json(use->single_core_percent()) : Json()}}));
    }
    return compact_webview_cpu_sample(Json::object({{"scope", web_view_scope}, {"processes", std::move(list)}}));
}

Json compact_webview_cpu_sample(const Json& value) {
    if (!value["processes"].is_array() || value["scope"].as_text() != web_view_scope) return {};
    Json kept = Json::array();
    // The limit applies before kinds are checked, so entries with an unknown kind use up places
    // too.
    for (const Json& process : value["processes"].items() | std::views::take(most_processes)) {
        Json kind = kept_word(process["kind"], {"browser", "renderer", "utility", "sandbox_helper", "gpu",
                                                "ppapi_plugin", "ppapi_broker", "other"});
        if (kind.is_null()) continue;
        const auto percent = kept_number(process["singleCorePercent"], most_percent).as_f64();
        kept.push(Json::object({{"kind", std::move(kind)},
                                {"cpuSampleAvailable", kept_flag(process["cpuSampleAvailable"])},
                                {"singleCorePercent", percent}}));
    }
    return Json::object(
        {{"scope", web_view_scope}, {"processes", std::move(kept)}, {"cpuPercentBasis", percent_basis}});
}

}
