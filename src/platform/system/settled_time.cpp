#include "platform/system/settled_time.hpp"
#include <algorithm>
#include <mutex>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "platform/system/machine.hpp"
#include "platform/system/runtime_env.hpp"

namespace tarnivel {

namespace {

constexpr std::uint64_t day_ms = 86'400'000, drift_ms = 3'600'000;

ClockHistory read_history(const fs::path& file) {
    const Json stored = read_json(file).value_or(Json());
    const auto number = [&](std::string_view key) { return stored[key].as_u64().value_or(0); };
    return {number("settledMs"), {number("waitingMs"), number("runningMs"), std::string(text_of(stored["start"]))}};
}

Json history_json(const ClockHistory& history) {
    return Json::object({{"settledMs", history.settled_ms},
                         {"waitingMs", history.waiting.unix_ms},
                         {"runningMs", history.waiting.running_ms},
                         {"start", history.waiting.start}});
}

// The clock was set since. While the machine was off nobody can tell.
bool has_leapt(const ClockReading& then, const ClockReading& now) {
    return then.start == now.start && now.running_ms >= then.running_ms &&
           ms_apart(now.unix_ms, then.unix_ms + (now.running_ms - then.running_ms)) > drift_ms;
}

}

ClockHistory with_reading(ClockHistory history, const ClockReading& now) {
    const ClockReading& waiting = history.waiting;
    if (now.unix_ms < waiting.unix_ms || has_leapt(waiting, now))
        return {std::min(history.settled_ms, now.unix_ms), now};
    if (now.unix_ms - waiting.unix_ms < day_ms) return history;
    return {waiting.unix_ms, now};
}

std::uint64_t settled_time_ms(const Clock& clock) {
    static std::mutex one;
    const std::lock_guard lock(one);
    const auto data = app_data_dir();
    if (!data) return 0;
    const fs::path file = *data / "clock.json";
    const ClockHistory before = read_history(file);
    const ClockHistory history = with_reading(before, {clock.unix_ms_u64(), running_ms(), machine_start()});
    // Where it can't be written, the clock only takes longer to settle.
    if (history.waiting.unix_ms != before.waiting.unix_ms)
        static_cast<void>(replace_json(file, history_json(history), {.only_owner = true}));
    return history.settled_ms;
}

}
