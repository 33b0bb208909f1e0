#pragma once
#include "services/updates/component_updater/component_updater.hpp"
#include "services/updates/update_download.hpp"

namespace tarnivel::updates {

// Keeps the program up to date, at its start and when the player asks for it. Never during a match, and nothing that
// isn't signed. One managed object.
class SelfUpdate {
public:
    struct Parts {
        const settings::Settings& settings;
        HttpClient& http;
        backend::Service& service;
        TaskPool& tasks;
        UpdateHost& host;
    };
    SelfUpdate(const Parts& parts, const std::filesystem::path& data_folder);

    // What the start begins with, known after a moment: the main window is made beside everything but an installation.
    enum class AtStart { nothing, look, install, install_again };
    AtStart plan_start();
    // Installs a newer version when there is one, and then doesn't return. No failure keeps the program from starting.
    Result<> update_at_start(const Scope& scope, AtStart plan);
    void update_component(const Scope& scope);  // afterwards, beside the program

    Json status();  // what the player can do now, as far as it is known; quick

    // The commands' answers
    Result<Json> check_for_updates(const Scope& scope);
    Result<Json> install_update(const Scope& scope);
    Result<Json> restart_app(const Scope& scope);

private:
    enum class Asked { by_start, by_player };
    using Configured = std::expected<UpdaterConfig, Json>;  // or what a command answers instead
    Configured configured() const;
    Result<std::optional<OfferedUpdate>> look(const Scope& scope, const UpdaterConfig& config, Asked asked,
                                              std::optional<std::string> staged = {});
    // Asks the makers, and remembers what they said.
    Result<std::optional<OfferedUpdate>> ask_makers(const Scope& scope, const UpdaterConfig& config);
    Result<> look_and_install(const Scope& scope, const UpdaterConfig& config);
    Result<bool> install_pending(const Scope& scope, Asked asked);  // false when there is nothing to install
    Result<std::string> verified_installer(const Scope& scope, const PendingUpdate::Record& pending,
                                           const OfferedUpdate& offered, const UpdaterConfig& config, Asked asked);
    Result<std::string> fetch_anew(const Scope& scope, const OfferedUpdate& offered, const UpdaterConfig& config,
                                   Asked asked);
    Result<> hand_over(const Scope& scope, std::string_view installer, std::string_view version,
                       const UpdaterConfig& config);

    Json download_offered(const Scope& scope, const OfferedUpdate& offered, const UpdaterConfig& config);
    Json newest_offer(const Scope& scope);  // of the program, else of its component
    std::optional<Json> component_offer(const Scope& scope);
    Result<std::optional<Json>> install_component(const Scope& scope);

    const Parts parts_;
    const PendingUpdate pending_;
    UpdateJournal journal_;
    const UpdateDownload download_;
    std::optional<ComponentUpdater> component_;
    Guarded<std::optional<Json>> known_offer_;  // its status
    Semaphore one_{1};                          // whoever downloads, stages or installs
};

}
