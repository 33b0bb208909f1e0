#pragma once
#include <atomic>
#include <filesystem>
#include <functional>
#include <optional>
#include "base/core/async.hpp"

namespace tarnivel::recording {

struct FreeSpace {
    enum class Probe { none_yet, measured, failed };
    Probe probe = Probe::none_yet;
    std::uint64_t bytes = 0;

    std::optional<std::uint64_t> figure() const {
        return probe == Probe::measured ? std::optional(bytes) : std::nullopt;
    }
    std::string_view text() const;  // for the log
    bool operator==(const FreeSpace&) const = default;
};

// How much room is left where a recording lies. A slow disk holds nobody up: the last figure is given, and a new one is
// had beside that.
class FreeSpaceProbe {
public:
    explicit FreeSpaceProbe(TaskPool& tasks);

    FreeSpace read(const std::filesystem::path& folder);
    void refresh(const std::filesystem::path& folder);       // unless that is under way
    FreeSpace measure(const std::filesystem::path& folder);  // waits for the disk

    std::function<std::optional<std::uint64_t>(const std::filesystem::path&)> available_bytes;  // the system's answer

private:
    struct Record {
        std::filesystem::path folder;
        FreeSpace space;
        std::uint64_t sampled_at_ms = 0;
    };
    FreeSpace measure_as(std::uint64_t generation, const std::filesystem::path& folder);

    TaskPool& tasks_;
    Guarded<std::optional<Record>> record_;
    std::atomic<bool> refreshing_ = false;
    std::atomic<std::uint64_t> generation_ = 0;  // of the newest measurement: an older one that ends later is no news
};

}
