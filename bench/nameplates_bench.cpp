#include <benchmark/benchmark.h>
#include "platform/ocr/text_reader.hpp"
#include "services/sidecar/nameplate_reading.hpp"
#include "support/drawn_text/drawn_text.hpp"

// A fight: five enemies' names are read before the next frame comes, 250 ms later, and the game needs the processor.
namespace tarnivel::sidecar {
namespace {

void five_nameplates(benchmark::State& state) {
    const char* const names[] = {"Hide on bush", "Ruler King", "xX Teemo 99", "旅行者", "Keria"};
    NameplateLevelRoster roster{"c", "7001", {}};
    std::vector<BgrFrame> plates;
    for (const char* name : names) {
        roster.names[*normalize_nameplate_name(name)] = {name};
        plates.push_back(test::draw_text({.text = name, .width = 120, .height = 20, .x = 3, .y = 0}));
    }
    const auto recognizer = open_text_recognizer();
    if (!recognizer) return state.SkipWithError(recognizer.error().text().c_str());
    for (auto _ : state)
        for (std::size_t i = 0; i < plates.size(); ++i) {
            ++plates[i].pixels.front();  // the same picture isn't read again
            if (recognize_nameplate_crop(plates[i], roster, **recognizer) != names[i])
                return state.SkipWithError("a name wasn't read");
        }
}

BENCHMARK(five_nameplates)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

}
}
