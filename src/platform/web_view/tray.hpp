#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/result.hpp"

namespace tarnivel {

class Application;

struct TrayItem {
    enum class Kind { item, check, separator, submenu };
    Kind kind = Kind::item;
    std::string id;
    std::string text;
    bool enabled = true;
    bool checked = false;
    std::vector<TrayItem> items;  // of a submenu
};

struct TrayOptions {
    std::string tooltip;
    std::string icon;  // PNG; empty: the application's
    std::vector<TrayItem> menu;
    std::function<void(const std::string& id)> chosen;
    std::function<void()> clicked;       // the main button on the icon
    std::function<void()> menu_opening;  // the last moment to bring the items up to date
    std::function<void(bool)> shown;     // told whenever that changes; before, it isn't
};

// The program's icon in the notification area, from the moment when the desktop has one: a program that starts with the
// desktop is often there first. Items are changed from any thread; an unknown id is an error.
class Tray {
public:
    static Result<std::unique_ptr<Tray>> create(Application& application, TrayOptions options);
    ~Tray();
    Tray(const Tray&) = delete;

    Result<> set_text(std::string_view id, std::string text);
    Result<> set_checked(std::string_view id, bool on);
    Result<> set_enabled(std::string_view id, bool on);

private:
    struct State;
    explicit Tray(std::shared_ptr<State> state);
    Result<> change(std::string_view id, std::function<void(void* item)> act);
    std::shared_ptr<State> state_;
};

}
