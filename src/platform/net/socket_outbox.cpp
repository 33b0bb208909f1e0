#include "platform/net/socket_outbox.hpp"

namespace tarnivel {

void SocketOutbox::ask(Step step) {
    entrance_->enter([connection = connection_, step = std::move(step)] {
        if (auto open = connection.lock()) {
            const auto executor = open->executor();
            boost::asio::post(executor, [open = std::move(open), step] { step(*open); });
        }
    });
}

bool SocketOutbox::send(SharedText text) {
    {
        std::lock_guard lock(mutex_);
        if (gone_) return false;
        bytes_ += text->size();
        if (bytes_ <= limit_) {
            texts_.push_back(std::move(text));
            if (!std::exchange(busy_, true)) ask([](SocketSteps& connection) { connection.write_next(); });
            return true;
        }
        gone_ = true;
        texts_.clear();
    }
    // It doesn't read: a proper goodbye would wait for ever.
    ask([](SocketSteps& connection) { connection.drop(); });
    return false;
}

void SocketOutbox::close() {
    ask([](SocketSteps& connection) { connection.say_goodbye(); });
}

void SocketOutbox::send_raw(std::string bytes) {
    ask([bytes = std::move(bytes)](SocketSteps& connection) { connection.write_raw(bytes); });
}

void SocketOutbox::open(std::vector<std::string> first) {
    std::lock_guard lock(mutex_);
    for (auto text = first.rbegin(); text != first.rend(); ++text) {
        bytes_ += text->size();
        texts_.push_front(std::make_shared<const std::string>(std::move(*text)));
    }
}

SharedText SocketOutbox::next() {
    std::lock_guard lock(mutex_);
    if (texts_.empty()) {
        busy_ = false;
        return nullptr;
    }
    SharedText text = std::move(texts_.front());
    texts_.pop_front();
    return text;
}

void SocketOutbox::written(std::size_t bytes) {
    std::lock_guard lock(mutex_);
    bytes_ -= bytes;
}

void SocketOutbox::end() {
    std::lock_guard lock(mutex_);
    gone_ = true;
    texts_.clear();
}

}
