#include "base/core/failures.hpp"
#include <backtrace.h>
#include <cxxabi.h>
#include <dlfcn.h>
#include <execinfo.h>
#include <fmt/format.h>
#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <mutex>
#include <span>

namespace tarnivel {

namespace {

std::mutex hook_mutex;
std::shared_ptr<const std::function<void(const Failure&)>> hook;

void print(const Failure& failure) {
    fmt::print(stderr, "failure: {} at {}\n{}", failure.payload, failure.location, failure.backtrace);
    std::fflush(stderr);
}

void report(const Failure& failure) {
    std::shared_ptr<const std::function<void(const Failure&)>> current;
    {
        std::lock_guard lock(hook_mutex);
        current = hook;
    }
    try {
        if (current && *current) return (*current)(failure);
    } catch (...) {  // a hook that fails must not hide what it was told
    }
    print(failure);
}

// Where this thread threw last. An exception from a library has left its place when a task's edge catches it, so the
// place is taken down when it is thrown.
struct Frames {
    std::array<void*, 48> address;
    int count = 0;
};
thread_local Frames thrown_at;

std::string demangled(const char* name) {
    int status = 0;
    std::unique_ptr<char, void (*)(void*)> text(abi::__cxa_demangle(name, nullptr, nullptr, &status), std::free);
    return text ? text.get() : name;
}

// "module+offset", for code without debug information.
std::string module_text(std::uintptr_t address) {
    Dl_info found{};
    if (::dladdr(reinterpret_cast<void*>(address), &found) == 0) return fmt::format("{:#x}", address);
    const std::string_view file = found.dli_fname;
    const auto offset = address - reinterpret_cast<std::uintptr_t>(found.dli_fbase);
    const std::string place = fmt::format("{}+{:#x}", file.substr(file.rfind('/') + 1), offset);
    return found.dli_sname != nullptr ? demangled(found.dli_sname) + " in " + place : place;
}

void ignore_error(void*, const char*, int) {}

// One line for each function at the address: more than one where calls were inlined.
int append_frame(void* text, std::uintptr_t address, const char* file, int line, const char* function) {
    std::string& to = *static_cast<std::string*>(text);
    if (function == nullptr || file == nullptr) {
        to.append("  ").append(module_text(address)).append("\n");
        return 0;
    }
    std::string_view path = file;
    if (path.starts_with("/usr/include/c++/")) return 0;  // how std::function and std::thread pass a call on
    while (path.starts_with("../")) path.remove_prefix(3);
    to += fmt::format("  {} at {}:{}\n", demangled(function), path, line);
    return 0;
}

std::string text_of(std::span<void* const> frames) {
    static backtrace_state* const state = ::backtrace_create_state(nullptr, 1, ignore_error, nullptr);
    std::string text;
    for (void* frame : frames) {
        // The stack holds where calls return to; the call itself stands before it.
        const std::uintptr_t call = reinterpret_cast<std::uintptr_t>(frame) - 1;
        if (state == nullptr)
            append_frame(&text, call, nullptr, 0, nullptr);
        else
            ::backtrace_pcinfo(state, call, append_frame, ignore_error, &text);
    }
    return text;
}

}

void panic(std::string message, std::source_location where) {
    report({.payload = message,
            .location = fmt::format("{}:{}:{}", where.file_name(), where.line(), where.column()),
            .backtrace = backtrace_text(1)});
    throw Panic(std::move(message));
}

void set_failure_hook(std::function<void(const Failure&)> new_hook) {
    auto next = std::make_shared<const std::function<void(const Failure&)>>(std::move(new_hook));
    std::lock_guard lock(hook_mutex);
    hook.swap(next);
}

std::string report_current_failure(std::string_view where) {
    const std::exception_ptr failure = std::current_exception();
    std::string payload = failure_text(failure);
    try {
        if (failure) std::rethrow_exception(failure);
    } catch (const Panic&) {
        return payload;
    } catch (...) {
        report({.payload = payload,
                .location = std::string(where),
                .backtrace = text_of({thrown_at.address.data(), static_cast<std::size_t>(thrown_at.count)})});
    }
    return payload;
}

std::string failure_text(std::exception_ptr failure) {
    if (!failure) return {};
    try {
        std::rethrow_exception(failure);
    } catch (const std::exception& known) {
        return known.what();
    } catch (const std::string& text) {
        return text;
    } catch (const char* text) {
        return text;
    } catch (...) {
        return "<non-string panic payload>";
    }
}

std::string backtrace_text(int skip) {
    std::array<void*, 64> frames;
    const int count = ::backtrace(frames.data(), static_cast<int>(frames.size()));
    const int from = std::min(count, skip + 1);
    return text_of(std::span(frames).subspan(static_cast<std::size_t>(from), static_cast<std::size_t>(count - from)));
}

}

// Stands before the C++ library's own function, which it calls. rethrow_exception doesn't pass through here.
extern "C" [[noreturn]] void __cxa_throw(void* object, void* type, void (*destroy)(void*)) {
    using Throw = void (*)(void*, void*, void (*)(void*));
    static const auto next = reinterpret_cast<Throw>(::dlsym(RTLD_NEXT, "__cxa_throw"));
    auto& frames = tarnivel::thrown_at;
    frames.count = ::backtrace(frames.address.data(), static_cast<int>(frames.address.size()));
    next(object, type, destroy);
    __builtin_unreachable();
}
