#pragma once
#include <boost/asio/any_io_executor.hpp>
#include <deque>
#include "platform/net/entrance.hpp"
#include "platform/net/loopback_server.hpp"

namespace tarnivel {

// A connection's own side, which lives on its strand.
class SocketSteps {
public:
    virtual ~SocketSteps() = default;
    virtual boost::asio::any_io_executor executor() = 0;
    virtual void write_next() = 0;
    virtual void say_goodbye() = 0;
    virtual void drop() = 0;
    virtual void write_raw(const std::string& bytes) = 0;
};

// What others hold of a connection: the texts that wait for it. It may outlive the connection and its server; then
// nothing can be sent any more.
class SocketOutbox final : public WebSocketConnection {
public:
    SocketOutbox(std::shared_ptr<Entrance> entrance, std::string peer, std::size_t limit)
        : entrance_(std::move(entrance)), peer_(std::move(peer)), limit_(limit) {}
    void belong_to(std::weak_ptr<SocketSteps> connection) { connection_ = std::move(connection); }

    bool send(SharedText text) override;
    void close() override;
    const std::string& peer() const override { return peer_; }
    void send_raw(std::string bytes) override;

    // For the connection itself. Until it opens, everything waits; then these texts go first.
    void open(std::vector<std::string> first);
    SharedText next();  // nothing: the connection will be called when there is more
    void written(std::size_t bytes);
    void end();

private:
    using Step = std::function<void(SocketSteps&)>;
    void ask(Step step);

    const std::shared_ptr<Entrance> entrance_;
    const std::string peer_;
    const std::size_t limit_;
    std::weak_ptr<SocketSteps> connection_;

    std::mutex mutex_;
    std::deque<SharedText> texts_;
    std::size_t bytes_ = 0;  // with those being written
    bool busy_ = true;       // writing, or not open yet
    bool gone_ = false;
};

}
