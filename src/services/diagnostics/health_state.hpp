#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/atomic_file.hpp"

// What a run leaves for the next one, in a small file.
namespace tarnivel::diagnostics {

inline constexpr std::string_view health_state_file = "client-health-state.json";

struct SessionMarker {
    std::string session_id, version;
    std::uint64_t started_at_ms = 0;
    bool clean_exit = false;
};

struct PanicMarker {
    std::string session_id, location, signature;
    std::uint64_t occurred_at_ms = 0;
};

struct HealthState {
    std::optional<SessionMarker> session;
    std::vector<std::string> seen_dumps;
    std::optional<PanicMarker> panic;
};

HealthState load_health_state(const std::filesystem::path& folder);
// Nobody can do anything about a state that wasn't written: the next start then knows less.
void save_health_state(const std::filesystem::path& folder, const HealthState& state, WriteOptions options = {});

}
