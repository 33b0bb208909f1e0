#include "commands/dispatch/command_handler.hpp"
#include "base/core/failures.hpp"

namespace tarnivel::commands {

void CommandRegistry::add(std::string_view name, CommandBody body) {
    if (!command_table().find(name)) panic(fmt::format("no command named {}", name));
    if (!bodies_.emplace(name, std::move(body)).second) panic(fmt::format("command {} has two bodies", name));
}

bool CommandRegistry::handle(Application& application, Invocation& invocation) {
    const CommandEntry* command = command_table().find(invocation.command());
    if (!command) return false;
    auto body = bodies_.find(command->name);
    if (body == bodies_.end()) {
        invocation.reject("not_available");
        return true;
    }
    if (!command->async) {
        run(*command, body->second, application, invocation, Scope());
        return true;
    }
    auto shared = std::make_shared<Invocation>(std::move(invocation));
    tasks_.start(command->name, [command, body, &application, shared](Scope& scope) {
        run(*command, body->second, application, *shared, scope);
    });
    return true;
}

void CommandRegistry::run(const CommandEntry& command, const CommandBody& body, Application& application,
                          Invocation& invocation, const Scope& scope) {
    auto arguments = decode_arguments(command, invocation.take_arguments());
    if (!arguments) return invocation.answer(std::unexpected(arguments.error()));
    try {
        CommandCall call{application, invocation.window(), scope, std::move(*arguments)};
        invocation.answer(body(call));
    } catch (...) {
        // The page mustn't wait for ever for a defect of ours.
        report_current_failure(command.name);
        if (!invocation.answered()) invocation.reject("internal_error");
    }
}

std::vector<std::string_view> CommandRegistry::without_body() const {
    std::vector<std::string_view> names;
    for (const CommandEntry& command : command_table().entries())
        if (!bodies_.contains(command.name)) names.push_back(command.name);
    return names;
}

}
