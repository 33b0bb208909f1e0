#pragma once
#include <memory>
#include <string>
#include <variant>
#include "platform/capture/picture_source.hpp"
#include "platform/recorder/messages.hpp"

// Where a recording takes its pictures from.
namespace tarnivel::recorder {

struct NoPicture {};     // none yet
struct SourceClosed {};  // the window has gone
struct SourceInterrupted {
    std::string_view reason;
    bool by_size = false;  // the window is too small to show anything
};
using SourceAnswer = std::variant<DisplayPicture, NoPicture, SourceInterrupted, SourceClosed, Error>;

// For one thread. A picture holds until the next one is asked for.
class FrameSource {
public:
    virtual ~FrameSource() = default;
    virtual SourceAnswer next() = 0;
};

Result<std::unique_ptr<FrameSource>> start_capture_route(CaptureRouteMode route, WindowId window);

}
