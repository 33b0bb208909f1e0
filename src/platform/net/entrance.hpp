#pragma once
#include <boost/asio/io_context.hpp>
#include <boost/asio/post.hpp>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

namespace tarnivel {

// The way into the network's threads for everybody else. It is shut before they end, so that a connection or a reply
// that somebody still holds does no harm. However much comes in at once, one thread is woken, and once: a broadcast to
// many clients costs its caller next to nothing.
class Entrance : public std::enable_shared_from_this<Entrance> {
public:
    using Task = std::function<void()>;
    explicit Entrance(boost::asio::io_context& context) : context_(&context) {}

    void enter(Task task) {
        std::lock_guard lock(mutex_);
        if (!context_) return;
        tasks_.push_back(std::move(task));
        if (!std::exchange(awake_, true)) boost::asio::post(*context_, [self = shared_from_this()] { self->run(); });
    }

    void shut() {
        std::lock_guard lock(mutex_);
        context_ = nullptr;
        tasks_.clear();
    }

private:
    void run() {
        // On a busy machine this thread has just taken the place of the one that called: let that one say all it has.
        std::this_thread::yield();
        for (std::vector<Task> tasks; take(tasks); tasks.clear())
            for (const Task& task : tasks) task();
    }

    bool take(std::vector<Task>& tasks) {
        std::lock_guard lock(mutex_);
        tasks.swap(tasks_);
        awake_ = !tasks.empty();
        return awake_;
    }

    std::mutex mutex_;
    boost::asio::io_context* context_;
    std::vector<Task> tasks_;
    bool awake_ = false;  // a thread is on its way, or at work
};

}
