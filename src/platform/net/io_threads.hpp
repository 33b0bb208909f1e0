#pragma once
#include <boost/asio/executor_work_guard.hpp>
#include <boost/asio/io_context.hpp>
#include <thread>
#include <vector>
#include "base/core/failures.hpp"

namespace tarnivel {

// Threads that serve connections until this object ends.
class IoThreads {
public:
    explicit IoThreads(int count) : work_(context_.get_executor()) {
        for (int i = 0; i < count; ++i)
            threads_.emplace_back([this] {
                for (;;) try {
                        context_.run();
                        return;
                    } catch (...) {
                        // A handler's defect ends its own connection, not the others'.
                        report_current_failure("network handler");
                    }
            });
    }
    ~IoThreads() { stop(); }

    boost::asio::io_context& context() { return context_; }
    void stop() {
        work_.reset();
        context_.stop();
        threads_.clear();
    }

private:
    boost::asio::io_context context_;
    boost::asio::executor_work_guard<boost::asio::io_context::executor_type> work_;
    std::vector<std::jthread> threads_;
};

}
