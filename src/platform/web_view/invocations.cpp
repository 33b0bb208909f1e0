/*
 * Carries a page's command to whoever answers it, and lets the stored callback run once at most.
 */
#include "platform/web_view/invocations.hpp"

namespace tarnivel {

Invocation::Invocation(std::string command, Json arguments, Caller caller, WebWindow window, Answer answer)
    : command_(std::move(command)),
      arguments_(std::move(arguments)),
      caller_(std::move(caller)),
      window_(std::move(window)),
      answer_(std::move(answer)) {}

// A moved-from std::function may still hold its target, so it is emptied explicitly; otherwise the
// old object's destructor would reject the command.
Invocation::Invocation(Invocation&& other) noexcept
    : command_(std::move(other.command_)),
      arguments_(std::move(other.arguments_)),
      caller_(std::move(other.caller_)),
      window_(std::move(other.window_)),
      answer_(std::exchange(other.answer_, nullptr)) {}

Invocation::~Invocation() {
    if (answer_) reject("Command " + command_ + " ended without an answer");
}

void Invocation::resolve(Json value) { answer(std::move(value)); }
void Invocation::reject(std::string text) { answer(fail(std::move(text))); }

void Invocation::answer(Result<Json> result) {
    // Emptied before the call, so a second answer does nothing.
    if (auto send = std::exchange(answer_, nullptr)) send(std::move(result));
}

}
