#include "base/core/async.hpp"
#include <gtest/gtest.h>
#include <atomic>
#include <stdexcept>
#include "base/core/failures.hpp"

namespace tarnivel {

namespace {

TEST(TaskPool, ReportsAnEscapedExceptionOnceAndGoesOn) {
    std::mutex mutex;
    std::vector<Failure> failures;
    set_failure_hook([&](const Failure& failure) {
        std::lock_guard lock(mutex);
        failures.push_back(failure);
    });
    {
        TaskPool tasks;
        tasks.start("library failure", [](Scope&) { throw std::runtime_error("from a library"); }).join();
        tasks.start("own failure", [](Scope&) { panic("impossible state"); }).join();
        std::atomic<bool> ran = false;
        tasks.start("healthy", [&](Scope&) { ran = true; }).join();
        EXPECT_TRUE(ran);
    }
    set_failure_hook({});
    ASSERT_EQ(failures.size(), 2u);
    EXPECT_EQ(failures[0].payload, "from a library");
    EXPECT_EQ(failures[0].location, "task library failure");
    EXPECT_NE(failures[0].backtrace.find("tarnivel::Task::State::run"), std::string::npos) << failures[0].backtrace;
    EXPECT_EQ(failures[1].payload, "impossible state");
    EXPECT_NE(failures[1].location.find("async_test.cpp:"), std::string::npos);
    EXPECT_NE(failures[1].backtrace.find("tarnivel::panic"), std::string::npos) << failures[1].backtrace;
}

}

}
