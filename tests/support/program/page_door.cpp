/*
 * Turns lines of JSON on standard input into work for the windows, and their results into marked
 * lines on standard output. A task of its own cuts the input into lines, and a window's callback
 * writes the reply when its result is there. Replies don't say which request they belong to, so
 * whoever asks has to wait for one before sending the next.
 */
#include "support/program/page_door.hpp"
#include <unistd.h>
#include <iostream>
#include "base/core/codecs.hpp"
#include "platform/system/linux/descriptor_watch.hpp"
#include "support/flush_watch.hpp"

namespace tarnivel::test {

namespace {
// Flushed at once, as a pipe would otherwise hold the line back while the test waits for it.
void reply(const Result<Json>& result) {
    const Json line = Json::object({{result ? "value" : "error", result ? *result : Json(result.error().text())}});
    std::cout << fmt::format("{}{}\n", PageDoor::answer_mark, line.to_text()) << std::flush;
}
}

PageDoor::PageDoor(Application& application) : application_(application) {
    tasks_.start("page door", [this](const Scope& scope) { serve(scope); });
}

void PageDoor::serve(const Scope& scope) {
    std::string waiting;
    pollfd input{.fd = STDIN_FILENO, .events = POLLIN, .revents = 0};
    char buffer[4096];
    while (wait_ready(scope, {&input, 1})) {
        const ssize_t count = read(STDIN_FILENO, buffer, sizeof buffer);
        if (count <= 0) return;
        waiting.append(buffer, std::size_t(count));
        // One read may bring half a line or several: of "a\nb" the a is answered and the b waits
        // for its end.
        for (std::size_t end; (end = waiting.find('\n')) != waiting.npos; waiting.erase(0, end + 1))
            answer(parse_json(waiting.substr(0, end)).value());
    }
}

void PageDoor::answer(const Json& request) {
    if (request.contains("flushes")) return reply(flushed_by_first_thread());
    const auto window = application_.window(request["window"].as_text().value_or(""));
    if (!window) return reply(fail("no such window"));
    Result<> asked;
    if (auto script = request["script"].as_text())
        asked = window->evaluate(std::string(*script), reply);
    else
        asked = window->take_picture([](const Result<std::string>& png) {
            reply(png ? Result<Json>(to_base64(*png)) : Result<Json>(std::unexpected(png.error())));
        });
    // A request that fails at once is answered too, or the test would wait for nothing.
    if (!asked) reply(std::unexpected(asked.error()));
}

}
