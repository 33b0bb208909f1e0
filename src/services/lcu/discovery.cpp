#include "services/lcu/discovery.hpp"
#include <algorithm>
#include "base/core/atomic_file.hpp"
#include "base/core/text.hpp"
#include "platform/system/client_processes.hpp"
#include "platform/system/drive_paths.hpp"
#include "services/lcu/install_folders.hpp"

namespace tarnivel::lcu {

namespace {

constexpr auto cache_lifetime = 30s;
constexpr std::string_view ux_name = "LeagueClientUx.exe";

struct ClientProcess {
    std::uint32_t pid;
    std::optional<fs::path> folder;  // of its executable
};

bool same_client(const LcuConnection& a, const LcuConnection& b) {
    return a.port == b.port && a.password == b.password;
}

std::vector<LcuConnection> distinct(std::vector<LcuConnection> found) {
    std::vector<LcuConnection> kept;
    for (LcuConnection& each : found)
        if (std::ranges::none_of(kept, [&](const LcuConnection& other) { return same_client(each, other); }))
            kept.push_back(std::move(each));
    return kept;
}

std::string_view strip(std::string_view text, char quote) {
    while (text.starts_with(quote)) text.remove_prefix(1);
    while (text.ends_with(quote)) text.remove_suffix(1);
    return text;
}

std::optional<std::uint16_t> parse_port(std::string_view text) {
    const auto number = text.starts_with('-') ? std::nullopt : parse_u64(text);
    if (!number || *number > UINT16_MAX) return {};
    return static_cast<std::uint16_t>(*number);
}

// Letter case and the direction of slashes don't tell folders apart.
std::string normalised(const fs::path& folder) {
    std::string text = replace_all(ascii_lower(folder.string()), "/", "\\");
    while (text.ends_with('\\')) text.pop_back();
    return text;
}

bool same_folder(const fs::path& a, const fs::path& b) {
    if (normalised(a) == normalised(b)) return true;
    std::error_code failed;
    const fs::path real_a = fs::canonical(a, failed), real_b = failed ? fs::path() : fs::canonical(b, failed);
    return !failed && normalised(real_a) == normalised(real_b);
}

// A lockfile may be left over: it counts only while its process runs, from that very folder.
bool belongs_to_running_client(const LcuConnection& found, const std::vector<ClientProcess>& processes) {
    if (!found.pid) return false;
    auto process = std::ranges::find(processes, *found.pid, &ClientProcess::pid);
    return process != processes.end() &&
           (!process->folder || same_folder(found.lockfilePath->parent_path(), *process->folder));
}

std::optional<LcuConnection> read_lockfile(const fs::path& path) {
    auto text = read_file(path, 64 << 10);
    auto found = text ? parse_lockfile(repair_utf8(*text)) : std::nullopt;
    if (found) found->lockfilePath = path;
    return found;
}

std::vector<LcuConnection> lockfiles_in(const std::vector<fs::path>& folders, LcuCredentialSource source,
                                        const std::vector<ClientProcess>& processes) {
    std::vector<LcuConnection> found;
    if (processes.empty()) return found;
    for (const fs::path& folder : folders) {
        auto connection = read_lockfile(folder / "lockfile");
        if (!connection || !belongs_to_running_client(*connection, processes)) continue;
        connection->source = source;
        found.push_back(std::move(*connection));
    }
    return distinct(std::move(found));
}

std::vector<fs::path> native_folders(const std::vector<std::string>& folders) {
    std::vector<fs::path> native;
    for (const std::string& folder : folders)
        if (auto path = native_path(folder)) native.push_back(std::move(*path));
    return native;
}

std::string_view relation(const std::vector<LcuConnection>& ux, const std::vector<LcuConnection>& owned) {
    if (ux.empty() || owned.empty()) return "unavailable";
    const auto shared = std::ranges::count_if(ux, [&](const LcuConnection& each) {
        return std::ranges::any_of(owned, [&](const LcuConnection& other) { return same_client(each, other); });
    });
    if (shared == 0) return "different";
    return ux.size() == owned.size() && static_cast<std::size_t>(shared) == ux.size() ? "same" : "overlap";
}

int capped(std::size_t count) { return static_cast<int>(std::min<std::size_t>(count, 255)); }

DiscoveryResult finished(DiscoveryResult result) {
    result.candidateCount = result.candidates.size();
    if (result.candidates.size() == 1) result.selected = result.candidates.front();
    return result;
}

}

Json DiscoverySources::to_json() const {
    return Json::object({{"uxSysinfo", nullptr},
                         {"uxWin32", uxWin32},
                         {"ownedLockfile", ownedLockfile},
                         {"manualLockfile", manualLockfile},
                         {"knownLockfile", knownLockfile},
                         {"uxOwnedRelation", uxOwnedRelation}});
}

std::optional<LcuConnection> parse_client_command_line(const std::vector<std::string>& arguments, std::uint32_t pid) {
    LcuConnection found;
    for (const std::string& argument : arguments) {
        const std::string_view flag = strip(argument, '"');
        auto value = [&](std::string_view prefix) -> std::optional<std::string_view> {
            if (!flag.starts_with(prefix)) return {};
            return strip(flag.substr(prefix.size()), '"');
        };
        if (auto port = value("--app-port="))
            found.port = parse_port(*port).value_or(0);
        else if (auto password = value("--remoting-auth-token="))
            found.password = *password;
        else if (auto region = value("--region="))
            found.region = *region;
        else if (auto platform = value("--rso_platform_id="))
            found.rsoPlatformId = *platform;
        else if (auto riot_port = value("--riotclient-app-port="))
            found.riotClientPort = parse_port(*riot_port);
        else if (auto token = value("--riotclient-auth-token="))
            found.riotClientAuthToken = *token;
    }
    if (found.port == 0 || trim(found.password).empty()) return {};
    found.protocol = "https";
    found.pid = pid;
    return found;
}

std::optional<LcuConnection> parse_lockfile(std::string_view text) {
    // name:pid:port:password:protocol, read from the end because the name may hold colons.
    const auto parts = split(trim(text), ':');
    if (parts.size() < 5) return {};
    auto from_end = [&](std::size_t place) { return trim(parts[parts.size() - place]); };

    const std::string_view port = from_end(3);
    const bool digits = port.size() >= 2 && port.size() <= 5 && std::ranges::all_of(port, is_ascii_digit);
    LcuConnection found;
    found.port = digits ? parse_port(port).value_or(0) : std::uint16_t{0};
    found.password = from_end(2);
    if (found.port == 0 || found.password.empty()) return {};
    found.protocol = from_end(1).empty() ? "https" : from_end(1);
    if (auto pid = from_end(4).starts_with('-') ? std::nullopt : parse_u64(from_end(4)); pid && *pid <= UINT32_MAX)
        found.pid = static_cast<std::uint32_t>(*pid);
    found.source = LcuCredentialSource::KnownLockfile;
    return found;
}

std::vector<std::string> manual_install_folders_from_path(std::string_view path) {
    std::string base = normalize_install_path(path);
    if (base.empty()) return {};
    while (base.size() > 3 && base.ends_with('\\')) base.pop_back();
    if (ascii_lower(base).ends_with(".exe"))
        if (auto folder = drive_path_parent(base)) base = std::move(*folder);

    const std::string name = ascii_lower(drive_path_name(base));
    if (name == "leagueclient") return {base};
    const bool beside = name == "riot client";
    const auto root = beside ? drive_path_parent(base) : base;
    if (!root) return {};
    std::vector<std::string> folders{inside_drive_path(*root, "LeagueClient"),
                                     inside_drive_path(*root, "TCLS\\LeagueClient")};
    if (!beside) folders.insert(folders.begin(), base);
    return folders;
}

const std::vector<std::string>& known_install_folders() {
    static const std::vector<std::string> folders = [] {
        constexpr std::string_view suffixes[] = {"\\Riot Games\\League of Legends",
                                                 "\\Riot Games\\英雄联盟",
                                                 "\\Riot Games\\英雄联盟\\游戏",
                                                 "\\WeGame\\游戏\\英雄联盟",
                                                 "\\WeGame\\游戏\\英雄联盟\\游戏",
                                                 "\\WeGameApps\\英雄联盟",
                                                 "\\WeGameApps\\英雄联盟\\游戏",
                                                 "\\英雄联盟",
                                                 "\\英雄联盟\\游戏"};
        std::vector<std::string> all;
        for (char drive : std::string_view("CDEF"))
            for (std::string_view suffix : suffixes) all.push_back(fmt::format("{}:{}", drive, suffix));
        for (char drive : std::string_view("CDEF"))
            for (const char* programs : {"Program Files", "Program Files (x86)"})
                all.push_back(fmt::format("{}:\\{}\\Riot Games\\League of Legends", drive, programs));
        for (std::size_t i = 0, count = all.size(); i < count; ++i) all.push_back(all[i] + "\\LeagueClient");
        return all;
    }();
    return folders;
}

DiscoveryResult discover_lcu_clients(const std::vector<std::string>& manual_folders) {
    std::vector<ClientProcess> processes;
    std::vector<LcuConnection> by_command_line;
    for (const ProcessEntry& entry : find_client_processes()) {
        if (ascii_equal(entry.name, ux_name))
            if (auto found = parse_client_command_line(process_arguments(entry.pid), entry.pid))
                by_command_line.push_back(std::move(*found));
        auto image = process_image_path(entry.pid);
        processes.push_back(
            {entry.pid, image && image->has_parent_path() ? std::optional(image->parent_path()) : std::nullopt});
    }
    std::vector<fs::path> own_folders;
    for (const ClientProcess& process : processes)
        if (process.folder) own_folders.push_back(*process.folder);

    by_command_line = distinct(std::move(by_command_line));
    std::vector<LcuConnection> owned = lockfiles_in(own_folders, LcuCredentialSource::OwnedLockfile, processes);
    DiscoveryResult result{.processCount = processes.size()};
    result.sources.uxWin32 = capped(by_command_line.size());
    result.sources.ownedLockfile = capped(owned.size());
    result.sources.uxOwnedRelation = relation(by_command_line, owned);
    result.candidates = std::move(by_command_line);
    std::ranges::move(owned, std::back_inserter(result.candidates));
    result.candidates = distinct(std::move(result.candidates));
    if (!result.candidates.empty()) return finished(std::move(result));

    result.candidates = lockfiles_in(native_folders(manual_folders), LcuCredentialSource::ManualLockfile, processes);
    result.sources.manualLockfile = capped(result.candidates.size());
    if (!result.candidates.empty()) return finished(std::move(result));

    result.candidates =
        lockfiles_in(native_folders(known_install_folders()), LcuCredentialSource::KnownLockfile, processes);
    result.sources.knownLockfile = capped(result.candidates.size());
    return finished(std::move(result));
}

DiscoveryResult DiscoveryCache::discover(const std::vector<std::string>& manual_folders) {
    if (cached_ && clock_.now() - cached_->found_at < cache_lifetime && cached_->process.running())
        return cached_->result;
    cached_.reset();
    DiscoveryResult result = discover_lcu_clients(manual_folders);
    // Only a client that says its region is worth keeping: the others may still learn it from another source.
    if (result.selected && !result.selected->region.empty() && result.selected->pid)
        if (auto process = ProcessHandle::open(*result.selected->pid))
            cached_ = Cached{result, clock_.now(), std::move(*process)};
    return result;
}

}
