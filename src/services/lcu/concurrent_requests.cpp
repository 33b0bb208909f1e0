#include "services/lcu/concurrent_requests.hpp"
#include "services/lcu/client_http.hpp"

namespace tarnivel::lcu {

std::vector<Result<Json>> lcu_get_all(ClientLink& link, const Scope& scope, const LcuConnection& connection,
                                      std::initializer_list<std::string_view> paths) {
    std::vector<Result<Json>> answers(paths.size(), fail(std::string(cancelled)));
    std::vector<Task> requests;
    auto ask = [&](std::size_t index) {
        answers[index] = lcu_get_json(scope, *link.http, connection, paths.begin()[index]);
    };
    for (std::size_t i = 1; i < paths.size(); ++i)
        requests.push_back(link.tasks.start("League client request", [&ask, i](const Scope&) { ask(i); }));
    {
        AtExit all_answered([&] {
            for (const Task& request : requests) request.join();
        });
        if (paths.size() > 0) ask(0);
    }
    return answers;
}

}
