#pragma once
#include <filesystem>
#include "base/core/clock.hpp"
#include "base/core/result.hpp"
#include "platform/capture/frame.hpp"

// What finding and reading texts share.
namespace tarnivel {

Result<std::string> read_model_file(const std::filesystem::path& path);

// Fails where a picture's size and its bytes disagree; `empty` says what then is wrong, `name` whose picture it is.
Result<> check_picture(const BgrFrame& picture, std::string_view empty, std::string_view name);

// The time since it was asked last
class Stopwatch {
public:
    double lap_ms();

private:
    TimePoint last_ = std::chrono::steady_clock::now();
};

}
