#include "platform/net/web_socket.hpp"
#include <deque>
#include "platform/net/entrance.hpp"
#include "platform/net/io_threads.hpp"
#include "platform/net/reach.hpp"

namespace tarnivel {

namespace {

constexpr std::size_t most_unread_bytes = 64 << 20;
constexpr auto goodbye_within = 1s;

// One thread for all client connections; they only pass messages on.
struct ClientThread {
    IoThreads threads{1};
    const std::shared_ptr<Entrance> entrance = std::make_shared<Entrance>(threads.context());
    ~ClientThread() { entrance->shut(); }
};
ClientThread& client_thread() {
    static ClientThread thread;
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

Error failure(std::string_view kind, const error_code& code) {
    return Error(std::string(code == beast::error::timeout ? http_failure::timeout : kind)).in(code.message());
}

class Connection : public std::enable_shared_from_this<Connection> {
public:
    Connection(ByteStream stream, WebSocketRequest request, Url url)
        : request_(std::move(request)),
          url_(std::move(url)),
          socket_(std::move(stream)),
          goodbye_(socket_.get_executor()) {}

    Result<> connect(const Scope& scope) {
        asio::post(socket_.get_executor(), [self = shared_from_this()] { self->look_up(); });
        auto connected = connected_.wait(scope.within(request_.connect));
        if (!connected) leave();
        return connected;
    }

    Result<std::string> read(const Scope& scope) {
        std::unique_lock lock(mutex_);
        TRY(scope.wait(lock, changed_, [&] { return !messages_.empty() || ended_; }));
        if (messages_.empty()) return std::unexpected(*ended_);
        std::string message = std::move(messages_.front());
        messages_.pop_front();
        unread_bytes_ -= message.size();
        if (paused_ && unread_bytes_ < most_unread_bytes) {
            paused_ = false;
            asio::post(socket_.get_executor(), [self = shared_from_this()] { self->read_next(); });
        }
        return message;
    }

    Result<> write(const Scope& scope, std::string text) {
        auto written = std::make_shared<Outcome>();
        asio::post(socket_.get_executor(), [self = shared_from_this(), written, text = std::move(text)]() mutable {
            self->writes_.emplace_back(std::move(text), written);
            if (self->writes_.size() == 1) self->write_next();
        });
        return written->wait(scope);
    }

    // Says goodbye, but doesn't wait long for an answer.
    void leave() {
        asio::post(socket_.get_executor(), [self = shared_from_this()] {
            self->left_ = true;
            if (!self->socket_.is_open()) return self->drop();
            self->goodbye_.expires_after(goodbye_within);
            self->goodbye_.async_wait([self](error_code) { self->drop(); });
            self->socket_.async_close(websocket::close_code::normal, [self](error_code) { self->goodbye_.cancel(); });
        });
    }

private:
    beast::tcp_stream& lowest() { return socket_.next_layer().tcp(); }
    void drop() { lowest().close(); }

    // The steps of connecting, one after the other.

    void look_up() {
        error_code is_a_name;
        const auto address = asio::ip::make_address(url_.host, is_a_name);
        const int port = url_.effective_port();
        if (!is_a_name) return reach(Addresses{{address, static_cast<std::uint16_t>(port)}});

        // The system can't be told to give up looking. At the program's end nobody waits for this thread.
        std::thread([host = url_.host, port, entrance = client_thread().entrance, weak = weak_from_this()] {
            auto found = addresses_of(host, port);
            entrance->enter([weak, found = std::move(found)] {
                if (auto self = weak.lock())
                    asio::post(self->socket_.get_executor(), [self, found] { self->reach(found); });
            });
        }).detach();
    }

    void reach(const std::expected<Addresses, error_code>& addresses) {
        if (left_) return;
        if (!addresses) return refuse(failure(http_failure::connect, addresses.error()));
        lowest().expires_after(request_.connect);
        async_reach(lowest(), *addresses, [self = shared_from_this()](error_code failed) {
            if (failed) return self->refuse(failure(http_failure::connect, failed));
            self->secure();
        });
    }

    void secure() {
        if (url_.is_loopback() && !is_players(lowest().socket(), player_answers))
            return refuse(Error(std::string(http_failure::connect)).in("another user listens there"));
        ByteStream& stream = socket_.next_layer();
        if (TlsStream* tls = stream.tls()) SSL_set_tlsext_host_name(tls->native_handle(), url_.host.c_str());
        stream.async_handshake(asio::ssl::stream_base::client, [self = shared_from_this()](error_code failed) {
            if (failed) return self->refuse(failure(http_failure::tls, failed));
            self->upgrade();
        });
    }

    void upgrade() {
        lowest().expires_never();
        socket_.set_option(websocket::stream_base::timeout{.handshake_timeout = request_.connect,
                                                           .idle_timeout = websocket::stream_base::none(),
                                                           .keep_alive_pings = false});
        socket_.read_message_max(request_.message_limit);
        socket_.auto_fragment(false);
        socket_.set_option(
            websocket::stream_base::decorator([headers = request_.headers](websocket::request_type& message) {
                for (const auto& [name, value] : headers) message.set(name, value);
            }));
        const std::string target = url_.path + (url_.query ? "?" + *url_.query : "");
        const std::string host = Url{.scheme = url_.scheme, .host = url_.host, .port = url_.port}.origin();
        auto answer = std::make_shared<websocket::response_type>();
        socket_.async_handshake(*answer, host.substr(host.find("//") + 2), target,
                                [self = shared_from_this(), answer](error_code failed) {
                                    if (failed == websocket::error::upgrade_declined)
                                        return self->refuse(Error(fmt::format("status {}", answer->result_int())));
                                    if (failed) return self->refuse(failure(http_failure::broken, failed));
                                    self->connected_.set({});
                                    self->read_next();
                                });
    }

    void refuse(Error error) { connected_.set(std::unexpected(std::move(error))); }

    void read_next() {
        socket_.async_read(buffer_, [self = shared_from_this()](error_code failed, std::size_t) {
            if (failed && said_goodbye(self->socket_, failed)) return self->end(Error("closed"));
            if (failed) return self->end(failure(http_failure::broken, failed));
            std::string message = beast::buffers_to_string(self->buffer_.data());
            self->buffer_.consume(self->buffer_.size());
            if (self->keep(std::move(message))) self->read_next();
        });
    }

    // False when so much lies unread that the server has to wait.
    bool keep(std::string message) {
        std::lock_guard lock(mutex_);
        unread_bytes_ += message.size();
        messages_.push_back(std::move(message));
        paused_ = unread_bytes_ >= most_unread_bytes;
        changed_.notify_all();
        return !paused_;
    }

    void end(Error why) {
        std::lock_guard lock(mutex_);
        ended_ = std::move(why);
        changed_.notify_all();
    }

    void write_next() {
        if (writes_.empty()) return;
        socket_.text(true);
        socket_.async_write(
            asio::buffer(writes_.front().first), [self = shared_from_this()](error_code failed, std::size_t) {
                auto& written = *self->writes_.front().second;
                written.set(failed ? Result<>(std::unexpected(failure(http_failure::broken, failed))) : Result<>());
                self->writes_.pop_front();
                self->write_next();
            });
    }

    const WebSocketRequest request_;
    const Url url_;
    WebSocketStream socket_;
    asio::steady_timer goodbye_;
    beast::flat_buffer buffer_;
    std::deque<std::pair<std::string, std::shared_ptr<Outcome>>> writes_;
    Outcome connected_;
    bool left_ = false;

    std::mutex mutex_;
    std::condition_variable_any changed_;
    std::deque<std::string> messages_;
    std::size_t unread_bytes_ = 0;
    bool paused_ = false;
    std::optional<Error> ended_;
};

class Client final : public WebSocketClient {
public:
    explicit Client(std::shared_ptr<Connection> connection) : connection_(std::move(connection)) {}
    ~Client() override { connection_->leave(); }
    Result<std::string> read(const Scope& scope) override { return connection_->read(scope); }
    Result<> write(const Scope& scope, std::string text) override { return connection_->write(scope, std::move(text)); }

private:
    std::shared_ptr<Connection> connection_;
};

Result<std::unique_ptr<WebSocketClient>> open(const Scope& scope, ByteStream stream, WebSocketRequest request,
                                              Url url) {
    auto connection = std::make_shared<Connection>(std::move(stream), std::move(request), std::move(url));
    TRY(connection->connect(scope));
    return std::make_unique<Client>(std::move(connection));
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
    TRY(check_headers(request.headers));
    const Url url = TRY(in("web socket", Url::parse(request.url)));
    beast::tcp_stream stream(asio::make_strand(client_thread().threads.context()));
    if (url.scheme == "ws") return open(scope, ByteStream(std::move(stream)), std::move(request), url);
    if (url.scheme != "wss") return fail("web socket: not such an address");
    asio::ssl::context context = TRY(tls_context(request.certificates, url));
    ByteStream secured(std::move(stream), context);
    if (request.certificates.kind != CertificateRule::Kind::unchecked)
        secured.tls()->set_verify_callback(asio::ssl::host_name_verification(url.host));
    return open(scope, std::move(secured), std::move(request), url);
}

}
