/*
 * Runs a small Node HTTP server as a child process and reads what it prints: first the port that
 * it listens on, then the Authorization header of each request, upgrades included.
 */
#pragma once
#include <string>
#include "base/core/text.hpp"
#include "support/ordinary_user.hpp"
#include "support/patience.hpp"

namespace tarnivel::test {

enum class Owner { player, stranger };  // only root can start a stranger's

// Another program's server. It answers "hi", and tells which secrets it was given.
struct OtherServer {
    explicit OtherServer(Owner owner, const std::string& address = "127.0.0.1", const std::string& at = "0") {
        // Doubled braces leave fmt::format as single ones. `at` goes in without quotes, so "0" is
        // a number to Node and the system picks a free port.
        const std::string script = fmt::format(
            "const note = (asked) => console.log(asked.headers.authorization);"
            "const server = require('http').createServer((asked, answer) => {{ note(asked); answer.end('hi') }});"
            "server.on('upgrade', (asked, socket) => {{ note(asked); socket.destroy() }});"
            "server.listen({}, '{}', () => console.log(server.address().port))",
            at, address);
        const Program program{.path = "node", .arguments = {"-e", script}};
        process = ChildProcess::start(owner == Owner::stranger ? as_another_user(program) : program).value();
        // The script prints its port once it listens, so a finished constructor means that clients
        // can connect.
        port = next_line(Scope().within(patience));
    }
    std::string next_line(const Scope& scope) {
        return std::string(trim(process->read_output(scope).value_or("nothing")));
    }

    std::optional<ChildProcess> process;
    std::string port;
};

}
