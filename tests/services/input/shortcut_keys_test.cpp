#include "services/input/shortcut_keys.hpp"
#include <gmock/gmock.h>

namespace tarnivel::input {
namespace {

TEST(ShortcutKeys, FireOnlyWithExactlyTheirModifiers) {
    std::vector<std::string> fired;
    ShortcutKeys keys([&](const auto& binding) { fired.emplace_back(front_end_name(binding.action)); });
    keys.install_shortcut_bindings({{"hideCurrentGuidance", "Ctrl+H", *settings::parse_shortcut_combo("Ctrl+H")}});
    constexpr std::uint32_t ctrl = 162, shift = 160, h = 72;
    const auto tap_h = [&] {
        keys.follow({h, true});
        keys.follow({h, false});
    };
    tap_h();
    keys.follow({ctrl, true});
    keys.follow({shift, true});
    tap_h();
    EXPECT_THAT(fired, testing::IsEmpty());
    keys.follow({shift, false});
    tap_h();
    EXPECT_THAT(fired, testing::ElementsAre("hide_guidance"));
    keys.follow({ctrl, false});
    tap_h();
    EXPECT_EQ(fired.size(), 1u);
}

}
}
