/*
 * Gives plain and TLS connections one set of operations by visiting whichever stream `stream_`
 * holds. Callers needn't know which it is, not even for the handshake.
 */
#include "platform/net/byte_stream.hpp"

namespace tarnivel {

beast::tcp_stream& ByteStream::tcp() {
    return std::visit([](auto& stream) -> beast::tcp_stream& { return beast::get_lowest_layer(stream); }, stream_);
}

void ByteStream::shake_hands(asio::ssl::stream_base::handshake_type side, Completion<> done) {
    if (tls()) return tls()->async_handshake(side, std::move(done));
    // A plain stream has nothing to agree on, so success is reported through the executor.
    asio::dispatch(get_executor(), [done = std::move(done)]() mutable { done({}); });
}

void ByteStream::read(asio::mutable_buffer into, Completion<std::size_t> done) {
    // Can bring fewer bytes than there is room for; the count tells.
    std::visit([&](auto& stream) { stream.async_read_some(into, std::move(done)); }, stream_);
}

void ByteStream::write(const FewBuffers& from, Completion<std::size_t> done) {
    std::visit([&](auto& stream) { stream.async_write_some(from, std::move(done)); }, stream_);
}

void ByteStream::write_now(const std::string& bytes) {
    error_code ignored;
    // Blocks until all is written or it fails, and the caller isn't told which.
    std::visit([&](auto& stream) { asio::write(stream, asio::buffer(bytes), ignored); }, stream_);
}

void ByteStream::tear_down(beast::role_type role, Completion<> done) {
    using websocket::async_teardown;
    std::visit([&](auto& stream) { async_teardown(role, stream, std::move(done)); }, stream_);
}

}
