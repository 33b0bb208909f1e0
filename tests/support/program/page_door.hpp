#pragma once
#include "base/core/async.hpp"
#include "platform/web_view/application.hpp"

namespace tarnivel::test {

// Lets the test that started this program see its pages. It stands in the program built for tests alone: each line of
// the standard input asks for one thing, {"window": "main", "script": "document.title"}, {"window": "main",
// "picture": true} or {"flushes": true}, and is answered by a line of the standard output (started_program.hpp is the
// other side).
class PageDoor {
public:
    static constexpr std::string_view answer_mark = "page door: ";

    explicit PageDoor(Application& application);

private:
    void serve(const Scope& scope);
    void answer(const Json& request);

    Application& application_;
    TaskPool tasks_;
};

}
