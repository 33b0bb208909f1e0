#pragma once
#include <filesystem>

namespace tarnivel::recording {

// A recording that is still being written: look-ups leave its folder alone, and so does whoever finishes interrupted
// ones. It counts as open until this object ends.
class OpenRecording {
public:
    explicit OpenRecording(const std::filesystem::path& folder);
    ~OpenRecording();
    OpenRecording(const OpenRecording&) = delete;

private:
    std::filesystem::path folder_;
};

bool is_recording_open(const std::filesystem::path& folder);

}
