#pragma once
#include <fcntl.h>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/ssl.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/asio/strand.hpp>
#include <boost/beast/core.hpp>
#include <boost/beast/http.hpp>
#include <boost/beast/ssl.hpp>
#include <boost/beast/websocket.hpp>
#include <boost/beast/websocket/ssl.hpp>
#include "platform/system/users.hpp"

// Heavy: only for the sources of this folder.
namespace tarnivel {

namespace asio = boost::asio;
namespace beast = boost::beast;
namespace websocket = beast::websocket;
using tcp = asio::ip::tcp;
using boost::system::error_code;
using TlsStream = beast::ssl_stream<beast::tcp_stream>;
using BeastRequest = beast::http::request<beast::http::string_body>;
using BeastResponse = beast::http::response<beast::http::string_body>;

// These libraries open sockets that child processes inherit, and a web process can outlive this program for a moment:
// it would go on holding the other side's connection.
inline void keep_from_children(tcp::socket& socket) { ::fcntl(socket.native_handle(), F_SETFD, FD_CLOEXEC); }

// Asks about the other end of a connection within this machine.
inline bool is_players(const tcp::socket& socket, bool (*whose)(const SocketEnd& end, const SocketEnd& own_end)) {
    error_code failed, gone;
    const auto end = socket.remote_endpoint(failed), own_end = socket.local_endpoint(gone);
    return !failed && !gone &&
           whose({end.address().to_string(), end.port()}, {own_end.address().to_string(), own_end.port()});
}

}
