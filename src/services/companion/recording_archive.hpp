#pragma once
#include <cstdint>
#include "base/core/json.hpp"

namespace tarnivel::companion {

// What there is of the match's recording, as whoever records reports it. The companion only refers to that: it never
// records by itself.
class RecordingArchive {
public:
    explicit RecordingArchive(std::uint64_t now_ms);

    // Takes every field that can be read. Without one nothing changes, not even the time.
    void apply(const Json& patch, std::uint64_t now_ms);
    const Json& to_json() const { return fields_; }

private:
    Json fields_;
};

}
