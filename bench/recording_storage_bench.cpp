/*
 * Times a dry run of the storage maintenance over 300 finished recordings, which are written to
 * the disk once, ahead of the timed loop.
 */
#include <benchmark/benchmark.h>
#include "base/core/atomic_file.hpp"
#include "data_folder.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/storage/maintenance.hpp"

// What "Make room" waits for before it asks the player: a year of matches with their pictures.
namespace tarnivel::recording {
namespace {

void dry_run_over_300_recordings(benchmark::State& state) {
    const DataFolder data;
    const fs::path root = recording_raw_root().value();
    for (int match = 0; match < 300; ++match) {
        const fs::path folder = root / fmt::format("game_{}{}", match, session_suffix);
        fs::create_directories(folder / session_files::scene_frames);
        create_file(folder / session_files::manifest, R"({"lifecycleStatus":"finished"})").value();
        create_file(folder / session_files::scene_index, R"({"scenes":[]})").value();
        // With the manifest and the scene index that makes 200 files a folder, 60,000 in all. The
        // pictures are created without content.
        for (int i = 0; i < 198; ++i)
            FileWriter::create(folder / session_files::scene_frames / fmt::format("{}.png", i)).value();
    }
    // The manifests alone exceed one byte, so the limit is broken from the start. A dry run leaves
    // each pass the same folders.
    const Json options = Json::object({{"dryRun", true}, {"maxBytes", 1}});
    for (auto _ : state) benchmark::DoNotOptimize(run_storage_maintenance(options, ""));
}
BENCHMARK(dry_run_over_300_recordings)->Unit(benchmark::kMillisecond);

}
}
