/*
 * Collects the folders where the game client may be installed and orders them, best first. Places
 * come from the settings, the connected and running clients, the registry and a list of usual
 * folders on each drive. They all pass through one Scan, which inspects each folder and merges
 * finds of the same one, so a candidate gathers every source that led to it. Sources and files
 * found add up to a score, but the final order looks at running clients and their files before the
 * score.
 */
#include "services/lcu/install_candidates.hpp"
#include <algorithm>
#include <array>
#include <span>
#include <tuple>
#include "base/core/text.hpp"
#include "platform/system/client_processes.hpp"
#include "platform/system/drive_paths.hpp"
#include "platform/system/registry.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/settings.hpp"

namespace tarnivel::lcu {

namespace {

struct SourceEntry {
    const char* name;
    int score;
};
// Indexed by the value of InstallSource, so the rows must stay in the order of that enumeration.
constexpr std::array<SourceEntry, 6> source_table{{{"manual", 1000},
                                                   {"running_process", 700},
                                                   {"current_lockfile", 680},
                                                   {"registry", 520},
                                                   {"wegame_scan", 460},
                                                   {"common_mode", 120}}};
const SourceEntry& entry_of(InstallSource source) { return source_table[static_cast<std::size_t>(source)]; }

// A hint from the path's wording alone: "D:\WeGameApps\lol" gives "cn", "C:\Riot Games\League of
// Legends" gives "global". The words must be in lower case, as the path is lowered first.
std::string_view region_of(std::string_view path) {
    const std::string text = to_lower(path);
    for (const char* word : {"wegame", "tcls", "英雄联盟"})
        if (text.contains(word)) return "cn";
    return "global";
}

// The value as it is stored: references to the environment stay.
std::string user_registry_text(std::string_view path, std::string_view name) {
    // A value is read by its type, so both kinds of text are tried. Empty text comes back when
    // neither can be read.
    for (const RegistryText type : {RegistryText::plain, RegistryText::expandable})
        if (auto value = read_registry_text({RegistryRoot::current_user, path}, name, type); value && *value)
            return std::string(trim(**value));
    return {};
}

// "C:" of a text such as "\"C:\WeGame\wegame.exe\",0"
std::string drive_of_icon(std::string_view icon) {
    // In quotes the path ends at the closing quote, so a comma inside it does no harm; if that
    // quote is missing, there is no path. Without quotes the icon number is cut off at the first
    // comma.
    if (icon.starts_with('"')) {
        const std::size_t end = icon.find('"', 1);
        icon = end == icon.npos ? std::string_view() : icon.substr(1, end - 1);
    } else {
        icon = icon.substr(0, icon.find(','));
    }
    return normalize_install_path(icon).substr(0, 2);
}

// Folders inside an installation where a client can lie
using Names = std::span<const std::string_view>;
constexpr std::array<std::string_view, 1> riot_clients{"LeagueClient"};
constexpr std::array<std::string_view, 3> tencent_clients{"LeagueClient", "TCLS", "TCLS\\LeagueClient"};

// Gathers candidates without duplicates. The vectors of keys and candidates run in parallel: the
// same index means the same folder, so both must grow together.
class Scan {
public:
    explicit Scan(std::string_view chosen) : chosen_(chosen.empty() ? std::string() : install_folder_key(chosen)) {}

    void add(std::string_view path, InstallSource source) {
        auto folder = inspect_install_dir(path);
        if (!folder) return;
        const std::string key = install_folder_key(folder->path);
        const bool selected = key == chosen_;
        // Folders that don't look like a client are dropped, except the one chosen in the
        // settings, which stays in the list so that the choice can be seen.
        if (!folder->likely_client && !selected) return;

        auto found = std::ranges::find(keys_, key);
        if (found == keys_.end()) {
            // Inserting may move the vector's storage, so the iterator is taken anew; the index
            // below is computed from it.
            found = keys_.insert(found, key);
            candidates_.push_back({.folder = std::move(*folder)});
        }
        InstallCandidate& candidate = candidates_[static_cast<std::size_t>(found - keys_.begin())];
        // Each source is listed once, since score adds points for every one in the list.
        if (std::ranges::find(candidate.sources, source) == candidate.sources.end())
            candidate.sources.push_back(source);
        // Flags only ever turn on: a later find from a weaker source doesn't take back that the
        // client is running.
        candidate.selected |= selected;
        candidate.running |= source == InstallSource::running_process || source == InstallSource::current_lockfile;
    }

    // A folder that can't be written as a path with a drive is left out.
    void add_native(const std::filesystem::path& folder, InstallSource source) {
        if (const auto path = drive_path(folder)) add(*path, source);
    }

    // Tries the root itself and then the given folders inside it. If the root doesn't exist, the
    // inner ones aren't looked for.
    void add_with_clients(const std::string& root, Names inner, InstallSource source) {
        if (!is_existing_folder(root)) return;
        add(root, source);
        for (const std::string_view folder : inner)
            if (const std::string path = inside_drive_path(root, folder); is_existing_folder(path)) add(path, source);
    }

    // Moves the candidates out, so the scan is spent afterwards; that is why it can only be called
    // on an rvalue.
    std::vector<InstallCandidate> finish() && {
        for (InstallCandidate& candidate : candidates_) std::ranges::sort(candidate.sources);
        // False sorts before true, hence the negations: running clients first, then those with a
        // lockfile, then those with the client program. The score decides only after that. A
        // chosen folder with 4010 points and none of these files still comes after a running
        // client with 2210.
        std::ranges::stable_sort(candidates_, {}, [](const InstallCandidate& candidate) {
            return std::tuple(!candidate.running, !candidate.folder.has_lockfile, !candidate.folder.has_client_ux,
                              -candidate.score(), candidate.folder.path);
        });
        return std::move(candidates_);
    }

private:
    const std::string chosen_;
    std::vector<std::string> keys_;  // of the candidates, in their order
    std::vector<InstallCandidate> candidates_;
};

// A path that an installer has left: a program, the launcher's folder or the root
void add_installed(Scan& scan, std::string_view text, InstallSource source) {
    std::string base = normalize_install_path(text);
    if (base.empty()) return;
    // Goes from a program to its folder, and from a known launcher or client folder up to the
    // root: "D:\Games\LOL\TCLS\Client.exe" becomes "D:\Games\LOL\TCLS" and then "D:\Games\LOL". A
    // path without a parent stays as it is.
    if (ascii_lower(base).ends_with(".exe")) base = drive_path_parent(base).value_or(base);
    if (one_of(to_lower(drive_path_name(base)),
               {"tcls", "launcher", "riot client", "leagueclient", "wegamelauncher", "wegame_launcher"}))
        base = drive_path_parent(base).value_or(base);
    scan.add_with_clients(base, tencent_clients, source);
}

void add_tencent_installs(Scan& scan) {
    add_installed(scan, user_registry_text(R"(Software\Tencent\LOL)", "InstallPath"), InstallSource::registry);
    const std::string drive = drive_of_icon(user_registry_text(R"(wegame\DefaultIcon)", ""));
    // Without the launcher's icon its drive is unknown, and the guesses below are skipped. The
    // path from the registry has been added by then.
    if (drive.empty()) return;
    for (const char* root : {R"(\WeGameApps\英雄联盟)", R"(\WeGameApps\League of Legends)", R"(\WeGameApps\lol)",
                             R"(\GameDownload\英雄联盟)", R"(\GameDownload\League of Legends)"})
        add_installed(scan, drive + root, InstallSource::wegame_scan);
}

void add_common_folders(Scan& scan, std::initializer_list<const char*> roots, Names inner) {
    for (const char* drive : {"C:", "D:", "E:", "F:", "G:", "H:"}) {
        // Asking for the drive first saves a look at every root on drives that don't exist.
        if (!is_existing_folder(drive)) continue;
        for (const char* root : roots)
            scan.add_with_clients(std::string(drive) + root, inner, InstallSource::common_mode);
    }
}

}

// A running client with a lockfile and the client program, found by its process and by its
// lockfile, gets 1500 + 280 + 220 + 710 + 690 = 3400. The 10 for each source comes on top of its
// own points.
int InstallCandidate::score() const {
    int score = (selected ? 3000 : 0) + (running ? 1500 : 0) + (folder.has_lockfile ? 280 : 0) +
                (folder.has_client_ux ? 220 : 0) + (folder.has_system_yaml ? 80 : 0);
    for (const InstallSource source : sources) score += entry_of(source).score + 10;
    return score;
}

// The first fact that holds wins. A chosen folder is called "manual_override" only if it neither
// runs nor has a lockfile.
std::string_view InstallCandidate::reason() const {
    if (running) return "running_client";
    if (folder.has_lockfile) return folder.has_client_ux ? "complete_install" : "lockfile_present";
    return selected ? "manual_override" : "best_available";
}

// Whether it is recommended is the caller's decision; the reason is left empty for the others.
Json InstallCandidate::to_json(bool recommended) const {
    Json names = Json::array();
    for (const InstallSource source : sources) names.push(entry_of(source).name);
    return Json::object({{"path", folder.path},
                         {"gameRoot", folder.game_root},
                         {"exists", folder.exists},
                         {"hasLeagueClientUx", folder.has_client_ux},
                         {"hasLockfile", folder.has_lockfile},
                         {"hasSystemYaml", folder.has_system_yaml},
                         {"isRunning", running},
                         {"selected", selected},
                         {"regionHint", region_of(folder.path)},
                         {"sources", std::move(names)},
                         {"score", score()},
                         {"recommended", recommended},
                         {"recommendationReason", recommended ? reason() : ""}});
}

// The override is given to the scan before any folder is added, because each add compares with it.
// Mode "global" leaves out the "cn" places and "cn" the global ones; any other mode searches both.
std::vector<InstallCandidate> scan_lcu_install_candidates(const LcuRegionConfig& config, const KnownClients& known) {
    Scan scan(config.path_override);
    scan.add(config.path_override, InstallSource::manual);
    if (known.connected) scan.add_native(*known.connected, InstallSource::current_lockfile);
    for (const auto& folder : known.running) scan.add_native(folder, InstallSource::running_process);

    if (config.mode != "global") add_tencent_installs(scan);
    if (config.mode != "cn")
        add_common_folders(scan,
                           {R"(\Riot Games\League of Legends)", R"(\Program Files\Riot Games\League of Legends)",
                            R"(\Games\League of Legends)", R"(\League of Legends)"},
                           riot_clients);
    if (config.mode != "global")
        add_common_folders(scan,
                           {R"(\英雄联盟)", R"(\WeGameApps\英雄联盟)", R"(\WeGameApps\League of Legends)",
                            R"(\WeGameApps\lol)", R"(\GameDownload\英雄联盟)", R"(\GameDownload\League of Legends)"},
                           tencent_clients);
    return std::move(scan).finish();
}

std::vector<InstallCandidate> scan_lcu_install_candidates(const settings::Settings& settings,
                                                          const bridge::BridgeState& bridge) {
    KnownClients known{.running = find_client_folders()};
    // The client's folder is the one that holds its lockfile. A connection without a lockfile path
    // adds no candidate.
    if (const auto connection = bridge::current_lcu_connection(bridge); connection && connection->lockfilePath)
        known.connected = connection->lockfilePath->parent_path();
    return scan_lcu_install_candidates(read_lcu_region_config(settings.document()), known);
}

}
