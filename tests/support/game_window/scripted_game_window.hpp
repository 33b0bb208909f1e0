#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>
#include "platform/system/bounds.hpp"
#include "platform/system/child_process.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::test {

// A window of the game's name, or of another program's, which knows what reached it. On the display of $DISPLAY, or on
// another one.
class ScriptedGameWindow {
public:
    explicit ScriptedGameWindow(const Bounds& place, std::string display = {},
                                std::string_view name = "League of Legends.exe");
    ~ScriptedGameWindow();  // the game ends

    void move(const Bounds& place);
    void fill_screen() { move({}); }
    void minimise() { move({.width = -1}); }

    // Fills it with a picture, which repeats where the window is larger: three bytes a pixel, blue first. Returns once
    // it can be seen.
    void show(int width, int height, std::span<const std::uint8_t> pixels);

    // "shown", "focused", "unfocused", "drawn", "click 10 20", "key a", in this order.
    std::vector<std::string> seen() const { return seen_.copy(); }
    bool wait_for(std::string_view what, int times = 1) const;  // false when it doesn't come

private:
    void listen(const Scope& scope);

    TemporaryFolder folder_;
    std::optional<ChildProcess> process_;
    Guarded<std::vector<std::string>> seen_;
    TaskPool tasks_;
};

}
