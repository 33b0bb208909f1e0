#pragma once
#include <array>
#include <cstdint>
#include <deque>
#include <map>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "base/core/json.hpp"

namespace tarnivel::overlays {

enum class NativeCallKind { show, hide, topmost, mouse_ignore, placement };

// How often each overlay window was changed in the last five minutes: windows that flicker or fight for the top show
// here first.
class NativeCalls {
public:
    explicit NativeCalls(Clock& clock) : clock_(clock) {}

    void record_overlay_native_call(std::string_view label, NativeCallKind kind);
    Json overlay_native_calls_snapshot() const;

private:
    struct Minute {
        std::int64_t start_unix_ms = 0;
        std::array<std::uint64_t, 5> counts{};
    };
    Clock& clock_;
    Guarded<std::map<std::string, std::deque<Minute>, std::less<>>> windows_;
};

}
