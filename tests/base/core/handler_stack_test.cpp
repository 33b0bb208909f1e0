#include "base/core/handler_stack.hpp"
#include <gtest/gtest.h>
#include "base/core/async.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

// Else a task that fills its stack would end the program without a trace.
TEST(HandlerStack, IsThereForEveryTask) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const test::Variable sanitizer("ASAN_OPTIONS", "use_sigaltstack=0");  // it would give each thread one itself
    const auto end_with_answer = [](Scope&) {
        stack_t room{};
        ::sigaltstack(nullptr, &room);
        std::_Exit(room.ss_flags & SS_DISABLE ? 1 : 0);
    };
    EXPECT_EXIT(TaskPool().start("task", end_with_answer).join(), testing::ExitedWithCode(0), "");
}

}
}
