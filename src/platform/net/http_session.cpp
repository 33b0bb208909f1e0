/*
 * Serves HTTP on one connection, one request after another: handshake, read, handler, answer, and
 * then the next read or a goodbye. The callback of each pending operation holds the session, so it
 * lives while something is pending and gives back its place among the connections when nothing is.
 * Answers that come later, from any thread, pass through the entrance and are posted to the
 * connection's executor. A WebSocket takes the stream over, and the HTTP session ends.
 */
#include "platform/net/http_session.hpp"
#include "platform/net/socket_session.hpp"

namespace tarnivel {

namespace {

// Everything runs on the connection's strand.
class HttpSession final : public std::enable_shared_from_this<HttpSession> {
public:
    HttpSession(ByteStream stream, const LoopbackServerOptions& options, Connections& connections,
                std::shared_ptr<Entrance> entrance)
        : stream_(std::move(stream)),
          options_(options),
          connections_(connections),
          entrance_(std::move(entrance)),
          timer_(tcp_stream().get_executor()) {
        // A failure here ends nothing: a client that has already gone just leaves the peer's text
        // empty.
        error_code failed;
        const auto end = tcp_stream().socket().remote_endpoint(failed);
        if (!failed) peer_ = fmt::format("{}:{}", end.address().to_string(), end.port());
        tcp_stream().socket().set_option(tcp::no_delay(true), failed);
    }

    // Apart from the constructor, because shared_from_this() works only once a shared pointer owns
    // the session.
    void start() {
        asio::dispatch(timer_.get_executor(), [self = shared_from_this()] { self->begin(); });
    }

    void drop() {
        if (place_) tcp_stream().close();  // else it has become a WebSocket
    }

private:
    static constexpr auto goodbye_within = 1s;
    static constexpr std::uint64_t largest_piece = 256 << 10;

    beast::tcp_stream& tcp_stream() { return stream_.tcp(); }

    void begin() {
        // The weak pointer avoids a circle: the session owns its place, and the place owns the
        // function that ends the session.
        place_ = connections_.enter(Connections::Stage::asking, dropping(weak_from_this(), timer_.get_executor()));
        tcp_stream().expires_after(options_.request_within);
        stream_.async_handshake(asio::ssl::stream_base::server, [self = shared_from_this()](error_code failed) {
            if (!failed) self->read();
        });
    }

    void read() {
        // A parser serves one message only. The buffer stays, since it may already hold the
        // beginning of the next request.
        parser_.emplace();
        parser_->header_limit(options_.head_limit);
        parser_->body_limit(options_.body_limit);
        // With a timer of our own: the stream's would close the connection, and the client would get no answer.
        tcp_stream().expires_never();
        reading_ = true;
        timer_.expires_after(options_.request_within);
        timer_.async_wait([self = shared_from_this()](error_code stopped) {
            // The wait may have ended just before the read did, too late for the timer's cancel();
            // the flag then keeps it from cancelling the write of the answer. Otherwise the read
            // fails, and refuse() decides what the client hears.
            if (!stopped && self->reading_) self->tcp_stream().cancel();
        });
        beast::http::async_read(stream_, buffer_, *parser_,
                                [self = shared_from_this()](error_code failed, std::size_t) {
                                    self->reading_ = false;
                                    self->timer_.cancel();
                                    if (failed) return self->refuse(failed);
                                    self->answer(self->parser_->release());
                                });
    }

    // A kept connection on which no byte of a further request has come ends without a word, also
    // when its time is up. If the first request doesn't come in time, the client does get an
    // answer.
    void refuse(error_code failed) {
        const bool nothing_asked = answered_ && !parser_->got_some();
        if (nothing_asked || failed == beast::http::error::end_of_stream) return;
        // Nobody knows where the unreadable request ends, so what follows can't be read as another
        // one.
        keep_alive_ = false;
        respond(options_.unreadable);
    }

    void answer(BeastRequest message) {
        place_->heard();
        keep_alive_ = message.keep_alive();
        head_only_ = message.method() == beast::http::verb::head;
        const bool upgrades = options_.web_socket && websocket::is_upgrade(message);
        ServerRequest request{
            .method = std::string(message.method_string()), .target = std::string(message.target()), .peer = peer_};
        for (const auto& field : message)
            request.headers.emplace_back(std::string(field.name_string()), std::string(field.value()));
        // Only the body is moved out; the fields were copied, because an upgrade still needs them
        // in the message.
        request.body = std::move(message.body());

        if (upgrades) return upgrade(std::move(message), std::move(request));
        if (options_.file) run_handler([&] { file_ = options_.file(request); });
        if (file_) return respond_with_file();
        if (options_.http_later) return answer_later(request);
        // The 500 stands unless the handler puts another response in its place.
        HttpResponse response{.status = 500};
        run_handler([&] { response = options_.http ? options_.http(request) : HttpResponse{.status = 404}; });
        respond(std::move(response));
    }

    void upgrade(BeastRequest message, ServerRequest request) {
        const WebSocketRules& rules = *options_.web_socket;
        // Begins as a refusal, so the upgrade goes on only if the rule has really run and returned
        // nothing.
        std::optional<int> refused = 500;
        run_handler([&] { refused = rules.refuse ? rules.refuse(request) : std::nullopt; });
        if (refused) return respond({.status = *refused});
        // Must come before the stream is moved away: drop() takes an empty place as the sign that
        // there is nothing left here to close.
        place_.reset();
        start_socket_session(std::move(stream_), rules, connections_, std::move(entrance_), std::move(message),
                             std::move(request));
    }

    void answer_later(const ServerRequest& request) {
        // The waiting timer keeps this session alive, and only the server's threads ever do.
        timer_.expires_at(std::chrono::steady_clock::time_point::max());
        timer_.async_wait([self = shared_from_this()](error_code) {});
        // The first request waits for number 1. Its reply raises the count to 2, so a second reply
        // with 1 is ignored, and the next request waits for 3.
        const int number = ++waiting_for_;
        // Holds the session weakly: a handler that keeps the reply for long doesn't keep the
        // connection with it.
        auto reply = [entrance = entrance_, weak = weak_from_this(), number](HttpResponse response) {
            entrance->enter([weak, number, response = std::move(response)] {
                auto self = weak.lock();
                if (!self) return;
                // Fetched beforehand, since the call below moves the pointer away, and the order
                // in which arguments are evaluated isn't fixed.
                const auto executor = self->timer_.get_executor();
                asio::post(executor, [self = std::move(self), number, response] { self->reply(number, response); });
            });
        };
        run_handler([&] { options_.http_later(request, std::move(reply)); });
    }

    void reply(int number, HttpResponse response) {
        if (number != waiting_for_) return;  // there was an answer already
        ++waiting_for_;
        timer_.cancel();
        respond(std::move(response));
    }

    void respond(HttpResponse content) {
        auto message = std::make_shared<BeastResponse>(static_cast<beast::http::status>(content.status), 11);
        // Inserted, not set, so that a name may occur more than once, as Set-Cookie does.
        for (const auto& [name, value] : content.headers) message->insert(name, value);
        message->body() = std::move(content.body);
        // A length or transfer encoding that the handler has chosen stands.
        if (!message->has_content_length() && !message->chunked()) message->prepare_payload();
        // Only after the length has been set: the answer to HEAD names the size that the body
        // would have had.
        if (head_only_) message->body().clear();
        // The client's request or the handler's headers can each end the connection; the header
        // sent then says so.
        keep_alive_ = keep_alive_ && message->keep_alive();
        if (!keep_alive_ && message->keep_alive()) message->keep_alive(false);

        tcp_stream().expires_after(options_.request_within);
        // The write refers to the message until it is done, so the callback holds it as well.
        beast::http::async_write(stream_, *message,
                                 [self = shared_from_this(), message](error_code failed, std::size_t) {
                                     // Also when the client has gone: nobody else will hear it.
                                     const auto& hook = self->options_.answered;
                                     if (hook && !self->file_) run_handler([&] { hook(message->result_int()); });
                                     if (failed) return;
                                     self->answered_ = true;
                                     self->file_ ? self->send_piece() : self->go_on();
                                 });
    }

    void respond_with_file() {
        HttpResponse head{.status = file_->status, .headers = std::move(file_->headers)};
        // Given here, because the response has no body and would otherwise announce a length of
        // zero.
        head.headers.emplace_back("Content-Length", std::to_string(file_->size));
        // Without the file, the end of the write leads to the next request instead of the first
        // piece.
        if (head_only_) file_.reset();
        respond(std::move(head));
    }

    // Each finished write calls this again. A file of 600 KiB goes out as 256, 256 and 88 KiB, and
    // the fourth call finds nothing left and goes on.
    void send_piece() {
        const std::size_t size = std::min<std::uint64_t>(file_->size, largest_piece);
        if (!size) {
            file_.reset();
            return go_on();
        }
        piece_.resize(size);
        const auto count = file_->file.read(piece_.data(), size);
        // It has become shorter than was promised, and this is how the client learns it.
        if (!count || *count < size) return tcp_stream().close();
        file_->size -= size;
        // A player that is paused takes nothing for as long as its user likes.
        tcp_stream().expires_never();
        // The piece is a member because the write reads from it after this method has returned.
        asio::async_write(stream_, asio::buffer(piece_), [self = shared_from_this()](error_code failed, std::size_t) {
            if (!failed) self->send_piece();
        });
    }

    void go_on() { keep_alive_ ? read() : leave(); }

    // Closing with something unread would take the answer from the client that hasn't read it yet.
    void leave() {
        // Set once and not renewed by drain(), so a client that keeps sending is cut off after
        // this second too.
        tcp_stream().expires_after(goodbye_within);
        error_code ignored;
        tcp_stream().socket().shutdown(tcp::socket::shutdown_send, ignored);
        drain();
    }
    void drain() {
        // Read beneath any encryption, since the bytes are thrown away unseen. It ends when the
        // client closes or the time is up.
        tcp_stream().async_read_some(asio::buffer(unread_),
                                     [self = shared_from_this()](error_code failed, std::size_t) {
                                         if (!failed) self->drain();
                                     });
    }

    ByteStream stream_;
    // Both references are only borrowed, so the options and the connections must outlive every
    // session.
    const LoopbackServerOptions& options_;
    Connections& connections_;
    std::unique_ptr<Connections::Place> place_;
    std::shared_ptr<Entrance> entrance_;
    // Must stay declared after the stream, from which the constructor takes its executor.
    asio::steady_timer timer_;
    std::string peer_;
    beast::flat_buffer buffer_;
    std::optional<beast::http::request_parser<beast::http::string_body>> parser_;
    std::array<char, 4096> unread_;
    std::optional<FileAnswer> file_;  // what is left of it
    std::string piece_;
    int waiting_for_ = 0;
    bool reading_ = false;
    bool answered_ = false;
    bool keep_alive_ = true;
    bool head_only_ = false;
};

}

void start_http_session(ByteStream stream, const LoopbackServerOptions& options, Connections& connections,
                        std::shared_ptr<Entrance> entrance) {
    // Nobody keeps the pointer: from here on, the session's own pending operations hold it.
    std::make_shared<HttpSession>(std::move(stream), options, connections, std::move(entrance))->start();
}

}
