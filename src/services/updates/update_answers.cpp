#include "services/updates/update_answers.hpp"
#include "platform/system/runtime_env.hpp"

namespace tarnivel::updates {

Json update_status(std::string_view type, std::string_view message, const UpdaterConfig& config) {
    return Json::object({{"type", type},
                         {"message", message},
                         {"currentVersion", program_version},
                         {"channel", config.channel},
                         {"source", config.source}});
}

Json idle_status(const std::optional<UpdaterConfig>& config) {
    Json status = config ? update_status("idle", "Updates are configured", *config)
                         : Json::object({{"type", "unsupported"},
                                         {"message", "Updates are not configured"},
                                         {"currentVersion", program_version}});
    status.set("enabled", config.has_value());
    status.set("configured", config.has_value());
    return status;
}

Json unavailable_answer() {
    return Json::object({{"success", false}, {"error", "updater_unavailable"}, {"status", idle_status({})}});
}

Json failed_answer(std::string_view code, std::string_view detail, const UpdaterConfig& config) {
    return Json::object({{"success", false}, {"error", code}, {"status", update_status("error", detail, config)}});
}

Json not_available_answer(const UpdaterConfig& config) {
    return Json::object({{"success", true}, {"status", update_status("not-available", "No update available", config)}});
}

Json available_answer(const OfferedUpdate& update, const UpdaterConfig& config) {
    Json status = update_status("available", "Update available", config);
    status.set("version", update.version);
    status.set("date", update.date);
    status.set("body", update.notes);
    return Json::object({{"success", true},
                         {"status", std::move(status)},
                         {"update", Json::object({{"currentVersion", program_version}, {"version", update.version}})}});
}

Json staged_status(const Json& record) {
    Json status = Json::object({{"type", "downloaded"},
                                {"enabled", true},
                                {"configured", true},
                                {"message", "Update downloaded; restart the app to install"},
                                {"currentVersion", program_version},
                                {"restartRequired", true}});
    for (const char* key : {"version", "date", "body", "channel", "source"}) status.set(key, record[key]);
    return status;
}

}
