/*
 * Checks the #include lines of a file against an order of libraries that is read from a text. A
 * library's place in that text is its level, and includes may stay on a level or go down, but not
 * up; listed subfolders of a library are ordered in the same way. broken_by finds the file's
 * level, then puts each line to the rules. A rule returns its reason or an empty text, and each
 * reason becomes one message.
 */
#include "architecture/include_rules.hpp"
#include <fmt/format.h>
#include <algorithm>
#include <array>
#include "base/core/text.hpp"

namespace tarnivel::architecture {

namespace {

// What another operating system wouldn't have, or would have in another way.
constexpr std::array system_folders = {"X11/",   "arpa/", "atk/",     "gdk/", "gio/",
                                       "glib/",  "gtk/",  "linux/",   "net/", "netinet/",
                                       "pulse/", "sys/",  "webkit2/", "xcb/", "libayatana-appindicator/",
                                       "dbus/",  "alsa/"};
constexpr std::array system_headers = {"dirent.h",  "dlfcn.h",  "execinfo.h", "fcntl.h",  "glib.h",    "grp.h",
                                       "ifaddrs.h", "link.h",   "netdb.h",    "poll.h",   "pthread.h", "pwd.h",
                                       "sched.h",   "signal.h", "spawn.h",    "syslog.h", "termios.h", "ucontext.h",
                                       "unistd.h",  "utime.h",  "windows.h"};

// The slash must follow the folder's name: "base/core" holds "base/core/json.hpp" but not
// "base/core_x/a.hpp". The size is compared first, so the index stays within the path.
bool lies_in(std::string_view path, std::string_view folder) {
    return path.starts_with(folder) && path.size() > folder.size() && path[folder.size()] == '/';
}

// Folders match by their beginning, such as "sys/" for "sys/stat.h", single headers only as a
// whole.
bool names_the_system(std::string_view header) {
    return std::ranges::any_of(system_folders, [&](auto folder) { return header.starts_with(folder); }) ||
           std::ranges::find(system_headers, header) != system_headers.end();
}

// The text between the marks of an #include line, with the first of them; empty for any other line.
std::string_view included(std::string_view line) {
    line = ascii_trim(line);
    if (!line.starts_with('#')) return {};
    line = ascii_trim(line.substr(1));
    if (!line.starts_with("include")) return {};
    // Skips the 7 letters of "include"; white space is allowed before and after the word as well
    // as before the #.
    line = ascii_trim(line.substr(7));
    if (line.empty() || (line[0] != '"' && line[0] != '<')) return {};
    // The search starts at 1, or the opening quote would be found as its own end. The opening mark
    // stays in the result, since broken_by tells the two kinds of include by it.
    return line.substr(0, line.find(line[0] == '<' ? '>' : '"', 1));
}

}

// One library to a line, lowest first, its name ending at a colon. A line that begins with a space
// names a subfolder of the library above it, so it can't come first.
IncludeRules::IncludeRules(std::string_view libraries_txt) {
    for (std::string_view line : split(libraries_txt, '\n')) {
        if (line.empty() || line[0] == '#') continue;
        if (line[0] == ' ')
            libraries_.back().subfolders.emplace_back(ascii_trim(line));
        else
            libraries_.push_back({std::string(line.substr(0, line.find(':'))), {}});
    }
}

// The path must lie in this library's folder, without "src/"; the added 1 skips the slash. A path
// in no listed subfolder gets the number of subfolders as its level.
std::size_t IncludeRules::Library::level_of(std::string_view path) const {
    const auto found = std::ranges::find_if(
        subfolders, [&](const std::string& subfolder) { return lies_in(path.substr(folder.size() + 1), subfolder); });
    return static_cast<std::size_t>(found - subfolders.begin());
}

std::string IncludeRules::Library::broken_by_order(std::string_view path, std::string_view header) const {
    if (subfolders.empty() || !lies_in(header, folder)) return {};
    const std::size_t own = level_of(path), other = level_of(header);
    // Catches both sides at once before the levels are used as indexes. A file directly in the
    // library's folder also ends here, as it has no subfolder.
    if (std::max(own, other) == subfolders.size())
        return fmt::format("a subfolder of {} has no place in its order", folder);
    // With subfolders a, b and c in this order, a file in a that includes one from c has levels 0
    // and 2, and c is reported as lying above a.
    return other > own ? fmt::format("{} lies above {}", subfolders[other], subfolders[own]) : "";
}

// The first folder in the list that holds the path wins. The number of libraries stands for
// "none", so callers compare with it before they use the level as an index.
std::size_t IncludeRules::level_of(std::string_view path) const {
    const auto found =
        std::ranges::find_if(libraries_, [&](const Library& library) { return lies_in(path, library.folder); });
    return static_cast<std::size_t>(found - libraries_.begin());
}

std::vector<std::string> IncludeRules::broken_by(std::string_view path, std::string_view content) const {
    const bool source = path.starts_with("src/");
    // Drops the first folder, so tests/base/core/x.cpp has the same level as the sources in
    // src/base/core.
    const std::size_t level = level_of(path.substr(path.find('/') + 1));
    if (level == libraries_.size()) {
        // Tests outside the libraries' folders try the whole program. Sources there would never be built.
        if (!source || std::ranges::count(path, '/') == 1) return {};
        return {fmt::format("{}: its folder is no library; add it to src/libraries.txt or move the file", path)};
    }

    std::vector<std::string> broken;
    for (std::string_view line : split(content, '\n')) {
        const std::string_view header = included(line);
        if (header.empty()) continue;
        std::string reason;
        // A test may name a header in its own folder without a path.
        const bool beside_a_test = !source && header.find('/') == header.npos;
        if (header[0] == '"' && !beside_a_test)
            reason = broken_by_include(level, header.substr(1));
        else if (header[0] == '<' && source)
            reason = broken_by_system_include(level, header.substr(1));
        // Asked only when no rule has spoken yet, so a line gives one message at most. Cutting 4
        // characters removes "src/", as headers are named without it.
        if (header[0] == '"' && source && reason.empty())
            reason = libraries_[level].broken_by_order(path.substr(4), header.substr(1));
        if (!reason.empty()) broken.push_back(fmt::format("{} includes {}: {}", path, header.substr(1), reason));
    }
    return broken;
}

std::string IncludeRules::broken_by_include(std::size_t level, std::string_view header) const {
    if (header.starts_with("support/")) return {};  // what tests share
    const std::string& own = libraries_[level].folder;
    const std::size_t other = level_of(header);
    // Must stay before the next checks, which use other as an index.
    if (other == libraries_.size())
        return "no library has it; includes name the whole path, such as \"base/core/json.hpp\"";
    if (other > level)
        return fmt::format("{} lies above {}; a call that must go up needs a port", libraries_[other].folder, own);

    // The commands are independent of each other, but for what dispatch and postgame offer to all.
    const std::string& found = libraries_[other].folder;
    // Holds for two different libraries below commands; includes within one library don't count.
    const bool commands = lies_in(own, "commands") && lies_in(found, "commands") && other != level;
    if (commands && found != "commands/dispatch" && found != "commands/postgame")
        return "commands don't include each other; what both need belongs in a lower layer";
    return {};
}

// Allows system headers in base/core and below platform. Elsewhere only the listed names are
// refused, so standard headers pass.
std::string IncludeRules::broken_by_system_include(std::size_t level, std::string_view header) const {
    const std::string& own = libraries_[level].folder;
    if (own == "base/core" || lies_in(own, "platform") || !names_the_system(header)) return {};
    return "only platform and base/core call the operating system";
}

}
