#include "support/captured_log.hpp"
#include <mutex>

namespace tarnivel::test {

struct CapturedLog::Lines : log::Sink {
    bool takes(log::Level level, std::string_view) const override { return level <= log::Level::info; }
    void write(const log::Event& event) override {
        std::lock_guard lock(mutex);
        lines.push_back(log::one_line(event));
    }
    std::mutex mutex;
    std::vector<std::string> lines;
};

CapturedLog::CapturedLog() : lines_(std::make_shared<Lines>()), before_(log::set_sink(lines_)) {}
CapturedLog::~CapturedLog() { log::set_sink(before_); }

std::vector<std::string> CapturedLog::lines() const {
    std::lock_guard lock(lines_->mutex);
    return lines_->lines;
}

std::vector<std::string> CapturedLog::lines_with(std::string_view text) const {
    std::vector<std::string> found = lines();
    std::erase_if(found, [&](const std::string& line) { return line.find(text) == line.npos; });
    return found;
}

}
