#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/async.hpp"
#include "base/core/failures.hpp"
#include "base/core/log.hpp"

// What the program reports while a test runs.
namespace tarnivel::test {

// Takes the place of the log's sink and keeps every event as its line.
class CapturedLog {
public:
    explicit CapturedLog(log::Level most_verbose = log::Level::trace);
    ~CapturedLog();
    CapturedLog(const CapturedLog&) = delete;

    std::vector<std::string> lines() const;
    int count(std::string_view part) const;  // lines that contain it

private:
    struct Sink;
    std::shared_ptr<Sink> sink_;
    std::shared_ptr<log::Sink> before_;
};

// Hears of every failure while it lives.
class CapturedFailures {
public:
    CapturedFailures();
    ~CapturedFailures();
    CapturedFailures(const CapturedFailures&) = delete;
    std::vector<Failure> all() const { return failures_.copy(); }

private:
    Guarded<std::vector<Failure>> failures_;
};

}
