#pragma once
#include <cstdint>
#include "base/core/json.hpp"

namespace tarnivel::companion {

// How the companion's workers and its connections fare, in their own words: some 140 members that nobody here reads.
// They are kept for the pages.
class TransportContext {
public:
    explicit TransportContext(std::uint64_t now_ms);

    // Takes every member that can be read. None can be cleared; what is no object changes nothing.
    void apply(const Json& patch, std::uint64_t now_ms);
    const Json& to_json() const { return members_; }

private:
    Json members_;
};

}
