#pragma once
#include <exception>
#include <functional>
#include <source_location>
#include <string>
#include <string_view>

// Defects: what no caller expects. They are thrown, end the task they happen in, and are reported once.
namespace tarnivel {

struct Failure {
    std::string payload;  // the message, or "<non-string panic payload>"
    std::string file;     // where it was thrown; where it was caught when only that is known
    unsigned line = 0;    // 0 when unknown, as the column
    unsigned column = 0;
    std::string backtrace;

    std::string location() const;  // "file:line:column", as far as known
};

// What panic() throws. Reported already, at the place where it was thrown.
class Panic : public std::exception {
public:
    explicit Panic(std::string message) : message_(std::move(message)) {}
    const char* what() const noexcept override { return message_.c_str(); }

private:
    std::string message_;
};

[[noreturn]] void panic(std::string message, std::source_location where = std::source_location::current());

// The one place that hears of every failure, on the thread that failed; at first they go to standard error. Returns the
// hook of before. An empty one brings the first one back.
using FailureHook = std::function<void(const Failure&)>;
FailureHook set_failure_hook(FailureHook hook);

// For the edges of tasks and callbacks, inside catch (...): reports what panic() hasn't reported yet and returns the
// payload's text.
std::string report_current_failure(std::string_view where);
std::string panic_payload_text(std::exception_ptr failure);  // the text alone

std::string backtrace_text();  // of the calling thread

}
