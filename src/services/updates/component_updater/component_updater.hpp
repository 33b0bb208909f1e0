#pragma once
#include <functional>
#include <optional>
#include <string>
#include "base/core/async.hpp"
#include "base/core/json.hpp"
#include "platform/net/http.hpp"
#include "services/updates/component_updater/config.hpp"
#include "services/updates/component_updater/installation.hpp"
#include "services/updates/component_updater/lookup.hpp"
#include "services/updates/component_updater/manifest.hpp"

namespace tarnivel::updates {

// Only fetches the manifest and proves that it was signed; validate_component_manifest comes next.
Result<ComponentManifest> fetch_component_manifest(const Scope& scope, HttpClient& http,
                                                   const ComponentUpdateConfig& config);

// Keeps the runtime component up to date. Without a configuration there is never an update.
class ComponentUpdater {
public:
    ComponentUpdater(HttpClient& http, ComponentPlaces places, std::string program_version,
                     std::optional<ComponentUpdateConfig> config = component_update_config())
        : http_(http),
          places_(std::move(places)),
          program_version_(std::move(program_version)),
          config_(std::move(config)) {}

    // What pages are answered when a newer version can be had (update_events.hpp); else nothing.
    Result<std::optional<Json>> check(const Scope& scope);

    // Downloads and installs a newer version; nothing when there is none. One run at a time: the others wait, and then
    // look afresh. Each received block is reported as a payload of the event "update-status".
    using Progress = std::function<void(const Json& status)>;
    Result<std::optional<ComponentInstallResult>> download_component_archive(const Scope& scope,
                                                                             const Progress& progress);

private:
    // The manifest of a version that still has to be installed.
    Result<std::optional<ComponentManifest>> find_update(const Scope& scope);
    Result<> download(const Scope& scope, const ComponentManifest& manifest, const std::filesystem::path& staging,
                      const Progress& progress);

    HttpClient& http_;
    const ComponentPlaces places_;
    const std::string program_version_;
    const std::optional<ComponentUpdateConfig> config_;
    Semaphore one_run_{1};
};

}
