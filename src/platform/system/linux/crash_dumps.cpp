#include "platform/system/crash_dumps.hpp"
#include <execinfo.h>
#include <fcntl.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <ucontext.h>
#include <unistd.h>
#include <climits>
#include <csignal>
#include <ctime>
#include "base/core/data_folder.hpp"
#include "base/core/file_streams.hpp"
#include "base/core/handler_stack.hpp"
#include "platform/system/runtime_env.hpp"
#include "platform/system/source_commit.hpp"

// Memory, locks and most of the library may be what is broken, so a handler uses nothing but system calls and what was
// made ready for it.
namespace tarnivel {

namespace {

struct WatchedSignal {
    int number;
    std::string_view name;
    struct sigaction before = {};
};
WatchedSignal watched[] = {
    {SIGSEGV, "SIGSEGV"}, {SIGBUS, "SIGBUS"}, {SIGILL, "SIGILL"}, {SIGFPE, "SIGFPE"}, {SIGABRT, "SIGABRT"}};

char dump_folder[PATH_MAX];
char dump_to_replace[PATH_MAX];  // empty while there is room for another
std::atomic<long> crashed_thread = 0;

struct Digits {
    char text[20];
    std::size_t first = sizeof text;

    explicit Digits(std::uint64_t value, unsigned base = 10) {
        do text[--first] = "0123456789abcdef"[value % base];
        while (value /= base);
    }
    operator std::string_view() const { return {text + first, sizeof text - first}; }
};
Digits address(const void* place) { return Digits(reinterpret_cast<std::uintptr_t>(place), 16); }

// Collects short pieces, so that a few lines are one call.
class DumpFile {
public:
    explicit DumpFile(const char* path) : file_(::open(path, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600)) {}
    ~DumpFile() {
        flush();
        if (is_open()) ::close(file_);
    }
    DumpFile(const DumpFile&) = delete;
    bool is_open() const { return file_ >= 0; }
    bool is_whole() const { return is_whole_; }  // as far as it was flushed

    DumpFile& operator<<(std::string_view text) {
        for (const char c : text) {
            if (used_ == sizeof buffer_) flush();
            buffer_[used_++] = c;
        }
        return *this;
    }
    void flush() {
        for (std::size_t written = 0; written < used_;) {
            const ssize_t now = ::write(file_, buffer_ + written, used_ - written);
            if (now <= 0) {
                is_whole_ = false;
                break;
            }
            written += static_cast<std::size_t>(now);
        }
        used_ = 0;
    }

private:
    const int file_;
    char buffer_[4096];
    std::size_t used_ = 0;
    bool is_whole_ = true;
};

// "/data/crash-dumps/1750000000000-4711.dmp"
struct DumpPath {
    char text[PATH_MAX + 64] = {};

    DumpPath() {
        timespec now{};
        ::clock_gettime(CLOCK_REALTIME, &now);
        std::size_t used = 0;
        const Digits time(static_cast<std::uint64_t>(now.tv_sec * 1000 + now.tv_nsec / 1'000'000));
        const Digits process(static_cast<std::uint64_t>(::getpid()));
        const std::string_view parts[] = {dump_folder, "/", time, "-", process, ".dmp"};
        for (const std::string_view part : parts) used += part.copy(text + used, sizeof text - 1 - used);
    }
};

void write_registers(DumpFile& dump, const ucontext_t& context) {
    constexpr std::string_view names[] = {"r8",  "r9",  "r10", "r11", "r12", "r13", "r14", "r15", "rdi",
                                          "rsi", "rbp", "rbx", "rdx", "rax", "rcx", "rsp", "rip"};
    dump << "\nRegisters\n";
    for (std::size_t i = 0; i < std::size(names); ++i)
        dump << names[i] << " " << Digits(static_cast<std::uint64_t>(context.uc_mcontext.gregs[i]), 16) << "\n";
}

void copy_memory_map(DumpFile& dump) {
    dump << "\nMemory\n";
    const int maps = ::open("/proc/self/maps", O_RDONLY | O_CLOEXEC);
    char part[4096];
    for (ssize_t size; maps >= 0 && (size = ::read(maps, part, sizeof part)) > 0;)
        dump << std::string_view(part, static_cast<std::size_t>(size));
    if (maps >= 0) ::close(maps);
}

// False when there is no room for it.
bool write_dump(const WatchedSignal& signal, const siginfo_t& info, const ucontext_t& context) {
    char thread[17] = {};
    ::prctl(PR_GET_NAME, thread);

    DumpFile dump(DumpPath().text);
    if (!dump.is_open()) return false;
    dump << "Tarnivel " << program_version << " " << program_source_commit << "\nSignal " << signal.name;
    if (info.si_code > 0)
        dump << " at " << address(info.si_addr);
    else
        dump << " sent by process " << Digits(static_cast<std::uint64_t>(info.si_pid));
    dump << "\nThread " << thread << "\n";
    write_registers(dump, context);
    copy_memory_map(dump);

    // Last, with all else written: it reads the stack, and that may be what is broken.
    dump << "\nCalls\n";
    dump.flush();
    void* calls[64];
    const int count = ::backtrace(calls, std::size(calls));
    for (int i = 0; i < count; ++i) dump << address(calls[i]) << "\n";
    dump.flush();
    return dump.is_whole();
}

void hand_on(const WatchedSignal& signal, siginfo_t* info, void* context) {
    const struct sigaction& before = signal.before;
    if (before.sa_flags & SA_SIGINFO) return before.sa_sigaction(signal.number, info, context);
    if (before.sa_handler == SIG_IGN) return;
    if (before.sa_handler != SIG_DFL) return before.sa_handler(signal.number);
    // It ends the program as soon as this handler returns.
    ::sigaction(signal.number, &before, nullptr);
    ::raise(signal.number);
}

void on_crash(int number, siginfo_t* info, void* context) {
    const int error = errno;
    const auto signal = std::ranges::find(watched, number, &WatchedSignal::number);
    const long thread = ::syscall(SYS_gettid);
    long first = 0;
    if (crashed_thread.compare_exchange_strong(first, thread)) {
        const bool is_kept = write_dump(*signal, *info, *static_cast<const ucontext_t*>(context));
        if (is_kept && *dump_to_replace) ::unlink(dump_to_replace);
    } else if (first != thread) {
        // The first one is still writing, and the program ends with it.
        const timespec patience{.tv_sec = 2, .tv_nsec = 0};
        ::nanosleep(&patience, nullptr);
    }
    errno = error;
    hand_on(*signal, info, context);
}

}

Result<> write_crash_dumps(const std::filesystem::path& folder) {
    if (folder.native().size() >= sizeof dump_folder) return fail("path_too_long");
    TRY(make_private(folder));
    const auto dumps = list_crash_dumps(folder);
    for (std::size_t i = most_crash_dumps; i < dumps.size(); ++i) {
        std::error_code stays;
        std::filesystem::remove(dumps[i].path, stays);
    }

    static std::atomic<bool> watching = false;
    if (watching.exchange(true)) return {};
    folder.native().copy(dump_folder, sizeof dump_folder - 1);
    if (dumps.size() >= most_crash_dumps)
        dumps[most_crash_dumps - 1].path.native().copy(dump_to_replace, sizeof dump_to_replace - 1);
    void* call = nullptr;
    ::backtrace(&call, 1);                                                           // loads what it needs
    [[maybe_unused]] static const HandlerStack& of_this_thread = *new HandlerStack;  // to the end; tasks have their own
    for (WatchedSignal& signal : watched) {
        struct sigaction action {};
        action.sa_sigaction = on_crash;
        action.sa_flags = SA_SIGINFO | SA_ONSTACK;
        if (::sigaction(signal.number, &action, &signal.before) != 0) return file_failure();
    }
    return {};
}

}
