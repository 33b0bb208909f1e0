#include "platform/net/loopback_server.hpp"
#include "base/core/text.hpp"
#include "platform/net/held_port.hpp"
#include "platform/net/http_session.hpp"
#include "platform/net/io_threads.hpp"

namespace tarnivel {

namespace {

constexpr int threads = 4;
constexpr auto accept_again_after = 100ms;

// One of the server's own: a port that is held stays so after it.
Result<int> listening_socket(const LoopbackServerOptions& options) {
    const auto own = [](int socket) { return ::fcntl(socket, F_DUPFD_CLOEXEC, 0); };
    if (options.held_port) return own(*options.held_port);
    const HeldPort taken = TRY(HeldPort::take(options.port));
    return own(taken.socket());
}

class Server final : public LoopbackServer {
public:
    explicit Server(LoopbackServerOptions options) : options_(std::move(options)) {}
    ~Server() override {
        entrance_->shut();
        io_.stop();
    }

    Result<> listen() {
        error_code failed;
        if (options_.tls) {
            tls_.use_certificate_chain(asio::buffer(options_.tls->certificate), failed);
            if (!failed) tls_.use_private_key(asio::buffer(options_.tls->key), asio::ssl::context::pem, failed);
            if (failed) return fail(failed.message());
        }
        acceptor_.assign(tcp::v4(), TRY(listening_socket(options_)), failed);
        if (!failed) port_ = acceptor_.local_endpoint(failed).port();
        if (failed) return fail(failed.message());
        accept();
        return {};
    }
    std::uint16_t port() const override { return port_; }

private:
    void accept() {
        acceptor_.async_accept(asio::make_strand(io_.context()), [this](error_code failed, tcp::socket socket) {
            if (failed) return accept_later();
            accept();
            keep_from_children(socket);
            if (is_players(socket, player_asks)) serve(beast::tcp_stream(std::move(socket)));
        });
    }

    // Most likely this process has too many files open.
    void accept_later() {
        pause_.expires_after(accept_again_after);
        pause_.async_wait([this](error_code) { accept(); });
    }

    void serve(beast::tcp_stream stream) {
        start_http_session(options_.tls ? ByteStream(std::move(stream), tls_) : ByteStream(std::move(stream)), options_,
                           connections_, entrance_);
    }

    const LoopbackServerOptions options_;
    Connections connections_{options_.most_connections, options_.most_unfinished};
    asio::ssl::context tls_{asio::ssl::context::tls_server};
    IoThreads io_{threads};
    const std::shared_ptr<Entrance> entrance_ = std::make_shared<Entrance>(io_.context());
    tcp::acceptor acceptor_{io_.context()};
    asio::steady_timer pause_{io_.context()};
    std::uint16_t port_ = 0;
};

}

std::string_view ServerRequest::path() const { return std::string_view(target).substr(0, target.find('?')); }

std::optional<std::string_view> ServerRequest::header(std::string_view name) const {
    return find_header(headers, name);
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
