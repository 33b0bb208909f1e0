#include "platform/net/web_socket.hpp"
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/ssl.hpp>
#include <boost/asio/strand.hpp>
#include <boost/beast/core.hpp>
#include <boost/beast/ssl.hpp>
#include <boost/beast/websocket.hpp>
#include <boost/beast/websocket/ssl.hpp>
#include "platform/net/io_threads.hpp"

namespace tarnivel {

namespace {

namespace asio = boost::asio;
namespace beast = boost::beast;
namespace websocket = beast::websocket;
using tcp = asio::ip::tcp;
using boost::system::error_code;
using TlsStream = beast::ssl_stream<beast::tcp_stream>;

// One thread for all client connections; they only pass messages on.
IoThreads& io_thread() {
    static IoThreads thread(1);
    return thread;
}

// What the connection's thread and the waiting caller share.
struct Outcome {
    std::mutex mutex;
    std::condition_variable_any changed;
    std::optional<Result<>> done;

    void set(Result<> result) {
        {
            std::lock_guard lock(mutex);
            if (!done) done = std::move(result);
        }
        changed.notify_all();
    }
    Result<> wait(const Scope& scope) {
        std::unique_lock lock(mutex);
        TRY(scope.wait(lock, changed, [&] { return done.has_value(); }));
        return *done;
    }
};

Error failure(std::string_view kind, const error_code& code) { return Error(std::string(kind)).in(code.message()); }

template <class Stream>
class Connection : public std::enable_shared_from_this<Connection<Stream>> {
public:
    Connection(Stream stream, WebSocketRequest request, Url url)
        : request_(std::move(request)), url_(std::move(url)), socket_(std::move(stream)) {}

    Result<> connect(const Scope& scope) {
        asio::post(socket_.get_executor(), [self = this->shared_from_this()] { self->begin(); });
        auto connected = connected_.wait(scope.within(request_.connect));
        if (!connected) drop();
        return connected;
    }

    Result<std::string> read(const Scope& scope) {
        auto message = messages_.pop(scope);
        if (!message && message.error().cause() == "closed" && broken_) return std::unexpected(*broken_);
        return message;
    }

    Result<> write(const Scope& scope, std::string text) {
        auto written = std::make_shared<Outcome>();
        asio::post(socket_.get_executor(),
                   [self = this->shared_from_this(), written, text = std::move(text)]() mutable {
                       self->writes_.emplace_back(std::move(text), written);
                       if (self->writes_.size() == 1) self->write_next();
                   });
        return written->wait(scope);
    }

    void drop() {
        asio::post(socket_.get_executor(), [self = this->shared_from_this()] {
            error_code ignored;
            self->lowest().socket().close(ignored);
        });
    }

private:
    beast::tcp_stream& lowest() { return beast::get_lowest_layer(socket_); }

    void begin() {
        lowest().expires_after(request_.connect);
        // Names are only looked up for this machine; everything else comes with an address.
        error_code failed;
        tcp::resolver resolver(socket_.get_executor());
        const auto addresses = resolver.resolve(url_.host, std::to_string(url_.effective_port()), failed);
        if (failed) return refuse(failure(http_failure::connect, failed));
        lowest().async_connect(addresses, [self = this->shared_from_this()](error_code refused, const tcp::endpoint&) {
            if (refused) return self->refuse(failure(http_failure::connect, refused));
            self->secure();
        });
    }

    void secure() {
        if constexpr (std::is_same_v<Stream, TlsStream>) {
            SSL_set_tlsext_host_name(socket_.next_layer().native_handle(), url_.host.c_str());
            socket_.next_layer().async_handshake(asio::ssl::stream_base::client,
                                                 [self = this->shared_from_this()](error_code failed) {
                                                     if (failed)
                                                         return self->refuse(failure(http_failure::tls, failed));
                                                     self->upgrade();
                                                 });
        } else {
            upgrade();
        }
    }

    void upgrade() {
        lowest().expires_never();
        auto timeout = websocket::stream_base::timeout::suggested(beast::role_type::client);
        timeout.handshake_timeout = request_.connect;
        timeout.idle_timeout = websocket::stream_base::none();
        socket_.set_option(timeout);
        socket_.read_message_max(request_.message_limit);
        socket_.set_option(
            websocket::stream_base::decorator([headers = request_.headers](websocket::request_type& message) {
                for (const auto& [name, value] : headers) message.set(name, value);
            }));
        const std::string target = url_.path + (url_.query ? "?" + *url_.query : "");
        const std::string host = Url{.scheme = url_.scheme, .host = url_.host, .port = url_.port}.origin();
        auto answer = std::make_shared<websocket::response_type>();
        socket_.async_handshake(*answer, host.substr(host.find("//") + 2), target,
                                [self = this->shared_from_this(), answer](error_code failed) {
                                    if (failed == websocket::error::upgrade_declined)
                                        return self->refuse(Error(fmt::format("status {}", answer->result_int())));
                                    if (failed) return self->refuse(failure(http_failure::broken, failed));
                                    self->connected_.set({});
                                    self->read_next();
                                });
    }

    void refuse(Error error) {
        connected_.set(std::unexpected(std::move(error)));
        messages_.close();
    }

    void read_next() {
        socket_.async_read(buffer_, [self = this->shared_from_this()](error_code failed, std::size_t) {
            if (failed) {
                if (failed != websocket::error::closed) self->broken_ = failure(http_failure::broken, failed);
                return self->messages_.close();
            }
            self->messages_.offer(beast::buffers_to_string(self->buffer_.data()));
            self->buffer_.consume(self->buffer_.size());
            self->read_next();
        });
    }

    void write_next() {
        if (writes_.empty()) return;
        socket_.text(true);
        socket_.async_write(
            asio::buffer(writes_.front().first), [self = this->shared_from_this()](error_code failed, std::size_t) {
                auto& written = *self->writes_.front().second;
                written.set(failed ? Result<>(std::unexpected(failure(http_failure::broken, failed))) : Result<>());
                self->writes_.pop_front();
                self->write_next();
            });
    }

    const WebSocketRequest request_;
    const Url url_;
    websocket::stream<Stream> socket_;
    beast::flat_buffer buffer_;
    std::deque<std::pair<std::string, std::shared_ptr<Outcome>>> writes_;
    Outcome connected_;
    Queue<std::string> messages_;
    std::optional<Error> broken_;  // set before the queue is closed, read after
};

template <class Stream>
class Client final : public WebSocketClient {
public:
    explicit Client(std::shared_ptr<Connection<Stream>> connection) : connection_(std::move(connection)) {}
    ~Client() override { connection_->drop(); }
    Result<std::string> read(const Scope& scope) override { return connection_->read(scope); }
    Result<> write(const Scope& scope, std::string text) override { return connection_->write(scope, std::move(text)); }

private:
    std::shared_ptr<Connection<Stream>> connection_;
};

template <class Stream>
Result<std::unique_ptr<WebSocketClient>> open(const Scope& scope, Stream stream, WebSocketRequest request, Url url) {
    auto connection = std::make_shared<Connection<Stream>>(std::move(stream), std::move(request), std::move(url));
    TRY(connection->connect(scope));
    return std::make_unique<Client<Stream>>(std::move(connection));
}

Result<asio::ssl::context> tls_context(const CertificateRule& rule, const Url& url) {
    asio::ssl::context context(asio::ssl::context::tls_client);
    error_code failed;
    if (rule.kind == CertificateRule::Kind::unchecked) {
        if (!url.is_loopback()) return fail("request: certificates may stay unchecked only on this machine");
        context.set_verify_mode(asio::ssl::verify_none, failed);
        return context;
    }
    context.set_verify_mode(asio::ssl::verify_peer, failed);
    if (rule.kind == CertificateRule::Kind::system)
        context.set_default_verify_paths(failed);
    else
        context.add_certificate_authority(asio::buffer(rule.authority), failed);
    if (failed) return std::unexpected(failure(http_failure::tls, failed));
    return context;
}

}

Result<std::unique_ptr<WebSocketClient>> WebSocketClient::connect(const Scope& scope, WebSocketRequest request) {
    TRY(scope.check());
    const Url url = TRY(in("web socket", Url::parse(request.url)));
    beast::tcp_stream stream(asio::make_strand(io_thread().context()));
    if (url.scheme == "ws") return open(scope, std::move(stream), std::move(request), url);
    if (url.scheme != "wss") return fail("web socket: not such an address");
    asio::ssl::context context = TRY(tls_context(request.certificates, url));
    TlsStream secured(std::move(stream), context);
    if (request.certificates.kind != CertificateRule::Kind::unchecked)
        secured.set_verify_callback(asio::ssl::host_name_verification(url.host));
    return open(scope, std::move(secured), std::move(request), url);
}

}
