/*
 * Connects the invocations of pages with the bodies registered for them and turns what a body
 * returns or throws into an answer. `add` and `add_in_order` fill the map, and `handle` looks the
 * command up, then either runs it on the spot or starts a task. Both ways end in `run`, which
 * decodes the arguments, calls the body and replies.
 */
#include "commands/dispatch/command_handler.hpp"
#include "base/core/failures.hpp"
#include "base/core/full_disk.hpp"

namespace tarnivel::commands {

namespace {

// Where pages look for the reason of a failure; most commands only say what they couldn't do.
Result<Json> with_full_disk(Result<Json> answer) {
    // An error "x" becomes "x: disk_full", while a reply with success = false keeps its members
    // and gains a code. Other replies pass unchanged.
    constexpr const char* code = "disk_full";
    if (!answer) return fail(fmt::format("{}: {}", answer.error().text(), code));
    if ((*std::as_const(answer))["success"] == Json(false)) answer->set("code", code);
    return answer;
}

}

void CommandRegistry::add(std::string_view name, Known known) {
    if (!command_table().find(name)) panic(fmt::format("no command named {}", name));
    if (!known_.emplace(name, std::move(known)).second) panic(fmt::format("command {} has two bodies", name));
}

void CommandRegistry::add(std::string_view name, CommandBody body) { add(name, Known{.body = std::move(body)}); }

void CommandRegistry::add_in_order(std::string_view name, std::function<CommandBody()> arrive) {
    const CommandEntry* command = command_table().find(name);
    // An unknown name gets past this test on purpose: `add` panics on it with the fitting message.
    if (command && !command->async) panic(fmt::format("command {} answers at once: its calls are in order", name));
    add(name, Known{.arrive = std::move(arrive)});
}

bool CommandRegistry::handle(Application& application, Invocation& invocation) {
    const CommandEntry* command = command_table().find(invocation.command());
    if (!command) return false;
    const auto found = known_.find(command->name);
    if (found == known_.end()) return false;
    // Nodes of a std::map don't move, so tasks may refer to the body while they run.
    Known& known = found->second;
    if (!command->async) {
        run(*command, known.body, application, invocation, Scope());
        return true;
    }
    // The task outlives this call, so it shares ownership of the invocation; the caller's object
    // is moved from.
    auto shared = std::make_shared<Invocation>(std::move(invocation));
    const auto carry_out = [command, &application, shared](const CommandBody& body, const Scope& scope) {
        run(*command, body, application, *shared, scope);
    };
    // `arrive` runs and `last` is read while the closure is built, before `last` is replaced by
    // the new task. Each task thus joins its predecessor: the third call waits for the second,
    // which waited for the first.
    if (known.arrive)
        known.last = tasks_.start(command->name, [=, body = known.arrive(), before = known.last](Scope& scope) {
            before.join();
            carry_out(body, scope);
        });
    else
        tasks_.start(command->name, [=, &body = known.body](Scope& scope) { carry_out(body, scope); });
    return true;
}

void CommandRegistry::run(const CommandEntry& command, const CommandBody& body, Application& application,
                          Invocation& invocation, const Scope& scope) {
    auto arguments = decode_arguments(command, invocation.take_arguments());
    if (!arguments) return invocation.answer(std::unexpected(arguments.error()));
    try {
        CommandCall call{application, invocation.window(), scope, std::move(*arguments)};
        // Has to exist before the body runs and be asked after it, to cover the body's writes.
        const FullDiskWatch disk;
        Result<Json> answer = body(call);
        invocation.answer(disk.was_full() ? with_full_disk(std::move(answer)) : std::move(answer));
    } catch (...) {
        // The page mustn't wait for ever for a defect of ours.
        report_current_failure(command.name);
        // The exception may come after an answer was given, and then no second one is sent.
        if (!invocation.answered()) invocation.reject("internal_error");
    }
}

void CommandRegistry::expect_all_bodies() const {
    for (const CommandEntry& command : command_table().entries())
        if (!known_.contains(command.name)) panic(fmt::format("command {} has no body", command.name));
}

}
