#include "services/lcu/concurrent_requests.hpp"
#include "services/lcu/client_http.hpp"

namespace tarnivel::lcu {

void run_together(TaskPool& tasks, const char* name, std::size_t count, const std::function<void(std::size_t)>& body) {
    std::vector<Task> others;
    AtExit all_ended([&] {
        for (const Task& other : others) other.join();
    });
    for (std::size_t i = 1; i < count; ++i) others.push_back(tasks.start(name, [&body, i](const Scope&) { body(i); }));
    if (count > 0) body(0);
}

std::vector<Result<Json>> lcu_get_all(ClientLink& link, const Scope& scope, const LcuConnection& connection,
                                      std::initializer_list<std::string_view> paths) {
    std::vector<Result<Json>> answers(paths.size(), fail(std::string(cancelled)));
    run_together(link.tasks, "League client request", paths.size(), [&](std::size_t index) {
        answers[index] = lcu_get_json(scope, *link.http, connection, paths.begin()[index]);
    });
    return answers;
}

}
