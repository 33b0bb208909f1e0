/*
 * Does the one job that its first argument names: runs the recorder worker, checks a video file,
 * or prints the graphics adapters as JSON or the usable encoders one to a line. The worker gives
 * its own exit code; otherwise 1 means a failed check or output, and 2 arguments that fit no job.
 */
#include <cstdio>
#include "platform/recorder/recorder_program.hpp"
#include "platform/recorder/recorder_worker.hpp"
#include "platform/recorder/video_encoder.hpp"
#include "platform/recorder/video_inspection.hpp"

namespace tarnivel::recorder {

static std::string adapters_text() {
    Json list = Json::array();
    for (const GraphicsAdapter& adapter : graphics_adapters())
        list.push(Json::object({{"name", adapter.name},
                                {"dedicatedBytes", adapter.dedicated_bytes},
                                {"unifiedMemory", adapter.unified_memory}}));
    return list.to_text();
}

}

int main(int count, char** arguments) {
    using namespace tarnivel::recorder;
    const std::string_view asked = count > 1 ? arguments[1] : "";
    if (count == 2 && asked == worker_switch) return run_recorder_worker();
    if (count == 3 && asked == decode_switch) return run_decode_check(arguments[2]) ? 0 : 1;
    // A negative answer from puts() is a failure, which makes the comparison true and the exit
    // code 1.
    if (count == 2 && asked == adapters_switch) return std::puts(adapters_text().c_str()) < 0;
    if (count != 2 || asked != encoders_switch) return 2;
    for (const std::string_view encoder : find_usable_video_encoders()) std::puts(std::string(encoder).c_str());
}
