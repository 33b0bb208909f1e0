#pragma once
#include <optional>
#include "services/live_client/recording_live_client.hpp"
#include "services/recording/session/recording_session.hpp"

namespace tarnivel::recording {

// How many samples were missed before this one; nothing when none is due. The clock may be any that never jumps.
std::optional<std::uint64_t> sample_cadence_due(SampleCadence& cadence, std::uint64_t now_ms,
                                                std::uint64_t interval_ms);

// Matches on the usual map are sampled half as often while nothing happens in them.
std::uint64_t live_client_sample_interval_ms(const RecordingSession& session,
                                             const live_client::LiveClientSnapshot& snapshot,
                                             const std::optional<LifeObservation>& life);

inline constexpr std::uint64_t life_gap_ms = 2500;  // observations further apart say nothing about a change
bool has_life_changed(const LifeObservation& before, const LifeObservation& now);  // somebody died or came back

// The same since the last observation, or it has only just happened.
bool life_state_changed(const RecordingSession& session, const LifeObservation& life);

// Who is dead, as the game says; nothing outside the usual matches, or when the answer took too long to be sure when.
std::optional<LifeObservation> life_observation_from_snapshot(const live_client::LiveClientSnapshot& snapshot);

}
