#include "platform/system/key_hook.hpp"
#include <gmock/gmock.h>
#include "support/display.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

TEST(KeyHook, HearsKeysWhileAGameHasGrabbedTheKeyboard) {
    test::Display display;
    const test::Variable variable{"DISPLAY", display.name()};
    ASSERT_TRUE(display.grab_keyboard());

    const auto hook = KeyHook::open().value();
    constexpr unsigned long control = 0xffe3, home = 0xff50;
    const std::vector<unsigned long> symbols{control, 'h', '1', home, '`'};
    for (const auto symbol : symbols) display.press_key(symbol);
    for (const auto symbol : symbols) display.release_key(symbol);

    Guarded<std::vector<KeyAction>> heard;
    TaskPool tasks;
    Task served = tasks.start("keys", [&](const Scope& scope) {
        EXPECT_TRUE(hook->serve(scope, [&](const KeyAction& action) { heard.lock()->push_back(action); }));
    });
    const Scope limit = Scope().within(10s);
    while (heard.lock()->size() < 2 * symbols.size() && limit.sleep(1ms)) {
    }
    served.request_stop();
    served.join();

    std::vector<KeyAction> expected;
    for (const bool is_press : {true, false})
        for (const std::uint32_t key : {162, 72, 49, 36, 192}) expected.push_back({key, is_press});
    EXPECT_EQ(heard.copy(), expected);
}

}
}
