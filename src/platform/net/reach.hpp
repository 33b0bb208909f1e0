#pragma once
#include "platform/net/byte_stream.hpp"

namespace tarnivel {

using Addresses = std::vector<tcp::endpoint>;

// Asks the system, which may take its time.
std::expected<Addresses, error_code> addresses_of(const std::string& host, int port);

// Connects to the first address that answers.
void reach(beast::tcp_stream& stream, const Addresses& addresses, Completion<> done);

template <class Handler>
void async_reach(beast::tcp_stream& stream, const Addresses& addresses, Handler handler) {
    reach(stream, addresses, {std::move(handler), stream.get_executor()});
}

}
