#pragma once
#include "support/net/scripted_server.hpp"

namespace tarnivel::test {

// The program's backend, at the very address that the program was built for: a production build asks no other. For
// tests of the whole program, on a machine of their own (support/own_machine.hpp), whose hosts and trusted certificates
// it changes.
//
//     ScriptedBackend backend;  // before the program starts
//     backend.answer("POST /api/coach/mainline", parsed(R"({"opening_brief": {"title": "Farm to six"}})"));
//     ...
//     ASSERT_TRUE(backend.wait_for("POST /api/coach/mainline"));
//     const ServerRequest request = backend.seen().back();  // its headers and its body
//
// Paths are those of the API. What the program asks of another address that leads here has its whole address for a
// name, such as "GET https://api.tarnivel.invalid/api/x". hold() lets the program wait, and when the backend ends, its
// port is closed.
//
// Google's tokens come from here, too: "POST https://oauth2.googleapis.com/token".
class ScriptedBackend : public ScriptedServer {
public:
    explicit ScriptedBackend(HttpResponse unknown = {.status = 404});  // for what nobody has scripted
    void admit(std::string_view player);  // whoever signs in, in whatever way, is this player
};

}
