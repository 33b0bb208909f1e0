#pragma once
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "base/core/json.hpp"
#include "base/core/result.hpp"
#include "commands/dispatch/command_table.hpp"
#include "platform/web_view/application.hpp"

namespace tarnivel::commands {

// What a command's body gets. Its arguments have been checked against the table: a required one is there and of its
// type, an optional one is null when the page left it out.
struct CommandCall {
    Application& application;
    const WebWindow& window;
    const Scope& scope;  // ends with the program; only async commands may wait
    Json arguments;

    const Json& operator[](std::string_view key) const { return arguments[key]; }
    std::string_view text(std::string_view key) const { return arguments[key].as_text().value_or(""); }
    Json take(std::string_view key) { return std::move(arguments.member(key)); }
};

// Null stands for "nothing"; an error's text goes to the page as it is.
using CommandBody = std::function<Result<Json>(CommandCall&)>;

// The only road from the pages into native code. Who may call what has been decided before.
class CommandRegistry {
public:
    explicit CommandRegistry(TaskPool& tasks) : tasks_(tasks) {}

    // The name must stand in the table, and have no body yet: both are defects. All are added before pages exist.
    void add(std::string_view name, CommandBody body);
    // For an async command whose calls build on each other, as those do that write a record: one after the other, in
    // the order in which pages call. `arrive` is asked at once, on the windows' thread; its body knows what held then.
    void add_in_order(std::string_view name, std::function<CommandBody()> arrive);

    // Takes the invocation when its command is one of these.
    bool handle(Application& application, Invocation& invocation);

    // A command that pages may ask for and nobody answers is a defect. Asked once all are added.
    void expect_all_bodies() const;

private:
    struct Known {
        CommandBody body;
        std::function<CommandBody()> arrive;  // in its place, for calls in order
        Task last = {};                       // of those
    };

    void add(std::string_view name, Known known);
    static void run(const CommandEntry& command, const CommandBody& body, Application& application,
                    Invocation& invocation, const Scope& scope);

    TaskPool& tasks_;
    std::map<std::string, Known, std::less<>> known_;
};

}
