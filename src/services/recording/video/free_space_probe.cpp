/*
 * Tells how much disk room a folder has left. Reading hands out the last record and, when that is
 * absent, stale or of another folder, starts a measurement in the background; a caller who needs a
 * new figure can measure and wait. Both ways end in the same function, where a generation number
 * decides whose result is stored.
 */
#include "services/recording/video/free_space_probe.hpp"
#include "base/core/file_streams.hpp"
#include "base/core/numbers.hpp"

namespace tarnivel::recording {

namespace {
constexpr std::uint64_t fresh_ms = 5000;
}

std::string_view FreeSpace::text() const {
    return probe == Probe::measured ? "measured" : probe == Probe::failed ? "failed" : "none_yet";
}

FreeSpaceProbe::FreeSpaceProbe(TaskPool& tasks) : available_bytes(available_disk_space), tasks_(tasks) {}

FreeSpace FreeSpaceProbe::read(const std::filesystem::path& folder) {
    std::optional<Record> known = record_.copy();
    if (known && known->folder != folder) known.reset();
    const std::uint64_t now = tasks_.clock().unix_ms_u64();
    if (!known || has_passed(known->sampled_at_ms, now, fresh_ms)) refresh(folder);
    // The copy was taken before the refresh, so a first read gives none_yet and a stale figure is
    // still given once more.
    return known ? known->space : FreeSpace();
}

void FreeSpaceProbe::refresh(const std::filesystem::path& folder) {
    if (refreshing_.exchange(true)) return;
    tasks_.start("recording: free space", [this, folder, generation = ++generation_](const Scope&) {
        const AtExit done([this] { refreshing_ = false; });
        measure_as(generation, folder);
    });
}

FreeSpace FreeSpaceProbe::measure(const std::filesystem::path& folder) { return measure_as(++generation_, folder); }

FreeSpace FreeSpaceProbe::measure_as(std::uint64_t generation, const std::filesystem::path& folder) {
    const auto bytes = available_bytes(folder);
    const FreeSpace space{bytes ? FreeSpace::Probe::measured : FreeSpace::Probe::failed, bytes.value_or(0)};
    const std::uint64_t now = tasks_.clock().unix_ms_u64();
    const auto record = record_.lock();
    // If measurement 5 was begun while 4 was running, 4 finds the counter at 5 and leaves the
    // record alone, though its own caller still gets its figure.
    if (generation_ == generation) *record = Record{folder, space, now};
    return space;
}

}
