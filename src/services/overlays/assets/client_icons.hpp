#pragma once
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "base/core/json.hpp"
#include "platform/net/http.hpp"
#include "services/bridge/lcu_connection.hpp"

namespace tarnivel::overlays {

// Where the League client that runs here has its pictures of items and runes. It lists each kind in a document of its
// own, which is read once for each client.
class ClientIcons {
public:
    // The request has a `kind` ("item" or "rune") and an `id`. Without such a picture `success` is false. Fails when
    // the client doesn't answer.
    Result<Json> resolve_game_icon(const Scope& scope, HttpClient& http,
                                   const std::optional<bridge::LcuConnection>& client, const Json& request);

private:
    using Icons = std::map<std::int64_t, Json>;

    Semaphore turn_{1};  // a page asks for many at once: the first one reads the list. Guards what follows.
    std::optional<bridge::LcuConnection> client_;
    std::map<std::string, Icons, std::less<>> icons_;
};

}
