#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include "services/companion/anchor_window.hpp"
#include "services/companion/pointer_answers.hpp"

namespace tarnivel::companion {

// The companion on the desktop, as the player, his pages and the tray open, hide and move it. It belongs to who is
// signed in, and doesn't exist until the environment switches it on. Answers are those that pages get. One managed
// object; from any thread, nothing waits.
class CompanionWindows {
public:
    struct Parts {
        CompanionDesktop& desktop;
        RuntimeStore& store;
        overlays::WindowMemoryStore& memories;
        settings::Settings& settings;
        TaskPool& tasks;
        PanelWindows& panels;
        std::function<void(std::string_view reason)> has_appeared;  // see AnchorWindow

        std::function<bool()> is_launcher_active;
        std::function<void()> sync_tray_menu;
        std::function<void()> withdraw_draft_summary;  // which the companion would have said
        // Whoever he is; nothing when nobody is signed in. Another token of the same user changes nothing.
        std::function<std::optional<std::string>()> signed_in_user;
    };
    explicit CompanionWindows(Parts parts);
    CompanionWindows(const CompanionWindows&) = delete;

    // These are the player's wishes, and hold for the next start, too.
    Result<Json> open(std::string_view persona = {});
    Result<Json> reset();  // opens it, too
    Result<Json> hide();

    // On a task of its own, unless it can be seen already as who was asked for. Nobody hears of a refusal; a failure is
    // logged as this text. It is the player's wish, too, if a persona is called.
    void open_soon(std::string_view failure, std::string_view persona = {});
    void come_back();  // as the player left it, when he has started the program or signed in
    void hide_from_other_user();
    void follow_monitors() { anchor_.follow_monitors(); }
    Json set_presentation(std::string_view mode, std::string_view reason);
    Json state() const;

    const AnchorPointer& pointer() const { return pointer_; }
    Json complete(Json answer) const;  // with what every answer about the window tells

    struct TrayFlags {
        bool available = false, exists = false, visible = false;
    };
    TrayFlags tray_flags() const;

private:
    Result<Json> show(std::string_view persona);
    Result<Json> put_away();
    Result<Json> for_user(const std::string& user, const std::function<Result<Json>()>& act);
    Result<> hide_panels();
    Result<Json> hide_figure();

    const Parts parts_;
    mutable PointerPolicy policy_;
    AnchorPointer pointer_;
    AnchorWindow anchor_;
};

}
