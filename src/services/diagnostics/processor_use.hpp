#pragma once
#include <cstdint>
#include <deque>
#include <map>
#include <optional>
#include <vector>
#include "base/core/clock.hpp"
#include "base/core/json.hpp"
#include "platform/system/process_load.hpp"

// How much of the processor the program takes, from one look at it to the next. 100 percent are one logical core.
namespace tarnivel::diagnostics {

struct ProcessorReading {
    ProcessTimes times;
    TimePoint at;
};
struct ProcessorUse {
    double cpu_ms = 0, interval_ms = 0;
    std::optional<double> single_core_percent() const;
};
// Nothing unless both readings are of the same process.
std::optional<ProcessorUse> processor_use(const std::optional<ProcessorReading>& before,
                                          const std::optional<ProcessorReading>& now);

// The last minute of a process, and its busiest moment
class ProcessorHistory {
public:
    // No times when there is no such process at the moment.
    void record(std::uint64_t now_ms, TimePoint now, const std::optional<ProcessTimes>& times);
    Json to_json() const;

private:
    std::deque<Json> recent_;
    Json peak_;
    std::optional<ProcessorReading> before_;
};

// The record of the program and its sidecar
Json process_performance(const ProcessorHistory& program, const ProcessorHistory& sidecar);

// A process that draws the main window's page, or works for it
struct WebViewProcess {
    enum class Kind : std::uint8_t { renderer = 1, utility = 2 };
    std::uint32_t pid = 0;
    Kind kind{};
    std::optional<ProcessTimes> times;
};
class WebViewProcessorUse {
public:
    // Null without a list, and then the next one starts anew.
    Json record(TimePoint now, const std::optional<std::vector<WebViewProcess>>& processes);

private:
    std::map<std::uint32_t, ProcessorReading> before_;
};

// What may be kept of that record. What was reduced once stays as it is.
Json compact_webview_cpu_sample(const Json& value);

}
