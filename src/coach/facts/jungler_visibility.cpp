/*
 * Turns single sightings into one signal per appearance, by timing across calls how long he has
 * been missing.
 */
#include "coach/facts/jungler_visibility.hpp"

namespace tarnivel::coach {

bool JunglerVisibility::observe(std::uint64_t at_ms, std::uint64_t fresh_for_ms, Sight sight) {
    constexpr std::uint64_t gone_after_ms = 3000;
    if (last_observation_ms_ && *last_observation_ms_ >= at_ms) return false;
    // Missing time adds up only while observations follow each other before they expire; after a
    // gap it starts anew.
    if (valid_until_ms_ < at_ms) unseen_since_ms_.reset();
    last_observation_ms_ = at_ms;
    valid_until_ms_ = at_ms + fresh_for_ms;

    if (sight == Sight::not_seen) {
        if (!unseen_since_ms_) unseen_since_ms_ = at_ms;
        if (at_ms - *unseen_since_ms_ > gone_after_ms) seen_at_ms_.reset();
        return false;
    }
    // Missing since 1000 and seen at 5000 makes 4000 ms, so he is new; seen at 3500 he isn't.
    const bool was_gone = unseen_since_ms_ && at_ms - *unseen_since_ms_ > gone_after_ms;
    unseen_since_ms_.reset();
    if (sight == Sight::unknown || (seen_at_ms_ && !was_gone)) return false;
    seen_at_ms_ = at_ms;
    return true;
}

}
