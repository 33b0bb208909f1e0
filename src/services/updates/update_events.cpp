#include "services/updates/update_events.hpp"

namespace tarnivel::updates {

namespace {

// Members that every status record has.
Json status_record(std::string_view type, std::string_view message, std::string_view program_version,
                   std::string_view version) {
    return Json::object({{"type", type},
                         {"message", message},
                         {"updateKind", "component"},
                         {"component", component_id},
                         {"currentVersion", program_version},
                         {"version", version},
                         {"restartRequired", false}});
}

// The short record beside a status repeats some of its members.
Json update_record(const Json& status, std::initializer_list<std::string_view> members) {
    Json update = Json::object({{"kind", "component"}});
    for (std::string_view name : members) update.set(name, status[name]);
    return update;
}

}

Json component_download_status(const ComponentManifest& manifest, std::string_view program_version,
                               std::uint64_t downloaded) {
    Json status = status_record("downloading", "Downloading runtime component", program_version, manifest.version);
    status.set("downloaded", downloaded);
    status.set("contentLength", manifest.archive.size);
    return status;
}

Json check_component_update(const ComponentManifest& manifest, std::string_view program_version) {
    Json status = status_record("available", "Runtime component update available", program_version, manifest.version);
    status.set("date", manifest.published_at);
    status.set("body", manifest.notes);
    Json update = update_record(status, {"component", "currentVersion", "version", "date", "body"});
    return Json::object({{"success", true}, {"status", std::move(status)}, {"update", std::move(update)}});
}

Json apply_component_update(const ComponentInstallResult& installed, std::string_view program_version) {
    Json status =
        status_record("component-installed", "Runtime component update installed", program_version, installed.version);
    status.set("body", installed.notes);
    status.set("downloaded", installed.archive_size);
    status.set("contentLength", installed.archive_size);
    status.set("activation", "next-runtime-start");
    Json update = update_record(status, {"component", "currentVersion", "version", "body"});
    return Json::object(
        {{"success", true}, {"status", std::move(status)}, {"update", std::move(update)}, {"restartRequired", false}});
}

}
