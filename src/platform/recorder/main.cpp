#include <cstdio>
#include "platform/recorder/recorder_program.hpp"
#include "platform/recorder/recorder_worker.hpp"
#include "platform/recorder/video_encoder.hpp"
#include "platform/recorder/video_inspection.hpp"

int main(int count, char** arguments) {
    using namespace tarnivel::recorder;
    const std::string_view asked = count > 1 ? arguments[1] : "";
    if (count == 2 && asked == worker_switch) return run_recorder_worker();
    if (count == 3 && asked == decode_switch) return run_decode_check(arguments[2]) ? 0 : 1;
    if (count != 2 || asked != encoders_switch) return 2;
    for (const std::string_view encoder : find_usable_video_encoders()) std::puts(std::string(encoder).c_str());
}
