#pragma once
#include <string>
#include "base/core/async.hpp"
#include "platform/capture/region.hpp"

namespace tarnivel {

// Keeps one way of capturing from being tried again and again where it fails: longer and longer from the third failure
// in a row on. It counts for one window at one size; another one starts anew.
class RetryCooldown {
public:
    explicit RetryCooldown(Clock& clock) : clock_(clock) {}

    // The attempt's answer, or a refusal with `capture_retry_cooldown`. Others aren't held up while it runs.
    template <class Attempt>
    auto run(const CaptureTarget& target, std::string_view backend, Attempt attempt) -> decltype(attempt()) {
        const auto generation = begin(target, backend);
        if (!generation) return std::unexpected(generation.error());
        auto answer = attempt();
        end(*generation, answer ? std::nullopt : std::optional(answer.error().status));
        return answer;
    }

    // Black pictures of the window itself: after the third in a row it is left alone for half a minute. Both do nothing
    // where the window isn't the one that counts now.
    enum class Black : std::uint8_t { unknown, usable, cooling };
    Black black_frames_of(const CaptureTarget& target) const;
    void note_black_frame(const CaptureTarget& target, bool black);

    void reset();

private:
    struct Key {
        std::string hwnd_text, backend;
        int width = 0, height = 0;
        bool operator==(const Key&) const = default;
    };
    struct State {
        std::optional<Key> key;
        std::uint64_t generation = 0;  // an attempt that began before a change of the key counts for nothing
        int hard_failures = 0, black_frames = 0;
        std::optional<TimePoint> hard_retry_at, black_retry_at;
        void restart(std::optional<Key> next);
    };
    static Key key_of(const CaptureTarget& target, std::string_view backend);

    Captured<std::uint64_t> begin(const CaptureTarget& target, std::string_view backend);
    void end(std::uint64_t generation, std::optional<CaptureStatus> failure);

    Clock& clock_;
    Guarded<State> state_;
};

}
