/*
 * Checks how a stream of key presses and releases becomes shortcut actions. ShortcutKeys keeps
 * track of what is held and calls back when a binding fires on press, fires on release, or is
 * held. The fixture collects those calls as text, and take() empties the collection between steps.
 * The last test compares the settings with the web sources instead.
 */
#include "services/input/shortcut_keys.hpp"
#include <gmock/gmock.h>
#include <filesystem>
#include "base/core/atomic_file.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::input {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Windows virtual-key codes, which tell the left and right keys apart.
constexpr std::uint32_t ctrl = 162, right_ctrl = 163, shift = 160, alt = 164;

class ShortcutKeysTest : public testing::Test {
protected:
    using Trigger = settings::ShortcutBinding::Trigger;
    // The combo has to be one that can be parsed, since the result is used unchecked.
    static settings::ShortcutBinding binding(std::string action, const std::string& combo,
                                             Trigger trigger = Trigger::on_press) {
        return {std::move(action), combo, *settings::parse_shortcut_combo(combo), trigger};
    }
    void press(std::initializer_list<std::uint32_t> pressed) {
        for (const std::uint32_t key : pressed) keys.follow({key, true});
    }
    void release(std::initializer_list<std::uint32_t> released) {
        for (const std::uint32_t key : released) keys.follow({key, false});
    }
    std::vector<std::string> take() { return std::exchange(done, {}); }

    std::vector<std::string> done;
    ShortcutKeys keys{{.triggered = [this](const auto& binding) { done.push_back(binding.action); },
                       .held = [this](const auto& binding,
                                      bool down) { done.push_back(binding.action + (down ? " down" : " up")); }}};
};

TEST_F(ShortcutKeysTest, FireOnlyWithExactlyTheirModifiers) {
    keys.install_shortcut_bindings({binding("hide", "Ctrl+H"), binding("other", "Ctrl+H"), binding("click", "Mouse4")});
    // The first H comes before Ctrl and the second with Shift as well, so neither fits Ctrl+H.
    press({'H', ctrl, shift, 'H'});
    release({shift, 'H'});
    EXPECT_THAT(take(), IsEmpty());
    // The left Ctrl is still held from above, so H fires before the right one goes down.
    press({'H', right_ctrl});
    EXPECT_THAT(take(), ElementsAre("hide")) << "the first of two alike";
    release({'H', ctrl});
    press({'H'});
    EXPECT_THAT(take(), ElementsAre("hide")) << "the other Ctrl is still held";
    release({'H', right_ctrl});
    // H has no modifier now and does nothing. 5 is Mouse4, which fires although H is held.
    press({'H', 5});
    EXPECT_THAT(take(), ElementsAre("click"));
}

TEST_F(ShortcutKeysTest, SomeWaitUntilTheirKeysAreUp) {
    keys.install_shortcut_bindings(
        {binding("chat", "Alt+B", Trigger::on_release), binding("more", "Alt+C", Trigger::on_release)});
    // B makes "chat" wait for its keys. C comes while it waits and doesn't start "more", and
    // nothing fires until Alt is up too.
    press({alt, 'B', 'C'});
    release({'B', 'C'});
    EXPECT_THAT(take(), IsEmpty());
    release({alt});
    EXPECT_THAT(take(), ElementsAre("chat"));

    press({alt, 'B'});
    // Dropping what waits means that the releases below bring nothing.
    keys.forget_pending();
    release({'B', alt});
    EXPECT_THAT(take(), IsEmpty());
}

TEST_F(ShortcutKeysTest, AHoldEndsWhateverElseIsHeldByThen) {
    keys.install_shortcut_bindings({binding("tab", "Tab", Trigger::hold)});
    // Ctrl joins after Tab went down. The end of the hold must be told all the same, or the action
    // would stay on.
    press({9, ctrl});
    release({9});
    EXPECT_THAT(take(), ElementsAre("tab down", "tab up"));
}

TEST_F(ShortcutKeysTest, ModifiersCountThatWerePressedWhileNothingCameOfIt) {
    keys.install_shortcut_bindings({binding("hide", "Ctrl+H")});
    // Watched keys trigger nothing but are remembered, so the H that follows finds Ctrl held.
    keys.only_watch({ctrl, true});
    keys.only_watch({'H', true});
    EXPECT_THAT(take(), IsEmpty());
    press({'H'});
    EXPECT_THAT(take(), ElementsAre("hide"));
}

// Else the settings would give away the keys of something that works.
TEST(ShortcutNames, AnActionOfThePagesIsIdleWhenNoneHearsIt) {
    std::string pages;
    for (const auto& entry : fs::recursive_directory_iterator(test::source_folder() / "web" / "src"))
        if (entry.path().extension() == ".tsx") pages += read_file(entry.path()).value();
    const settings::Settings settings("unused", settings::SettingsDocument(Json::object()));
    const Json shortcuts = settings::describe_shortcuts(settings);
    int told = 0;
    for (const auto& [action, shortcut] : shortcuts.members()) {
        // An empty name means that the action isn't one of the pages'.
        const std::string_view name = front_end_name(action);
        if (name.empty()) continue;
        ++told;
        // The quotes keep a name from being found inside a longer one.
        EXPECT_EQ(shortcut["idle"], Json(!pages.contains(fmt::format("\"{}\"", name)))) << action;
    }
    // Fails if the loop had nothing to compare.
    EXPECT_GT(told, 0);
}

}
}
