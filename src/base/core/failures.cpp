#include "base/core/failures.hpp"
#include <backtrace.h>
#include <cxxabi.h>
#include <dlfcn.h>
#include <fmt/format.h>
#include <unwind.h>
#include <array>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <mutex>
#include <span>
#include <utility>

namespace tarnivel {

namespace {

void print(const Failure& failure) {
    fmt::print(stderr, "failure: {} at {}\n{}", failure.payload, failure.location(), failure.backtrace);
    std::fflush(stderr);
}

struct Hook {
    std::mutex mutex;
    std::shared_ptr<const FailureHook> current = std::make_shared<FailureHook>(print);
};

// Never destroyed: tasks and other statics may fail until the very end.
Hook& hook() {
    static Hook& place = *new Hook;
    return place;
}

void report(const Failure& failure) {
    std::shared_ptr<const FailureHook> current;
    {
        std::lock_guard lock(hook().mutex);
        current = hook().current;
    }
    try {
        (*current)(failure);
    } catch (...) {  // a hook that fails must not hide what it was told
        print(failure);
    }
}

// --- Backtraces ---

// The name of a file within this project; empty for others. Objects come from the compiler's cache, so that each may
// name another checkout.
std::string_view name_in_project(std::string_view path) {
    if (!path.starts_with('/') || path.starts_with("/usr/")) return {};
    const auto after = [&](std::string_view folder) {
        const std::size_t at = path.rfind(folder);
        return at == std::string_view::npos ? 0 : at + 1;
    };
    const std::size_t begin = std::max(after("/src/"), after("/tests/"));
    return begin == 0 ? std::string_view() : path.substr(begin);
}

struct Trace {
    std::string text;
    std::string own_file;  // the innermost place in this project's code
    unsigned own_line = 0;
};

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

// Called for each function at an address: more than once where calls were inlined.
int append_frame(void* to, std::uintptr_t address, const char* file, int line, const char* function) {
    Trace& trace = *static_cast<Trace*>(to);
    if (function == nullptr || file == nullptr) {
        trace.text.append("  ").append(module_text(address)).append("\n");
        return 0;
    }
    std::string_view path = file;
    if (path == __FILE__ || path.starts_with("/usr/include/c++/")) return 0;  // how a failure or a call is passed on
    if (const std::string_view own = name_in_project(path); !own.empty()) {
        path = own;
        if (trace.own_file.empty()) trace.own_file = path, trace.own_line = static_cast<unsigned>(line);
    }
    trace.text += fmt::format("  {} at {}:{}\n", demangled(function), path, line);
    return 0;
}

Trace trace_of(std::span<const std::uintptr_t> calls) {
    static backtrace_state* const state = ::backtrace_create_state(nullptr, 1, ignore_error, nullptr);
    Trace trace;
    for (std::uintptr_t call : calls) {
        if (state == nullptr)
            append_frame(&trace, call, nullptr, 0, nullptr);
        else
            ::backtrace_pcinfo(state, call, append_frame, ignore_error, &trace);
    }
    return trace;
}

struct Frames {
    std::array<std::uintptr_t, 48> calls;
    std::size_t count = 0;

    std::span<const std::uintptr_t> all() const { return std::span(calls).first(count); }

    void take_down() {
        count = 0;
        ::_Unwind_Backtrace(add, this);
    }

private:
    static _Unwind_Reason_Code add(_Unwind_Context* context, void* frames) {
        Frames& self = *static_cast<Frames*>(frames);
        if (self.count == self.calls.size()) return _URC_END_OF_STACK;
        // The stack holds where calls return to; the call itself stands before it.
        self.calls[self.count++] = ::_Unwind_GetIP(context) - 1;
        return _URC_NO_REASON;
    }
};

// An exception from a library has left its place when a task's edge catches it, so the stack is taken down when it is
// thrown. The last few of each thread, because others can be thrown and caught on the way.
struct Thrown {
    const void* exception = nullptr;
    Frames frames;
};
thread_local std::array<Thrown, 4> thrown;
thread_local unsigned thrown_count = 0;

std::span<const std::uintptr_t> frames_of(const std::exception_ptr& failure) {
    const void* exception = nullptr;
    static_assert(sizeof failure == sizeof exception);
    std::memcpy(&exception, &failure, sizeof exception);
    for (unsigned back = 1; back <= thrown.size(); ++back) {
        const Thrown& one = thrown[(thrown_count - back) % thrown.size()];
        if (one.exception == exception) return one.frames.all();
    }
    return {};
}

}

std::string Failure::location() const {
    if (line == 0) return file;
    return column == 0 ? fmt::format("{}:{}", file, line) : fmt::format("{}:{}:{}", file, line, column);
}

void panic(std::string message, std::source_location where) {
    std::string_view file = where.file_name();
    if (const std::string_view own = name_in_project(file); !own.empty()) file = own;
    report({.payload = message,
            .file = std::string(file),
            .line = where.line(),
            .column = where.column(),
            .backtrace = backtrace_text()});
    throw Panic(std::move(message));
}

FailureHook set_failure_hook(FailureHook next) {
    auto shared = std::make_shared<const FailureHook>(next ? std::move(next) : print);
    std::lock_guard lock(hook().mutex);
    return *std::exchange(hook().current, std::move(shared));
}

std::string report_current_failure(std::string_view where) {
    const std::exception_ptr failure = std::current_exception();
    const std::string payload = panic_payload_text(failure);
    try {
        if (failure) std::rethrow_exception(failure);
    } catch (const Panic&) {
    } catch (...) {
        Trace trace = trace_of(frames_of(failure));
        const bool known = !trace.own_file.empty();
        report({.payload = payload,
                .file = known ? std::move(trace.own_file) : std::string(where),
                .line = trace.own_line,
                .backtrace = fmt::format("{}  caught in {}\n", trace.text, where)});
    }
    return payload;
}

std::string panic_payload_text(std::exception_ptr failure) {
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

std::string backtrace_text() {
    Frames here;
    here.take_down();
    return trace_of(here.all()).text;
}

}

// Stands before the C++ library's own function, which it calls. rethrow_exception doesn't pass through here.
extern "C" [[noreturn]] void __cxa_throw(void* object, void* type, void (*destroy)(void*)) {
    using Throw = void (*)(void*, void*, void (*)(void*));
    static const auto next = reinterpret_cast<Throw>(::dlsym(RTLD_NEXT, "__cxa_throw"));
    auto& here = tarnivel::thrown[tarnivel::thrown_count++ % tarnivel::thrown.size()];
    here.exception = object;
    here.frames.take_down();
    next(object, type, destroy);
    __builtin_unreachable();
}
