#pragma once
#include <boost/asio/io_context.hpp>
#include <boost/asio/post.hpp>
#include <functional>
#include <mutex>
#include <vector>

namespace tarnivel {

// The way into a server's threads for everybody else. It is shut before the server ends, so that a connection or a
// reply that somebody still holds does no harm. However much comes in at once, the threads are woken only once: a
// broadcast to many clients costs its caller next to nothing.
class ServerEntrance : public std::enable_shared_from_this<ServerEntrance> {
public:
    using Task = std::function<void()>;
    explicit ServerEntrance(boost::asio::io_context& context) : context_(&context) {}

    void enter(Task task) {
        std::lock_guard lock(mutex_);
        if (!context_) return;
        tasks_.push_back(std::move(task));
        if (tasks_.size() == 1) boost::asio::post(*context_, [self = shared_from_this()] { self->run(); });
    }

    void shut() {
        std::lock_guard lock(mutex_);
        context_ = nullptr;
        tasks_.clear();
    }

private:
    void run() {
        std::vector<Task> tasks;
        {
            std::lock_guard lock(mutex_);
            tasks.swap(tasks_);
        }
        for (const Task& task : tasks) task();
    }

    std::mutex mutex_;
    boost::asio::io_context* context_;
    std::vector<Task> tasks_;
};

}
