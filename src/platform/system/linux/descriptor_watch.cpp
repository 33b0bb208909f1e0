#include "platform/system/linux/descriptor_watch.hpp"
#include <fcntl.h>
#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <map>
#include <thread>
#include "base/core/failures.hpp"
#include "base/core/file_streams.hpp"

namespace tarnivel {

namespace {

class Watcher {
public:
    Watcher() : epoll_(::epoll_create1(EPOLL_CLOEXEC)), stop_(::eventfd(0, EFD_CLOEXEC)) {
        epoll_event event{.events = EPOLLIN, .data = {.u64 = 0}};
        ::epoll_ctl(epoll_.descriptor(), EPOLL_CTL_ADD, stop_.descriptor(), &event);
        thread_ = std::thread([this] { run(); });
    }

    ~Watcher() {
        ::eventfd_write(stop_.descriptor(), 1);
        thread_.join();
        // They may own watches, which still turn to this object as they go.
        const auto left = std::exchange(callbacks_, {});
    }

    std::uint64_t add(int descriptor, short events, std::function<void()> ready) {
        std::lock_guard lock(mutex_);
        const std::uint64_t id = ++last_id_;
        callbacks_.emplace(id, std::move(ready));
        // The poll and epoll flags have the same values.
        epoll_event event{.events = static_cast<std::uint32_t>(events) | EPOLLONESHOT, .data = {.u64 = id}};
        ::epoll_ctl(epoll_.descriptor(), EPOLL_CTL_ADD, descriptor, &event);
        return id;
    }

    void remove(std::uint64_t id, int descriptor) {
        ::epoll_ctl(epoll_.descriptor(), EPOLL_CTL_DEL, descriptor, nullptr);
        std::function<void()> dropped;  // destroyed after the lock: it may own other watches
        std::unique_lock lock(mutex_);
        if (auto found = callbacks_.find(id); found != callbacks_.end()) {
            dropped = std::move(found->second);
            callbacks_.erase(found);
        }
        if (std::this_thread::get_id() != thread_.get_id()) finished_.wait(lock, [&] { return running_ != id; });
        lock.unlock();
    }

private:
    void run() {
        while (true) {
            epoll_event event;
            if (::epoll_wait(epoll_.descriptor(), &event, 1, -1) < 1) continue;
            if (event.data.u64 == 0) return;
            call(event.data.u64);
        }
    }

    void call(std::uint64_t id) {
        std::function<void()> ready;
        {
            std::lock_guard lock(mutex_);
            auto found = callbacks_.find(id);
            if (found == callbacks_.end()) return;
            ready = std::move(found->second);
            callbacks_.erase(found);
            running_ = id;
        }
        try {
            ready();
        } catch (...) {
            report_current_failure("descriptor watch");
        }
        ready = nullptr;
        {
            std::lock_guard lock(mutex_);
            running_ = 0;
        }
        finished_.notify_all();
    }

    std::mutex mutex_;
    std::condition_variable finished_;
    std::map<std::uint64_t, std::function<void()>> callbacks_;
    std::uint64_t last_id_ = 0;
    std::uint64_t running_ = 0;
    OpenFile epoll_;
    OpenFile stop_;
    std::thread thread_;
};

Watcher& watcher() {
    static Watcher instance;
    return instance;
}

class Watch {
public:
    // A descriptor of its own, because one can't be watched twice.
    Watch(int descriptor, short events, std::function<void()> ready)
        : descriptor_(::fcntl(descriptor, F_DUPFD_CLOEXEC, 0)),
          id_(watcher().add(descriptor_.descriptor(), events, std::move(ready))) {}
    ~Watch() { watcher().remove(id_, descriptor_.descriptor()); }
    Watch(const Watch&) = delete;

private:
    OpenFile descriptor_;
    std::uint64_t id_;
};

}

std::shared_ptr<void> watch_descriptor(int descriptor, short events, std::function<void()> ready) {
    return std::make_shared<Watch>(descriptor, events, std::move(ready));
}

Result<> wait_ready(const Scope& scope, std::span<pollfd> descriptors) {
    TRY(scope.check());
    if (::poll(descriptors.data(), descriptors.size(), 0) > 0) return {};

    std::mutex mutex;
    std::condition_variable_any changed;
    bool ready = false;
    std::vector<std::shared_ptr<void>> watches;
    for (const pollfd& waited : descriptors) {
        if (waited.fd < 0) continue;
        watches.push_back(watch_descriptor(waited.fd, waited.events, [&] {
            std::lock_guard lock(mutex);
            ready = true;
            changed.notify_all();
        }));
    }
    {
        std::unique_lock lock(mutex);
        TRY(scope.wait(lock, changed, [&] { return ready; }));
    }
    ::poll(descriptors.data(), descriptors.size(), 0);
    return {};
}

}
