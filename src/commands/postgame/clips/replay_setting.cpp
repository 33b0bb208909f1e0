/*
 * Reads and switches on the game's setting that opens its replay interface, and reports what
 * filming depends on. capabilities gathers what the game, the client and the config file say into
 * one document; enable changes the file and then returns that document too. They share
 * waits_for_restart_, which enable sets after writing and capabilities clears once the game
 * answers.
 */
#include "commands/postgame/clips/replay_setting.hpp"
#include "base/core/text.hpp"
#include "commands/postgame/clips/replay_vision.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/game_config.hpp"
#include "services/lcu/replays.hpp"
#include "services/live_client/replay_api.hpp"

namespace tarnivel::commands {

namespace {

using live_client::ReplayApi;

constexpr std::string_view setting = "EnableReplayApi", writer = "replay-api";

bool is_on(std::string_view config) {
    const auto value = lcu::general_setting(config, setting);
    // What follows ';' or '#' is a remark: "True ; on" is read as "true". A missing setting counts
    // as off.
    return value && one_of(ascii_lower(trim(value->substr(0, value->find_first_of(";#")))), {"1", "true"});
}

bool is_on_in(const std::filesystem::path& file) {
    const auto config = lcu::read_game_cfg_text(file);
    return config && is_on(config->text);
}

bool has_backup(const std::filesystem::path& file) {
    // For a file "game.cfg" the names begin with "game.cfg.tarnivel-replay-api-". The writer's
    // name is the one that enable hands to write_game_cfg, so the two have to stay the same.
    const std::string begin = fmt::format("{}.tarnivel-{}-", file.filename().string(), writer);
    std::error_code failed;
    for (std::filesystem::directory_iterator entry(file.parent_path(), failed), end; !failed && entry != end;
         entry.increment(failed)) {
        const std::string name = entry->path().filename().string();
        if (name.starts_with(begin) && name.ends_with(".bak")) return true;
    }
    return false;
}

// The first that applies wins. Without the client it is "lcu_unavailable", even when the game
// answers; a game that answers needs no reason, whatever the file says. With client, file and
// setting in place, what is left is a game that isn't running.
Json reason(bool is_connected, bool has_file, bool is_enabled, bool is_reachable) {
    if (!is_connected) return "lcu_unavailable";
    if (is_reachable) return {};
    if (!has_file) return "replay_api_config_unavailable";
    return is_enabled ? "replay_api_not_running" : "replay_api_disabled";
}

}

bool ReplaySetting::is_enabled(const bridge::LcuConnection& connection) {
    const auto file = lcu::game_config_file(connection);
    return file && is_on_in(*file);
}

Json ReplaySetting::capabilities(const Scope& scope) {
    auto& link = context_.application.managed().get<lcu::ClientLink>();
    ReplayApi::Endpoints api;
    Json render;
    if (const auto game = ReplayApi::open(*link.http, link.settings)) {
        api = game->probe(scope);
        // A render document that can't be read stays empty, which replay_vision reports as
        // unknown.
        if (api.render) render = game->get(scope, ReplayApi::render).value_or(Json());
    }
    // A game that answers has taken the setting in. Without clearing the flag, later calls would
    // ask for a restart again as soon as that game is closed.
    if (api.all()) waits_for_restart_ = false;

    const auto connection = bridge::current_lcu_connection(context_.bridge);
    Json client;
    if (connection) client = lcu::fetch_replay_configuration(scope, {link, *connection}).value_or(Json());
    const auto file = connection ? lcu::game_config_file(*connection) : std::nullopt;
    const bool is_enabled = file && is_on_in(*file);
    // There is one document here and no filming between two, so it stands for both before and
    // after.
    const Json vision = replay_vision(render, render);
    return Json::object({
        {"schemaVersion", "replay_api_capabilities_v1"},
        {"platform", "windows"},
        {"supported", true},
        {"config", Json::object({{"found", file.has_value()},
                                 {"enabled", is_enabled},
                                 {"canEnable", file && !is_enabled},
                                 {"restartRequired", waits_for_restart_ && !api.all()},
                                 {"backupAvailable", file && has_backup(*file)}})},
        {"api", Json::object({{"reachable", api.all()},
                              {"playback", api.playback},
                              {"render", api.render},
                              {"recording", api.recording}})},
        {"lcu", Json::object({{"connected", connection.has_value()},
                              {"isPlayingGame", client["isPlayingGame"].as_bool() == true},
                              {"isPlayingReplay", client["isPlayingReplay"].as_bool() == true}})},
        {"viewModes",
         Json::array({Json::object({{"id", current_observer}, {"supported", true}, {"verified", false}})})},
        {"vision", Json::object({{"visionMode", vision["visionMode"]},
                                 {"fogOfWarState", vision["fogOfWarState"]},
                                 {"fogOfWarApiValue", vision["fogOfWarApiValue"]},
                                 {"verified", vision["visionVerified"]},
                                 {"attribution", vision["visionAttribution"]}})},
        {"developmentViewProbe", nullptr},
        {"reason", reason(connection.has_value(), file.has_value(), is_enabled, api.all())},
    });
}

Result<Json> ReplaySetting::enable(const Scope& scope, const Json& payload) {
    // A missing answer counts as a refusal, and nothing has been read or written yet.
    if (payload["confirmed"].as_bool() != true) return fail("replay_api_enable_confirmation_required");
    const auto connection = bridge::current_lcu_connection(context_.bridge);
    if (!connection) return fail("lcu_unavailable");
    const auto file = lcu::game_config_file(*connection);
    if (!file) return fail("replay_api_config_unavailable");
    lcu::GameConfigText config = TRY(lcu::read_game_cfg_text(*file));
    const bool changes = !is_on(config.text);
    // A setting that is already on leaves file and flag alone, so a second call reports neither a
    // change nor a backup.
    if (changes) {
        // Replaces the text alone; what else was read along with it goes back to write_game_cfg in
        // the same object.
        config.text = lcu::with_general_setting(config.text, setting, "1");
        TRY(lcu::write_game_cfg(*file, config, writer, scope.clock()));
        // Reached after a successful write, because TRY returns on failure.
        waits_for_restart_ = true;
    }
    Json now = capabilities(scope);
    // A braced list is evaluated from left to right, so "restartRequired" is read before the last
    // entry moves the document away. That entry has to stay last.
    return Json::object({{"schemaVersion", "replay_api_enable_v1"},
                         {"success", true},
                         {"changed", changes},
                         {"enabled", true},
                         {"backupCreated", changes},
                         {"restartRequired", now["config"]["restartRequired"]},
                         {"capabilities", std::move(now)}});
}

}
