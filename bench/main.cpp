#include <benchmark/benchmark.h>
#include "base/core/log.hpp"
extern "C" {
#include <libavutil/log.h>
}

namespace {
struct Silence : tarnivel::log::Sink {
    tarnivel::log::Level most_verbose() const override { return tarnivel::log::Level::error; }
    bool takes(tarnivel::log::Level, std::string_view) const override { return false; }
    void write(const tarnivel::log::Event&) override {}
};
}

// Only the figures are of interest, and made-up matches give the program much to warn of.
int main(int count, char** arguments) {
    tarnivel::log::set_sink(std::make_shared<Silence>());
    ::av_log_set_level(AV_LOG_QUIET);
    benchmark::Initialize(&count, arguments);
    if (benchmark::ReportUnrecognizedArguments(count, arguments)) return 1;
    benchmark::RunSpecifiedBenchmarks();
    return 0;
}
