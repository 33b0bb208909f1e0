#pragma once
#include <cstddef>
#include <functional>

namespace tarnivel {

// Cuts 0 to `size` into runs of neighbours, as many as the machine has processors but at most `most`, handles each on a
// thread of its own, and returns when all are done.
void in_parallel(std::size_t size, std::size_t most,
                 const std::function<void(std::size_t begin, std::size_t end)>& run);

}
