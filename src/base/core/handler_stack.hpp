#pragma once
#include <signal.h>
#include <memory>

namespace tarnivel {

// A thread whose stack has run full has no room to say where that was. While this exists, the thread that made it has,
// unless somebody gave it some before.
class HandlerStack {
public:
    HandlerStack() {
        stack_t present{};
        if (::sigaltstack(nullptr, &present) != 0 || !(present.ss_flags & SS_DISABLE)) return;
        room_ = std::make_unique_for_overwrite<char[]>(size);
        const stack_t own{.ss_sp = room_.get(), .ss_flags = 0, .ss_size = size};
        ::sigaltstack(&own, nullptr);
    }
    ~HandlerStack() {
        const stack_t none{.ss_sp = nullptr, .ss_flags = SS_DISABLE, .ss_size = 0};
        if (room_) ::sigaltstack(&none, nullptr);
    }
    HandlerStack(const HandlerStack&) = delete;

private:
    static constexpr std::size_t size = 64 * 1024;
    std::unique_ptr<char[]> room_;
};

}
