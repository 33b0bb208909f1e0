#include "support/captured.hpp"
#include <algorithm>

namespace tarnivel::test {

struct CapturedLog::Sink : log::Sink {
    explicit Sink(log::Level level) : most_verbose_level(level) {}
    log::Level most_verbose() const override { return most_verbose_level; }
    bool takes(log::Level level, std::string_view) const override { return level <= most_verbose_level; }
    void write(const log::Event& event) override { lines.lock()->push_back(log::one_line(event)); }

    log::Level most_verbose_level;
    Guarded<std::vector<std::string>> lines;
};

CapturedLog::CapturedLog(log::Level most_verbose)
    : sink_(std::make_shared<Sink>(most_verbose)), before_(log::set_sink(sink_)) {}
CapturedLog::~CapturedLog() { log::set_sink(std::move(before_)); }

std::vector<std::string> CapturedLog::lines() const { return sink_->lines.copy(); }

int CapturedLog::count(std::string_view part) const {
    return static_cast<int>(
        std::ranges::count_if(lines(), [&](const std::string& line) { return line.find(part) != std::string::npos; }));
}

CapturedFailures::CapturedFailures() {
    set_failure_hook([this](const Failure& failure) { failures_.lock()->push_back(failure); });
}
CapturedFailures::~CapturedFailures() { set_failure_hook({}); }

}
