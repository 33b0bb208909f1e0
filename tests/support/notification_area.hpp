#pragma once
#include <string>
#include <thread>

namespace tarnivel::test {

// Takes in other programs' icons, as the panel of a desktop does: in the upper left corner of the screen.
class NotificationArea {
public:
    explicit NotificationArea(const std::string& display);
    ~NotificationArea();
    NotificationArea(const NotificationArea&) = delete;

    static constexpr int size = 40;

private:
    void serve(const std::stop_token& end) const;

    void* connection_;
    std::jthread panel_;
};

}
