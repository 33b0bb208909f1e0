#pragma once
#include <functional>
#include <string>
#include "base/core/async.hpp"

namespace tarnivel::coach {

// What a tick shows or says happens after it: one job at a time, in the order of their coming. A job that fails doesn't
// stop the next.
class CoachJobQueue {
public:
    using Job = std::function<void(const Scope&)>;
    explicit CoachJobQueue(TaskPool& tasks);
    ~CoachJobQueue() { jobs_.close(); }

    void add(Job job) { jobs_.offer(std::move(job)); }

private:
    Queue<Job> jobs_;
};

}
