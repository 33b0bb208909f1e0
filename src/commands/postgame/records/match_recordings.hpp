#pragma once
#include <optional>
#include <vector>
#include "services/recording/lookup/recorded_samples.hpp"

namespace tarnivel::commands {

// What the recordings kept of a match, for a review of the player who is there now. Read when it is first wanted.
class MatchRecordings {
public:
    explicit MatchRecordings(std::int64_t game_id) : match_(recording::match_of_current_player(game_id)) {}

    const recording::RecordedMatch& match() const { return match_; }
    const std::vector<Json>& samples() const {
        if (!samples_) samples_ = recording::find_live_client_samples(match_);
        return *samples_;
    }

private:
    const recording::RecordedMatch match_;
    mutable std::optional<std::vector<Json>> samples_;
};

}
