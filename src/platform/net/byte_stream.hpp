#pragma once
#include <array>
#include <memory>
#include <variant>
#include "platform/net/beast.hpp"

namespace tarnivel {

// Any handler of one signature. The libraries' operations nest their handlers' types; without an end to that, each
// further layer compiles for minutes.
template <class... Values>
class Completion {
public:
    template <class Handler>
    Completion(Handler handler, const asio::any_io_executor& otherwise)
        : executor_(asio::get_associated_executor(handler, otherwise)),
          step_(std::make_unique<Holder<Handler>>(std::move(handler))) {}

    using executor_type = asio::any_io_executor;
    executor_type get_executor() const noexcept { return executor_; }
    void operator()(error_code failed, Values... values) { step_->run(failed, values...); }

private:
    struct Step {
        virtual ~Step() = default;
        virtual void run(error_code failed, Values... values) = 0;
    };
    template <class Handler>
    struct Holder final : Step {
        explicit Holder(Handler&& held) : handler(std::move(held)) {}
        void run(error_code failed, Values... values) override { handler(failed, values...); }
        Handler handler;
    };

    asio::any_io_executor executor_;
    std::unique_ptr<Step> step_;
};

// The first few of a list of buffers. What doesn't fit waits for the next call.
class FewBuffers {
public:
    using value_type = asio::const_buffer;
    using const_iterator = const value_type*;

    template <class Buffers>
    explicit FewBuffers(const Buffers& buffers) {
        for (auto at = asio::buffer_sequence_begin(buffers);
             at != asio::buffer_sequence_end(buffers) && count_ < buffers_.size(); ++at)
            if (const asio::const_buffer buffer(*at); buffer.size()) buffers_[count_++] = buffer;
    }
    const_iterator begin() const { return buffers_.data(); }
    const_iterator end() const { return buffers_.data() + count_; }

private:
    std::array<value_type, 8> buffers_;
    std::size_t count_ = 0;
};

// A TCP connection, in the clear or through TLS: one type for all that is built on it.
class ByteStream {
public:
    using executor_type = asio::any_io_executor;

    explicit ByteStream(beast::tcp_stream stream) : stream_(std::move(stream)) {}
    ByteStream(beast::tcp_stream stream, asio::ssl::context& tls) : stream_(TlsStream(std::move(stream), tls)) {}

    executor_type get_executor() { return tcp().get_executor(); }
    beast::tcp_stream& tcp();
    TlsStream* tls() { return std::get_if<TlsStream>(&stream_); }

    // At once when nothing is encrypted.
    template <class Handler>
    void async_handshake(asio::ssl::stream_base::handshake_type side, Handler handler) {
        shake_hands(side, {std::move(handler), get_executor()});
    }

    template <class Buffers, class Handler>
    auto async_read_some(const Buffers& buffers, Handler&& handler) {
        return asio::async_initiate<Handler, void(error_code, std::size_t)>(
            [this](auto done, asio::mutable_buffer into) {
                read(into, {std::move(done), get_executor()});
            },
            handler, first_filled(buffers));
    }
    template <class Buffers, class Handler>
    auto async_write_some(const Buffers& buffers, Handler&& handler) {
        return asio::async_initiate<Handler, void(error_code, std::size_t)>(
            [this](auto done, const FewBuffers& from) {
                write(from, {std::move(done), get_executor()});
            },
            handler, FewBuffers(buffers));
    }
    void write_now(const std::string& bytes);

    // How a WebSocket ends its connection.
    template <class Handler>
    friend void async_teardown(beast::role_type role, ByteStream& stream, Handler&& handler) {
        stream.tear_down(role, {std::forward<Handler>(handler), stream.get_executor()});
    }
    friend void beast_close_socket(ByteStream& stream) { stream.tcp().close(); }

private:
    template <class Buffers>
    static asio::mutable_buffer first_filled(const Buffers& buffers) {
        for (auto at = asio::buffer_sequence_begin(buffers); at != asio::buffer_sequence_end(buffers); ++at)
            if (const asio::mutable_buffer buffer(*at); buffer.size()) return buffer;
        return {};
    }
    void shake_hands(asio::ssl::stream_base::handshake_type side, Completion<> done);
    void read(asio::mutable_buffer into, Completion<std::size_t> done);
    void write(const FewBuffers& from, Completion<std::size_t> done);
    void tear_down(beast::role_type role, Completion<> done);

    std::variant<beast::tcp_stream, TlsStream> stream_;
};

// Without compression: nobody here offers it, and it would be compiled all the same.
using WebSocketStream = websocket::stream<ByteStream, false>;

// A proper end, also when the other side didn't wait for our own goodbye.
inline bool said_goodbye(const WebSocketStream& socket, error_code failed) {
    return failed == websocket::error::closed || socket.reason().code != websocket::close_code::none;
}

}
