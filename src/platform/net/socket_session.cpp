#include "platform/net/socket_session.hpp"

namespace tarnivel {

namespace {

constexpr auto handshake_within = 30s;           // the closing one, too
constexpr std::size_t kept_capacity = 64 << 10;  // for the next message

// Everything runs on the connection's strand.
class SocketSession final : public SocketSteps, public std::enable_shared_from_this<SocketSession> {
public:
    SocketSession(ByteStream stream, const WebSocketRules& rules, Connections& connections,
                  std::shared_ptr<Entrance> entrance, std::string peer)
        : socket_(std::move(stream)),
          rules_(rules),
          connections_(connections),
          outbox_(std::make_shared<SocketOutbox>(std::move(entrance), std::move(peer), rules.queue_limit)),
          buffer_(rules.message_limit + kept_capacity) {}

    void start(BeastRequest upgrade, ServerRequest request) {
        outbox_->belong_to(weak_from_this());
        place_ = connections_.enter(Connections::Stage::talking, dropping(weak_from_this(), executor()));
        tcp_stream().expires_never();
        socket_.set_option(websocket::stream_base::timeout{.handshake_timeout = handshake_within,
                                                           .idle_timeout = websocket::stream_base::none(),
                                                           .keep_alive_pings = false});
        socket_.read_message_max(rules_.message_limit);
        socket_.auto_fragment(false);  // else a long text goes out in many small frames
        upgrade_ = std::move(upgrade);
        socket_.async_accept(upgrade_, [self = shared_from_this(), request = std::move(request)](error_code failed) {
            if (failed) return self->finish(failed.message());
            self->open(request);
        });
    }

    asio::any_io_executor executor() override { return socket_.get_executor(); }

    void write_next() override {
        SharedText text = outbox_->next();
        if (!text) return;
        socket_.text(true);
        const auto bytes = asio::buffer(*text);
        socket_.async_write(bytes, [self = shared_from_this(), text = std::move(text)](error_code failed, std::size_t) {
            if (failed) return self->finish(failed.message());
            self->outbox_->written(text->size());
            self->write_next();
        });
    }

    void say_goodbye() override {
        socket_.async_close(websocket::close_code::going_away,
                            [self = shared_from_this()](error_code) { self->drop(); });
    }

    void drop() override { tcp_stream().close(); }

    void write_raw(const std::string& bytes) override { socket_.next_layer().write_now(bytes); }

private:
    beast::tcp_stream& tcp_stream() { return socket_.next_layer().tcp(); }

    void open(const ServerRequest& request) {
        std::vector<std::string> first;
        if (rules_.opened) run_handler([&] { first = rules_.opened(outbox_, request); });
        outbox_->open(std::move(first));
        write_next();
        read_next();
    }

    // By pieces, so that the memory which an unfinished message takes is known.
    void read_next() {
        socket_.async_read_some(buffer_, 0, [self = shared_from_this()](error_code failed, std::size_t) {
            if (failed) return self->finish(said_goodbye(self->socket_, failed) ? "" : failed.message());
            if (self->finished_) return;  // a message that had come already when a write failed
            if (self->socket_.is_message_done()) self->hand_over();
            self->place_->holds_unfinished(self->buffer_.capacity());
            self->read_next();
        });
    }

    void hand_over() {
        place_->heard();
        std::string text = socket_.got_text() ? beast::buffers_to_string(buffer_.data()) : "";
        buffer_.consume(buffer_.size());
        if (buffer_.capacity() > kept_capacity) buffer_.shrink_to_fit();
        run_handler([&] {
            if (socket_.got_text() && rules_.text) rules_.text(outbox_, std::move(text));
            if (!socket_.got_text() && rules_.binary) rules_.binary(outbox_);
        });
    }

    void finish(const std::string& error) {
        outbox_->end();
        drop();
        if (std::exchange(finished_, true) || !rules_.closed) return;
        run_handler([&] { rules_.closed(outbox_, error); });
    }

    WebSocketStream socket_;
    const WebSocketRules& rules_;
    Connections& connections_;
    std::unique_ptr<Connections::Place> place_;
    const std::shared_ptr<SocketOutbox> outbox_;
    BeastRequest upgrade_;
    beast::flat_buffer buffer_;
    bool finished_ = false;
};

}

void start_socket_session(ByteStream stream, const WebSocketRules& rules, Connections& connections,
                          std::shared_ptr<Entrance> entrance, BeastRequest upgrade, ServerRequest request) {
    std::string peer = request.peer;
    std::make_shared<SocketSession>(std::move(stream), rules, connections, std::move(entrance), std::move(peer))
        ->start(std::move(upgrade), std::move(request));
}

}
