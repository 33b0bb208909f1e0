#include "platform/net/reach.hpp"

namespace tarnivel {

std::expected<Addresses, error_code> addresses_of(const std::string& host, int port) {
    asio::io_context unused;
    error_code failed;
    Addresses addresses;
    for (const auto& found : tcp::resolver(unused).resolve(host, std::to_string(port), failed))
        addresses.push_back(found.endpoint());
    if (failed) return std::unexpected(failed);
    return addresses;
}

void reach(beast::tcp_stream& stream, const Addresses& addresses, Completion<> done) {
    stream.async_connect(addresses, [&stream, done = std::move(done)](error_code failed, const tcp::endpoint&) mutable {
        error_code ignored;
        if (!failed) stream.socket().set_option(tcp::no_delay(true), ignored);
        if (!failed) keep_from_children(stream.socket());
        done(failed);
    });
}

}
