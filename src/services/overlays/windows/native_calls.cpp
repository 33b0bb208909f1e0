/*
 * Counts changes to overlay windows by label, minute and kind, and turns the counts into a report.
 * Recording drops old minutes as it goes, while the snapshot only reads; both work under the lock
 * on the shared map.
 */
#include "services/overlays/windows/native_calls.hpp"
#include "services/diagnostics/reported_windows.hpp"

namespace tarnivel::overlays {

namespace {

// Four minutes before the present one are kept, which makes five with it.
constexpr std::int64_t minute_ms = 60'000, kept_ms = 4 * minute_ms;

// Indexed by NativeCallKind, so the order has to follow the enum, and the counts array has to be
// as long.
constexpr std::string_view kind_names[] = {"show", "hide", "topmost", "mouseIgnored", "placement"};

// Integer division cuts off the seconds: 150,000 becomes 120,000.
std::int64_t this_minute(const Clock& clock) { return clock.unix_ms() / minute_ms * minute_ms; }

}

void NativeCalls::record_overlay_native_call(std::string_view label, NativeCallKind kind) {
    const std::int64_t now = this_minute(clock_);
    auto windows = windows_.lock();
    auto& minutes = windows->try_emplace(std::string(label)).first->second;
    while (!minutes.empty() && minutes.front().start_unix_ms < now - kept_ms) minutes.pop_front();
    if (minutes.empty() || minutes.back().start_unix_ms != now) minutes.push_back({.start_unix_ms = now});
    ++minutes.back().counts[static_cast<std::size_t>(kind)];
}

Json NativeCalls::overlay_native_calls_snapshot() const {
    const std::int64_t now = this_minute(clock_);
    Json list = Json::array();
    const auto windows = windows_.lock();
    for (const std::string_view label : diagnostics::reported_overlays) {
        const auto window = windows->find(label);
        Json minutes = Json::array();
        // Steps through the minutes, not the records, so quiet ones appear with zeros. With the
        // present minute at 600,000, the starts run from 360,000 to 600,000. Old records of a
        // window that has gone quiet match no start and stay out.
        for (std::int64_t start = std::max<std::int64_t>(now - kept_ms, 0); start <= now; start += minute_ms) {
            Minute shown{.start_unix_ms = start};
            if (window != windows->end())
                for (const Minute& minute : window->second)
                    if (minute.start_unix_ms == start) shown = minute;
            Json entry = Json::object({{"minuteStartUnixMs", start}});
            for (std::size_t kind = 0; kind < shown.counts.size(); ++kind)
                entry.set(kind_names[kind], shown.counts[kind]);
            minutes.push(std::move(entry));
        }
        list.push(Json::object({{"label", label}, {"minutes", std::move(minutes)}}));
    }
    return Json::object({{"schemaVersion", "overlay_native_calls_v1"}, {"windows", std::move(list)}});
}

}
