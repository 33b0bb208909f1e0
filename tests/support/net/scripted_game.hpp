#pragma once
#include "support/net/scripted_server.hpp"

namespace tarnivel::test {

Json scripted_player(std::string_view name, std::string_view champion, std::string_view team,
                     std::string_view position);  // of `allPlayers`, as a match begins

// The API that the game itself serves during a match. It begins with a small one: the scripted League client's player
// on Aatrox against Ahri, after a minute.
class ScriptedGame : public ScriptedServer {
public:
    explicit ScriptedGame(std::uint16_t port = 2999);

    const Json& match() const { return match_; }
    void show(Json match);  // the whole document from now on

private:
    Json match_;
};

}
