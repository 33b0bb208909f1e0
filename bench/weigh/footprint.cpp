#include "weigh/footprint.hpp"
#include <unistd.h>
#include <map>
#include <set>
#include "base/core/atomic_file.hpp"
#include "base/core/text.hpp"
#include "platform/system/process_snapshot.hpp"

namespace tarnivel::bench {

namespace {

std::set<std::uint32_t> family_of(std::uint32_t pid) {
    const auto all = list_processes();
    std::set<std::uint32_t> family{pid};
    for (std::size_t known = 0; known != family.size();) {
        known = family.size();
        for (const ProcessEntry& process : all)
            if (family.contains(process.parent)) family.insert(process.pid);
    }
    return family;
}

// The kernel's file about a process, which may have ended meanwhile.
std::string told_of(std::uint32_t pid, const char* name) {
    return read_file(fmt::format("/proc/{}/{}", pid, name)).value_or("");
}

// Pages of files and of shared memory count once for all processes, and in full: what other programs happen to run on
// the machine, and share the same libraries, must not make the program lighter.
class Memory {
public:
    void add(std::string_view mappings) {
        std::string place;  // of the mapping that the next lines tell of: where its content comes from
        double resident = 0;
        for (const std::string_view line : split(mappings, '\n')) {
            const auto words = split_white_space(line);
            if (words.size() < 2) continue;
            const double kilobytes = parse_f64(words[1]).value_or(0);
            if (words[0] == "Rss:") {
                resident = kilobytes;
            } else if (words[0] == "Anonymous:") {
                own_ += kilobytes;
                double& most = shared_[place];
                most = std::max(most, resident - kilobytes);
            } else if (!words[0].ends_with(':')) {
                place = fmt::format("{} {} {}", words[2], words[3], words[4]);  // offset, device and number of the file
            }
        }
    }
    double megabytes() const {
        double sum = own_;
        for (const auto& [place, kilobytes] : shared_) sum += kilobytes;
        return sum / 1024;
    }

private:
    double own_ = 0;
    std::map<std::string, double> shared_;
};

}

double processor_ticks(std::string_view stat) {
    const auto fields = split(stat.substr(std::min(stat.rfind(')'), stat.size())), ' ');
    constexpr std::size_t user_time = 12;  // then the system's, and both of processes that have ended
    double ticks = 0;
    for (std::size_t field = user_time; field < user_time + 4 && field < fields.size(); ++field)
        ticks += std::strtod(std::string(fields[field]).c_str(), nullptr);
    return ticks;
}

double own_processor_sec(std::uint32_t pid) {
    return processor_ticks(told_of(pid, "stat")) / static_cast<double>(::sysconf(_SC_CLK_TCK));
}

Footprint footprint_of(std::uint32_t pid) {
    Footprint sum;
    Memory memory;
    for (const std::uint32_t member : family_of(pid)) {
        memory.add(told_of(member, "smaps"));
        sum.processor_sec += own_processor_sec(member);
    }
    sum.megabytes = memory.megabytes();
    return sum;
}

}
