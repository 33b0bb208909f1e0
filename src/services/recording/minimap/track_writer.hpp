#pragma once
#include <deque>
#include <span>
#include <string>
#include <tuple>
#include "base/core/async.hpp"
#include "services/sidecar/minimap_track.hpp"

// Takes the frames of the minimap into the recording of their match. Whoever hands them over never waits.
namespace tarnivel::recording {

struct Recorder;

// The sidecar tells several times over where somebody was. This drops what it has told lately.
class SettlementMemory {
public:
    void keep_new(sidecar::MinimapTrackFrame& frame);

private:
    using Key = std::tuple<std::string, std::uint64_t, std::uint64_t, std::uint64_t>;
    std::deque<Key> known_;
};

// For all matches, until the scope or the queue ends
void run_minimap_track_writer(const Scope& scope, Recorder& recorder, Queue<sidecar::MinimapTrackFrame>& frames);

// Those that belong to the running recording. Its file has a bound.
Result<> append_minimap_track_frames(const Recorder& recorder, std::span<const sidecar::MinimapTrackFrame> frames);

}
