/*
 * Checks the order of calls when an observer adds another one during a notification.
 */
#include "base/core/observers.hpp"
#include <gmock/gmock.h>

namespace tarnivel {

using testing::ElementsAre;

TEST(Observers, AreCalledInOrderAndMayAddOthers) {
    Observers<int> observers;
    std::vector<int> seen;
    observers.add([&](int value) {
        seen.push_back(value);
        if (value == 1) observers.add([&](int later) { seen.push_back(later * 100); });
    });
    observers.add([&](int value) { seen.push_back(value * 10); });
    observers.notify(1);
    observers.notify(2);
    // The observer added during notify(1) isn't called in that round, so 100 is absent; notify(2)
    // reaches it last and gives 200.
    EXPECT_THAT(seen, ElementsAre(1, 10, 2, 20, 200));
}

}
