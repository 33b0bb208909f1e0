#include <benchmark/benchmark.h>
#include "services/mayhem/recognition/panel_observation.hpp"
#include "support/drawn_text/drawn_offer.hpp"

// Three augments are on offer, and the player is about to choose: ten times a second somebody looks.
namespace tarnivel::mayhem {
namespace {

void read_offer(benchmark::State& state) {
    AugmentEntries entries{{1, "1", "珠光护手", ""}, {2, "2", "歌利亚巨人", ""}, {3, "3", "面包和果酱", ""}};
    while (entries.size() < 250) entries.push_back({entries.size() + 1, "other", "另一个强化符文", "Another Augment"});
    const ClientSize size{1920, 1080};
    OfferPicture picture{.captured = capture_bounds_for_cards(offer_card_regions(size, 3), size),
                         .client = {0, 0, size.width, size.height},
                         .backend = "wgc_window"};
    picture.frame = crop_frame(test::draw_offer(size.width, size.height, {"珠光护手", "歌利亚巨人", "面包和果酱"}),
                               picture.captured);
    CardReader reader(installed_text_readers());
    if (!reader.load()) return state.SkipWithError("no models");
    RecognitionPolicy policy;
    policy.bind(size, "0x1");
    const bool changes = state.range(0) == 1;
    unsigned shade = 0;
    for (auto _ : state) {
        if (changes) {
            // What was read a moment ago isn't read again, so there are more pictures than the reader remembers.
            const auto change = std::uint8_t((shade ^ (shade + 1)) & 15);
            ++shade;
            for (std::uint8_t& part : picture.frame.pixels) part ^= change;
        }
        const auto read = observe_offer_panel(reader, policy, picture, entries, std::chrono::steady_clock::now());
        if (!read || matched_slots(read->slots).count() != 3) return state.SkipWithError("the cards weren't read");
    }
}

BENCHMARK(read_offer)
    ->ArgName("changed")
    ->Arg(1)
    ->Arg(0)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();

}
}
