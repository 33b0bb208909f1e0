#pragma once
#include <cstdint>
#include <optional>

namespace tarnivel::coach {

// Whether the enemy jungler shows himself on the minimap, observation by observation. He is new in sight when he wasn't
// there for more than three seconds. Times are Unix milliseconds.
class JunglerVisibility {
public:
    enum class Sight { seen, not_seen, unknown };

    // True when he comes into sight. Only a newer observation counts.
    bool observe(std::uint64_t at_ms, std::uint64_t fresh_for_ms, Sight sight);
    void lose_track() { unseen_since_ms_.reset(); }

    std::optional<std::uint64_t> last_observation_ms() const { return last_observation_ms_; }
    std::optional<std::uint64_t> seen_at_ms() const { return seen_at_ms_; }  // since when he is in sight

private:
    std::optional<std::uint64_t> last_observation_ms_, unseen_since_ms_, seen_at_ms_;
    std::uint64_t valid_until_ms_ = 0;
};

}
