#pragma once
#include <functional>
#include <string_view>
#include "base/core/async.hpp"
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::coach {

// The windows that speak and show: a test has none of its own.
struct VoiceWindows {
    std::function<bool(std::string_view label)> exists;
    std::function<bool(std::string_view label)> is_visible;
    std::function<void(std::string_view label, std::string_view channel, Json value)> tell;
    std::function<void(std::string_view channel, Json value)> tell_all;

    // The companion, and what is written beside it
    std::function<void()> show_companion;
    std::function<bool()> open_captions;  // false where there is no companion, or it shows something else
    std::function<void()> close_captions;

    static VoiceWindows of(Application& application);
};

// What a window asks of the coach's voice
struct VoiceCall {
    const bridge::ServiceContext& context;
    const VoiceWindows& windows;
    std::string_view window;  // its label
    const Json& payload;
    Scope scope;  // of its answer

    bool is_from_overlay() const { return window == "overlay-main"; }
    bool is_from_main() const { return window == "main"; }
    std::uint64_t now_ms() const;
};

}
