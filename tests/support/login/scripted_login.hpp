#pragma once
#include <memory>

namespace tarnivel::test {

// The system's bus with its log-in service, which tells of one session and of the machine's sleep what a test says.
class ScriptedLogin {
public:
    ScriptedLogin();
    ~ScriptedLogin();

    void sleep(bool asleep);
    void set(bool is_active, bool is_locked);

private:
    class Bus;
    std::unique_ptr<Bus> bus_;
};

}
