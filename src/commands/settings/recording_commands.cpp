#include "commands/settings/recording_commands.hpp"
#include "services/bridge/bridge.hpp"
#include "services/recording/recording.hpp"
#include "services/recording/session/recorder.hpp"
#include "services/recording/storage/maintenance.hpp"
#include "services/recording/storage/storage_report.hpp"
#include "services/settings/recording_defaults.hpp"

namespace tarnivel::commands {

namespace {

Result<recording::RecordingRuntime*> recording_runtime(Application& application) {
    auto* runtime = application.managed().find<recording::RecordingRuntime>();
    if (!runtime) return fail("recording_runtime_unavailable");
    return runtime;
}

// The one that is being recorded; empty when none is.
Result<std::string> active_session(Application& application) {
    auto* runtime = TRY(recording_runtime(application));
    const auto session = runtime->recorder().session();
    return session ? session->id : "";
}

Result<> only_main_window(const CommandCall& call) {
    if (call.window.label() != "main") return fail("recording_setup_main_window_only");
    return {};
}

Json pending_notices(const settings::Settings& settings) {
    using settings::RecordingNotice;
    const auto state = settings::recording_default_on_setting(settings.document()).value_or(settings::NoticeState());
    Json notices = Json::array();
    const auto add = [&](RecordingNotice notice) { notices.push(settings::recording_notice_name(notice)); };
    if (state.upgrade_pending) add(RecordingNotice::upgrade);
    if (state.disk_notice) add(*state.disk_notice);
    if (state.first_recording_pending) add(RecordingNotice::first_recording);
    return notices;
}

Result<Json> acknowledge_notice(const bridge::ServiceContext& context, const CommandCall& call) {
    TRY(only_main_window(call));
    const bool disable = call["disable"].as_bool() == true;
    const auto changed = settings::acknowledge_recording_notice(
        context.settings, *settings::parse_recording_notice(call["notice"]), disable);
    if (!changed) return fail("recording_notice_save_failed");
    if (*changed && disable)
        bridge::emit_to_all(context.application, "auto-config-updated",
                            *context.settings.read_setting_value("autoTriggerConfig"));
    return Json();
}

}

void add_recording_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    registry.add("recording_get_state", [](CommandCall& call) -> Result<Json> {
        const auto* runtime = TRY(recording_runtime(call.application));
        return runtime->state_payload();
    });
    registry.add("recording_get_storage_stats", [](CommandCall& call) -> Result<Json> {
        return recording::build_recording_storage_policy(TRY(active_session(call.application)));
    });
    registry.add("recording_cleanup_storage", [](CommandCall& call) -> Result<Json> {
        return recording::run_storage_maintenance(call["payload"], TRY(active_session(call.application)));
    });
    registry.add("recording_get_notices", [context](CommandCall& call) -> Result<Json> {
        TRY(only_main_window(call));
        return pending_notices(context.settings);
    });
    registry.add("recording_acknowledge_notice",
                 [context](CommandCall& call) { return acknowledge_notice(context, call); });
}

}
