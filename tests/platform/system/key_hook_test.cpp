#include "platform/system/key_hook.hpp"
#include <gmock/gmock.h>
#include "support/display.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

class KeyHookTest : public testing::Test {
protected:
    // What the hook hears of so many actions, once they are done
    std::vector<KeyAction> heard_of(std::size_t count, const std::function<void()>& act) {
        const auto hook = KeyHook::open().value();
        act();
        Guarded<std::vector<KeyAction>> heard;
        TaskPool tasks;
        Task served = tasks.start("keys", [&](const Scope& scope) {
            EXPECT_TRUE(hook->serve(scope, [&](const KeyAction& action) { heard.lock()->push_back(action); }));
        });
        test::eventually([&] { return heard.copy().size() >= count; });
        served.request_stop();
        served.join();
        return heard.copy();
    }

    test::Display display;
    const test::Variable variable{"DISPLAY", display.name()};
};

TEST_F(KeyHookTest, HearsKeysWhileAGameHasGrabbedTheKeyboard) {
    ASSERT_TRUE(display.grab_keyboard());
    constexpr unsigned long control = 0xffe3, home = 0xff50;
    const std::vector<unsigned long> symbols{control, 'h', '1', home, '`'};
    std::vector<KeyAction> expected;
    for (const bool is_press : {true, false})
        for (const std::uint32_t key : {162, 72, 49, 36, 192}) expected.push_back({key, is_press});
    EXPECT_EQ(heard_of(expected.size(),
                       [&] {
                           for (const auto symbol : symbols) display.press_key(symbol);
                           for (const auto symbol : symbols) display.release_key(symbol);
                       }),
              expected);
}

TEST_F(KeyHookTest, HearsTheButtonsAndTheWheelOfTheMouse) {
    const std::vector<KeyAction> expected{{1, true},       {1, false}, {4, true}, {.wheel = 120},
                                          {.wheel = -120}, {4, false}, {5, true}, {5, false}};
    EXPECT_EQ(heard_of(expected.size(),
                       [&] {
                           display.click(10, 10);
                           display.press(2);
                           for (const unsigned wheel : {4, 5}) display.click(10, 10, wheel);
                           display.release(2);
                           display.click(10, 10, 8);
                       }),
              expected);
}

TEST_F(KeyHookTest, NamesTheKeysOfOtherLayoutsAsWindowsDoes) {
    constexpr unsigned long cyrillic_er = 0x6d2, cyrillic_ha = 0x6c8, alt_gr = 0xfe03;
    const struct {
        const char* layout;
        unsigned long symbol;
        std::vector<std::uint32_t> keys;
    } cases[] = {
        {"ru", cyrillic_er, {'H'}}, {"ru", cyrillic_ha, {219}}, {"fr", 'a', {'A'}},         {"fr", '-', {'6'}},
        {"de", 'z', {'Z'}},         {"de", '-', {189}},         {"de", alt_gr, {162, 165}},
    };
    for (const auto& c : cases) {
        display.use_keyboard_layout(c.layout);
        std::vector<KeyAction> expected;
        for (const bool is_press : {true, false})
            for (const std::uint32_t key : c.keys) expected.push_back({key, is_press});
        EXPECT_EQ(heard_of(expected.size(),
                           [&] {
                               display.press_key(c.symbol);
                               display.release_key(c.symbol);
                           }),
                  expected)
            << c.layout << " " << c.symbol;
    }
}

}
}
