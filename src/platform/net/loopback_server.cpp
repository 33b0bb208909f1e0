#include "platform/net/loopback_server.hpp"
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/ssl.hpp>
#include <boost/asio/strand.hpp>
#include <boost/beast/core.hpp>
#include <boost/beast/http.hpp>
#include <boost/beast/ssl.hpp>
#include <boost/beast/websocket.hpp>
#include <boost/beast/websocket/ssl.hpp>
#include <deque>
#include "base/core/text.hpp"
#include "platform/net/io_threads.hpp"

namespace tarnivel {

namespace {

namespace asio = boost::asio;
namespace beast = boost::beast;
namespace http = beast::http;
namespace websocket = beast::websocket;
using tcp = asio::ip::tcp;
using boost::system::error_code;
using TlsStream = beast::ssl_stream<beast::tcp_stream>;

constexpr int threads = 4;
constexpr auto request_within = 30s;

std::string peer_of(const beast::tcp_stream& stream) {
    error_code failed;
    const auto end = stream.socket().remote_endpoint(failed);
    return failed ? "" : fmt::format("{}:{}", end.address().to_string(), end.port());
}

ServerRequest to_request(http::request<http::string_body>& from, std::string peer) {
    ServerRequest request{
        .method = std::string(from.method_string()), .target = std::string(from.target()), .peer = std::move(peer)};
    for (const auto& field : from)
        request.headers.emplace_back(std::string(field.name_string()), std::string(field.value()));
    request.body = std::move(from.body());
    return request;
}

template <class Stream>
class SocketSession final : public WebSocketConnection, public std::enable_shared_from_this<SocketSession<Stream>> {
public:
    SocketSession(Stream stream, const WebSocketRules& rules, std::string peer)
        : socket_(std::move(stream)), rules_(rules), peer_(std::move(peer)) {}

    void start(http::request<http::string_body> request) {
        beast::get_lowest_layer(socket_).expires_never();
        socket_.set_option(websocket::stream_base::timeout{.handshake_timeout = request_within,
                                                           .idle_timeout = websocket::stream_base::none(),
                                                           .keep_alive_pings = false});
        socket_.read_message_max(rules_.message_limit);
        upgrade_ = std::move(request);
        socket_.async_accept(upgrade_, [self = this->shared_from_this()](error_code failed) {
            if (failed) return self->finish(failed.message());
            self->open();
        });
    }

    bool send(SharedText text) override {
        {
            std::lock_guard lock(mutex_);
            if (gone_) return false;
            queued_bytes_ += text->size();
            if (queued_bytes_ <= rules_.queue_limit) {
                queue_.push_back(std::move(text));
                if (writing_ || held_) return true;
                writing_ = true;
                asio::post(socket_.get_executor(), [self = this->shared_from_this()] { self->write_next(); });
                return true;
            }
            gone_ = true;
            queue_.clear();
        }
        // It doesn't read: a proper goodbye would wait for ever.
        drop();
        return false;
    }

    void close() override {
        asio::post(socket_.get_executor(), [self = this->shared_from_this()] {
            self->socket_.async_close(websocket::close_code::going_away, [self](error_code) { self->drop(); });
        });
    }
    const std::string& peer() const override { return peer_; }

    void send_raw(std::string bytes) override {
        asio::post(socket_.get_executor(), [self = this->shared_from_this(), bytes = std::move(bytes)] {
            error_code failed;
            asio::write(self->socket_.next_layer(), asio::buffer(bytes), failed);
        });
    }

private:
    void open() {
        std::vector<std::string> first;
        if (rules_.opened) {
            ServerRequest request = to_request(upgrade_, peer_);
            first = rules_.opened(this->shared_from_this(), request);
        }
        {
            std::lock_guard lock(mutex_);
            for (auto text = first.rbegin(); text != first.rend(); ++text) {
                queued_bytes_ += text->size();
                queue_.push_front(std::make_shared<const std::string>(std::move(*text)));
            }
            held_ = false;
            writing_ = !queue_.empty();
        }
        if (writing_) write_next();
        read_next();
    }

    void write_next() {
        SharedText text;
        {
            std::lock_guard lock(mutex_);
            if (queue_.empty() || gone_) {
                writing_ = false;
                return;
            }
            text = std::move(queue_.front());
            queue_.pop_front();
        }
        socket_.text(true);
        socket_.async_write(asio::buffer(*text),
                            [self = this->shared_from_this(), text](error_code failed, std::size_t) {
                                if (failed) return self->finish(failed.message());
                                {
                                    std::lock_guard lock(self->mutex_);
                                    self->queued_bytes_ -= text->size();
                                }
                                self->write_next();
                            });
    }

    void read_next() {
        socket_.async_read(buffer_, [self = this->shared_from_this()](error_code failed, std::size_t) {
            if (failed) return self->finish(failed == websocket::error::closed ? "" : failed.message());
            if (self->socket_.got_text()) {
                std::string text = beast::buffers_to_string(self->buffer_.data());
                self->buffer_.consume(self->buffer_.size());
                if (self->rules_.text) self->rules_.text(self, std::move(text));
            } else {
                self->buffer_.consume(self->buffer_.size());
                if (self->rules_.binary) self->rules_.binary(self);
            }
            self->read_next();
        });
    }

    void drop() {
        asio::post(socket_.get_executor(), [self = this->shared_from_this()] {
            error_code ignored;
            beast::get_lowest_layer(self->socket_).socket().close(ignored);
        });
    }

    void finish(std::string_view error) {
        {
            std::lock_guard lock(mutex_);
            gone_ = true;
            queue_.clear();
        }
        if (std::exchange(told_closed_, true)) return;
        error_code ignored;
        beast::get_lowest_layer(socket_).socket().close(ignored);
        if (rules_.closed) rules_.closed(this->shared_from_this(), error);
    }

    websocket::stream<Stream> socket_;
    const WebSocketRules& rules_;
    std::string peer_;
    http::request<http::string_body> upgrade_;
    beast::flat_buffer buffer_;
    bool told_closed_ = false;  // only on the connection's strand

    std::mutex mutex_;
    std::deque<SharedText> queue_;
    std::size_t queued_bytes_ = 0;
    bool held_ = true;  // until the first texts are known
    bool writing_ = false;
    bool gone_ = false;
};

template <class Stream>
class HttpSession : public std::enable_shared_from_this<HttpSession<Stream>> {
public:
    HttpSession(Stream stream, const LoopbackServerOptions& options) : stream_(std::move(stream)), options_(options) {
        peer_ = peer_of(beast::get_lowest_layer(stream_));
    }

    void start() {
        if constexpr (std::is_same_v<Stream, TlsStream>) {
            beast::get_lowest_layer(stream_).expires_after(request_within);
            stream_.async_handshake(asio::ssl::stream_base::server,
                                    [self = this->shared_from_this()](error_code failed) {
                                        if (!failed) self->read();
                                    });
        } else {
            read();
        }
    }

private:
    void read() {
        parser_.emplace();
        parser_->body_limit(options_.body_limit);
        beast::get_lowest_layer(stream_).expires_after(request_within);
        http::async_read(stream_, buffer_, *parser_, [self = this->shared_from_this()](error_code failed, std::size_t) {
            if (!failed) self->answer();
        });
    }

    void answer() {
        http::request<http::string_body> message = parser_->release();
        if (options_.web_socket && websocket::is_upgrade(message)) {
            const WebSocketRules& rules = *options_.web_socket;
            auto copy = message;
            const auto refused = rules.refuse ? rules.refuse(to_request(copy, peer_)) : std::nullopt;
            if (refused) return respond(message, {.status = *refused});
            auto session = std::make_shared<SocketSession<Stream>>(std::move(stream_), rules, peer_);
            return session->start(std::move(message));
        }
        ServerRequest request = to_request(message, peer_);
        respond(message, options_.http ? options_.http(request) : HttpResponse{.status = 404});
    }

    void respond(const http::request<http::string_body>& request, HttpResponse content) {
        auto message = std::make_shared<http::response<http::string_body>>(static_cast<http::status>(content.status),
                                                                           request.version());
        for (const auto& [name, value] : content.headers) message->insert(name, value);
        message->body() = std::move(content.body);
        message->keep_alive(request.keep_alive());
        // A length or transfer encoding that the handler has chosen stands.
        if (!message->has_content_length() && !message->chunked()) message->prepare_payload();
        http::async_write(
            stream_, *message, [self = this->shared_from_this(), message](error_code failed, std::size_t) {
                if (!failed && message->keep_alive()) return self->read();
                error_code ignored;
                beast::get_lowest_layer(self->stream_).socket().shutdown(tcp::socket::shutdown_send, ignored);
            });
    }

    Stream stream_;
    const LoopbackServerOptions& options_;
    std::string peer_;
    beast::flat_buffer buffer_;
    std::optional<http::request_parser<http::string_body>> parser_;
};

class Server final : public LoopbackServer {
public:
    explicit Server(LoopbackServerOptions options)
        : options_(std::move(options)), io_(threads), acceptor_(io_.context()) {}
    ~Server() override { io_.stop(); }

    Result<> listen() {
        if (options_.tls) {
            error_code failed;
            tls_.use_certificate_chain(asio::buffer(options_.tls->certificate), failed);
            if (!failed) tls_.use_private_key(asio::buffer(options_.tls->key), asio::ssl::context::pem, failed);
            if (failed) return fail(failed.message());
        }
        const tcp::endpoint address(asio::ip::address_v4::loopback(), options_.port);
        error_code failed;
        acceptor_.open(address.protocol(), failed);
        // Else a port stays taken for a minute after the last program that used it.
        if (!failed) acceptor_.set_option(asio::socket_base::reuse_address(true), failed);
        if (!failed) acceptor_.bind(address, failed);
        if (!failed) acceptor_.listen(asio::socket_base::max_listen_connections, failed);
        if (failed) return fail(failed.message());
        port_ = acceptor_.local_endpoint().port();
        accept();
        return {};
    }
    std::uint16_t port() const override { return port_; }

private:
    void accept() {
        acceptor_.async_accept(asio::make_strand(io_.context()), [this](error_code failed, tcp::socket socket) {
            if (failed == asio::error::operation_aborted) return;
            if (!failed) {
                beast::tcp_stream stream(std::move(socket));
                if (options_.tls)
                    std::make_shared<HttpSession<TlsStream>>(TlsStream(std::move(stream), tls_), options_)->start();
                else
                    std::make_shared<HttpSession<beast::tcp_stream>>(std::move(stream), options_)->start();
            }
            accept();
        });
    }

    const LoopbackServerOptions options_;
    asio::ssl::context tls_{asio::ssl::context::tls_server};
    IoThreads io_;
    tcp::acceptor acceptor_;
    std::uint16_t port_ = 0;
};

}

std::string_view ServerRequest::path() const { return std::string_view(target).substr(0, target.find('?')); }

std::optional<std::string_view> ServerRequest::header(std::string_view name) const {
    for (const auto& [key, value] : headers)
        if (ascii_equal(key, name)) return value;
    return {};
}

std::optional<std::string> ServerRequest::query(std::string_view name) const {
    auto url = Url::parse("http://localhost" + target);
    if (!url) return {};
    for (auto& [key, value] : url->query_values())
        if (key == name) return std::move(value);
    return {};
}

Result<std::unique_ptr<LoopbackServer>> LoopbackServer::start(LoopbackServerOptions options) {
    auto server = std::make_unique<Server>(std::move(options));
    TRY(server->listen());
    return server;
}

}
