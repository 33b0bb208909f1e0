/*
 * Sends floods of events from the application to a page and checks what they cost: the memory that
 * stays allocated and the number of turns the page needs to hear them. The page starts a flood by
 * invoking "next", and its listener counts what arrives.
 */
#include <malloc.h>
#include "support/pages/page_test.hpp"

// There only in builds that check addresses; these have an allocator of their own.
extern "C" [[gnu::weak]] std::size_t __sanitizer_get_current_allocated_bytes();

namespace tarnivel::test {

using Events = PageTest;

// A weak function that was not linked in has a null address, and the count then comes from glibc.
static std::size_t allocated_bytes() {
    return __sanitizer_get_current_allocated_bytes ? __sanitizer_get_current_allocated_bytes() : mallinfo2().uordblks;
}

TEST_F(Events, LeaveNothingBehind) {
    constexpr std::size_t payload_size = 10'000;
    const Json payload = std::string(payload_size, 'x');
    std::vector<std::size_t> allocated;  // after each hundred
    commands["next"] = [&](Invocation invocation) {
        invocation.resolve({});
        allocated.push_back(allocated_bytes());
        if (allocated.size() > 20) return finish("done");
        for (int count = 0; count < 100; ++count) EXPECT_TRUE(application->emit("tarn:data", payload));
    };
    run("let heard = 0; await listen('tarn:data', () => { if (++heard % 100 === 0) invoke('next'); }); "
        "invoke('next');");
    // Between the two samples lie ten rounds of 100 events, 10 MB of payload in all. Growth has to
    // stay below 1 MB, so a copy kept of each event would fail; the first ten rounds are left out
    // as warming up.
    EXPECT_LT(allocated.at(20), allocated.at(10) + 100 * payload_size);
}

TEST_F(Events, ReachAPageThatLagsAllAtOnce) {
    constexpr int flood = 3000;
    commands["next"] = [&](Invocation invocation) {
        invocation.resolve({});
        for (int count = 0; count < flood; ++count) EXPECT_TRUE(application->emit("tarn:count", count));
    };
    // What a page has to draw, it draws after each turn.
    const Json found = run(fmt::format(R"(
        const heard = [];
        let turns = 0, drawn = true;
        await listen('tarn:count', (count) => {{
            heard.push(count);
            if (drawn) queueMicrotask(() => {{ drawn = true; ++turns; }});
            drawn = false;
            if (heard.length === {}) setTimeout(() => finish([heard.every((count, at) => count === at), turns]));
        }});
        invoke('next');)",
                                       flood));
    EXPECT_EQ(found[0], Json(true)) << "in their order";
    // The first event after a turn queues a microtask, which waits until the running script is
    // through. Events that come in one script thus count as one turn; 3000 separate deliveries
    // would count up to 3000.
    EXPECT_LT(found[1].as_i64(), 100);
}

}
