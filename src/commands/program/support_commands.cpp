/*
 * Builds the text file for support and either saves it where the player chooses or returns it in
 * the form of an upload. The command picks the way by its destination. Both ways build the content
 * with the same function, and both have their errors logged in detail while the page receives a
 * short code.
 */
#include "commands/program/support_commands.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/log.hpp"
#include "base/core/native_texts.hpp"
#include "commands/program/program_state.hpp"
#include "platform/system/folders.hpp"
#include "platform/web_view/dialogs.hpp"
#include "services/diagnostics/support_file.hpp"
#include "services/recording/recording.hpp"
#include "services/settings/client_locale.hpp"

namespace tarnivel::commands {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::app"};

Result<std::string> support_file(Application& application) {
    const ManagedObjects& managed = application.managed();
    // The recording service may be absent; the program state then gets null in place of its
    // payload.
    const auto* recording = managed.find<recording::RecordingRuntime>();
    return diagnostics::write_support_file(managed.get<settings::Settings>(), managed.get<diagnostics::Snapshots>(),
                                           program_state(application, recording ? recording->state_payload() : Json()));
}

Result<std::optional<fs::path>> ask_where_to(const CommandCall& call) {
    const fs::path folder = documents_folder().value_or(home_folder());
    // Whole seconds in the name keep exports apart: 5999 ms gives 5, and 6000 ms gives 6.
    const std::string name = fmt::format("tarnivel-client-logs-{}.txt", system_clock().unix_ms_u64() / 1000);
    log::info(target, "client log export dialog opening", {{"default_path", (folder / name).string()}});
    const std::string_view locale =
        settings::client_locale_from_settings(call.application.managed().get<settings::Settings>());
    return in("wait for client log export save dialog",
              ask_for_path(call.application, call.scope,
                           {.kind = FileDialog::Kind::save_file,
                            .title = std::string(native_text(locale, "client_logs.title")),
                            .start_folder = folder,
                            .file_name = name,
                            .filters = {{"Text Files", {"txt", "log"}}, {"All Files", {"*"}}},
                            .parent = call.application.window("main").value_or(call.window)}));
}

Result<Json> save(const CommandCall& call) {
    // The question comes first, so a canceled dialog costs no work on the content. No path means
    // canceled, while a dialog that failed leaves through TRY.
    const auto path = TRY(ask_where_to(call));
    if (!path) {
        log::info(target, "client log export canceled");
        // Canceling is a normal answer and not an error, so with_code passes it on without a
        // warning in the log.
        return Json::object({{"success", false}, {"canceled", true}});
    }
    const std::string content = TRY(support_file(call.application));
    TRY(in("write log export " + path->string(), replace_file(*path, content)));
    log::info(target, "client log export completed", {{"path", path->string()}});
    return Json::object({{"success", true}, {"path", path->string()}});
}

Result<Json> prepare(const CommandCall& call) {
    return diagnostics::support_upload(TRY(support_file(call.application)));
}

// What exactly went wrong is for the log; the page gets a code.
Result<Json> with_code(Result<Json> answer, std::string_view told, std::string_view code) {
    if (answer) return answer;
    log::warn(target, told, {{"error", answer.error().text()}});
    return fail(std::string(code));
}

}

void add_support_commands(CommandRegistry& registry) {
    registry.add("runtime_export_client_logs", [](CommandCall& call) -> Result<Json> {
        // A missing destination means saving to a file. Otherwise "support" is the one accepted
        // value, and anything else fails before any content is built.
        if (call["destination"].is_null())
            return with_code(save(call), "client log export failed", "client_log_export_failed");
        if (call.text("destination") != "support") return fail("client_log_destination_invalid");
        return with_code(prepare(call), "client log preparation failed", "client_log_prepare_failed");
    });
}

}
