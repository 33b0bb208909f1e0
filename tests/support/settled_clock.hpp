#pragma once
#include <chrono>
#include "base/core/atomic_file.hpp"
#include "base/core/clock.hpp"
#include "platform/system/runtime_env.hpp"

namespace tarnivel::test {

// As if the machine's clock had been right for days, or had just leapt ahead by so many.
inline void settle_clock_in(const std::filesystem::path& data_folder, std::chrono::days ahead = {}) {
    const std::int64_t now = system_clock().unix_ms(), settled = now - std::chrono::milliseconds(ahead).count();
    static_cast<void>(
        replace_json(data_folder / "clock.json", Json::object({{"settledMs", settled}, {"waitingMs", now}})));
}

// In the test's own data folder
inline void settle_clock(std::chrono::days ahead = {}) { settle_clock_in(app_data_dir().value(), ahead); }

}
