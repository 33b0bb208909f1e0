#pragma once
#include "services/bridge/bridge_state.hpp"
#include "services/mayhem/recognition/panel_observation.hpp"

// What the rest of the program is told of the offer on the screen.
namespace tarnivel::mayhem {

Json build_detections_record(const RecognitionOutcome& outcome, Json environment, std::uint64_t now_ms);
std::size_t count_recognized_slots(const Json& slots);

// Keeps the offer for the moments in which it can't be read.
class OfferPublisher {
public:
    explicit OfferPublisher(bridge::BridgeState& state) : state_(state) {}

    void publish(const RecognitionOutcome& outcome, Json environment);
    void expire_stale_detections();  // nobody has seen it for three seconds
    void clear_detections();

private:
    std::optional<Json> build_held_detections() const;

    bridge::BridgeState& state_;
    Json last_good_;
    std::optional<TimePoint> last_good_at_;
};

}
