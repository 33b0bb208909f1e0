#include <benchmark/benchmark.h>
#include "base/core/atomic_file.hpp"
#include "data_folder.hpp"
#include "services/overlays/assets/picture_cache.hpp"

// A page of many champions that aren't stored yet, asked for beside a full folder of others.
namespace tarnivel::overlays {
namespace {

void look_up_missing_pictures(benchmark::State& state) {
    const DataFolder data;
    const fs::path pictures = data.path() / "com.tarnivel.desktop.beta/asset_cache/champion_icons";
    fs::create_directories(pictures);
    for (int i = 0; i < 5000; ++i) FileWriter::create(pictures / fmt::format("{:040x}.png", i)).value();
    for (auto _ : state)
        for (int i = 0; i < 200; ++i)
            benchmark::DoNotOptimize(
                resolve_cached_remote_image(fmt::format("https://host/img/champion/{}.png", i)).value());
}
BENCHMARK(look_up_missing_pictures)->Unit(benchmark::kMillisecond);

}
}
