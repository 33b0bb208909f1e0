/*
 * Splits a range into nearly equal runs; the calling thread takes the first and std::async the
 * others.
 */
#include "base/core/parallel.hpp"
#include <algorithm>
#include <future>
#include <thread>
#include <vector>

namespace tarnivel {

void in_parallel(std::size_t size, std::size_t most,
                 const std::function<void(std::size_t begin, std::size_t end)>& run) {
    const std::size_t processors = std::max(1u, std::thread::hardware_concurrency());
    const std::size_t runs = std::min({size, most, processors});
    if (runs <= 1) return run(0, size);
    // Rounded up so that nothing is left over, which may need fewer runs: size 5 in 4 runs gives 2
    // each, so 0-2, 2-4 and 4-5.
    const std::size_t each = (size + runs - 1) / runs;
    std::vector<std::future<void>> others;
    for (std::size_t begin = each; begin < size; begin += each)
        others.push_back(std::async(std::launch::async, run, begin, std::min(begin + each, size)));
    run(0, each);
    // get() also rethrows here what a run threw on its thread.
    for (auto& other : others) other.get();
}

}
