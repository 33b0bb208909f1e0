#pragma once

namespace tarnivel {

// While it lives, the thread that made it runs before all others as soon as it has something to do. For threads that
// the whole desktop waits for, and that never have much to do.
class TimeCriticalThread {
public:
    TimeCriticalThread();
    ~TimeCriticalThread();
    TimeCriticalThread(const TimeCriticalThread&) = delete;

    bool is_granted() const { return granted_; }  // not every user may ask for it

private:
    int policy_before_ = 0, priority_before_ = 0;
    bool granted_ = false;
};

}
