#pragma once
#include <memory>
#include <string>
#include <vector>
#include "base/core/log.hpp"

namespace tarnivel::test {

// Takes the log while it lives, without what is only of interest for debugging: "target WARN message key=value ...".
class CapturedLog {
public:
    CapturedLog();
    ~CapturedLog();
    CapturedLog(const CapturedLog&) = delete;

    std::vector<std::string> lines() const;
    std::vector<std::string> lines_with(std::string_view text) const;

private:
    struct Lines;
    std::shared_ptr<Lines> lines_;
    std::shared_ptr<log::Sink> before_;
};

}
