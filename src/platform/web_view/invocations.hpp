#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "base/core/result.hpp"
#include "platform/web_view/web_window.hpp"

namespace tarnivel {

// Who invokes a command, as the native side knows it. Nothing here comes from the page's message.
struct Caller {
    std::string window;     // its label
    std::string origin;     // of the page that it shows
    bool own_page = false;  // one of the application's own
};

// A command that a page invoked. It is answered exactly once, from any thread, and it doesn't matter whether the
// window is still there by then. One that is dropped without an answer is rejected, so that no page waits for ever.
class Invocation {
public:
    using Answer = std::function<void(Result<Json>)>;
    Invocation(std::string command, Json arguments, Caller caller, WebWindow window, Answer answer);
    Invocation(Invocation&& other) noexcept;
    Invocation& operator=(Invocation&&) = delete;
    ~Invocation();

    const std::string& command() const { return command_; }
    const Json& arguments() const { return arguments_; }
    Json take_arguments() { return std::move(arguments_); }
    const Caller& caller() const { return caller_; }
    const WebWindow& window() const { return window_; }

    void resolve(Json value);
    void reject(std::string text);
    void answer(Result<Json> result);  // rejects with the error's whole text
    bool answered() const { return !answer_; }

private:
    std::string command_;
    Json arguments_;
    Caller caller_;
    WebWindow window_;
    Answer answer_;
};

// Asked before every command, the window operations of the pages included ("plugin:window|close"). Its error is what
// the page gets; a command that doesn't exist must get the same one, so that nobody can find out names.
using AccessCheck = std::function<Result<>(std::string_view command, const Caller& caller)>;

// Called on the user-interface thread. Takes the invocation and returns true, or leaves it and returns false when it
// doesn't know the command.
using CommandHandler = std::function<bool(Invocation& invocation)>;

}
