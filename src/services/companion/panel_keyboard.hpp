#pragma once
#include <atomic>
#include <string>
#include "services/companion/companion_desktop.hpp"
#include "services/companion/input_focus.hpp"
#include "services/companion/runtime_store.hpp"

namespace tarnivel::companion {

struct PanelWindow;

// Gives the panels the keyboard, and hides them once the player has turned to something else. The panel in which he
// types needs several attempts: only its page knows when one has succeeded.
class PanelKeyboard {
public:
    struct Parts {
        CompanionDesktop& desktop;
        RuntimeStore& store;
        TaskPool& tasks;
    };
    explicit PanelKeyboard(const Parts& parts) : parts_(parts) {}
    PanelKeyboard(const PanelKeyboard&) = delete;

    // Whoever shows, hides or moves panels holds this meanwhile. Nothing of that waits.
    auto begin_turn() { return turn_.lock(); }

    Result<> give(std::string_view label);

    // For typing, by whoever has the turn. The last word counts: what was asked before ends.
    void request_input_focus(std::string_view reason);
    void cancel_input_focus(std::string_view reason);
    Result<> give_back(std::string_view reason);  // he plays on, and reads what the panel shows

    struct Report {
        std::uint64_t generation, attempt;
        bool focused;
        std::string_view reason;
    };
    Result<Json> take_report(const Report& report);  // of the page

    // The window has lost the keyboard. On the user-interface thread.
    void leave_input_panel();
    void leave_menu_panel();

private:
    struct Effort {
        std::uint64_t generation;
        std::string reason;
    };
    struct Attempt {
        std::uint8_t number;
        InputFocus::Manner manner;
    };
    void run(const Scope& scope, const Effort& effort);
    bool attempt(const Effort& effort, Attempt attempt);
    template <class F>
    bool change_focus(std::string_view reason, F apply);
    void hide_input_panel(std::uint64_t token, std::uint64_t generation);
    void hide_menu_panel(std::uint64_t token);
    bool is_left(const PanelWindow& panel) const;
    void hide_left(const PanelWindow& panel);

    const Parts parts_;
    Guarded<Done> turn_;
    // Of the last request for typing, or its end. A panel that was left is hidden only if nothing has come since.
    std::atomic<std::uint64_t> generation_ = 0;
    std::atomic<std::uint64_t> menu_turns_ = 0;  // how often the menu was given the keyboard
};

}
