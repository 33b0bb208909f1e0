#pragma once
#include <functional>
#include "base/core/async.hpp"
#include "platform/recorder/messages.hpp"

namespace tarnivel::recorder {

// What a recording is really made with
struct SessionSettings {
    std::uint32_t width = 0, height = 0, fps = 0, bitrate_bps = 0;
    Duration first_frame_timeout{};
    std::vector<CaptureRouteMode> routes;
};
SessionSettings normalised(const StartRequest& request);

using EventSender = std::function<void(const WorkerEvent&)>;

// One recording, from its start to the end of its file. It ends with a command, with the queue, or with the game's
// window, and `Stopped` has been sent then. A failure's message is the code of `Fatal`, its cause the detail.
Result<> run_recording_session(const StartRequest& request, Queue<HostCommand>& commands, const EventSender& send);

}
