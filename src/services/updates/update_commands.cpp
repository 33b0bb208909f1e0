#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/updates/self_update.hpp"
#include "services/updates/update_answers.hpp"
#include "services/updates/update_events.hpp"

// What the player asks of the updater.
namespace tarnivel::updates {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::app"};
using Stage = UpdateJournal::Stage;

Result<> check_started(const UpdateHost& host) {
    return host.is_starting() ? fail("update_startup_in_progress") : Result<>();
}

}

SelfUpdate::Configured SelfUpdate::configured() const {
    auto config = updater_config(parts_.settings);
    if (!config) return std::unexpected(unavailable_answer());
    const auto url = Url::parse(config->manifest_url);
    const auto usable = url ? check_update_address(*url) : std::unexpected(url.error());
    if (!usable)
        return std::unexpected(
            failed_answer("updater_config_error", "invalid update endpoint: " + usable.error().text(), *config));
    return *std::move(config);
}

Result<Json> SelfUpdate::check_for_updates(const Scope& scope) {
    TRY(check_started(parts_.host));
    const Json answer = newest_offer(scope);
    const Json &status = answer["status"], &error = answer["error"];
    // Where updates are off, nobody has been asked.
    if (status["configured"].as_bool() != false)
        journal_.record(Stage::check, text_of(error.is_null() ? status["type"] : error),
                        std::optional<std::string>(status["version"].as_text()));
    return answer;
}

Json SelfUpdate::newest_offer(const Scope& scope) {
    const Configured config = configured();
    if (!config) return config.error();
    const auto offered = ask_makers(scope, *config);
    if (!offered) {
        log::warn(target, "runtime updater check failed", {{"error", offered.error().text()}});
        return failed_answer("updater_check_failed", offered.error().text(), *config);
    }
    if (*offered) return available_answer(**offered, *config);
    if (auto component = component_offer(scope)) return *std::move(component);
    return not_available_answer(*config);
}

std::optional<Json> SelfUpdate::component_offer(const Scope& scope) {
    if (!component_) return {};
    auto found = component_->check(scope);
    if (found) return *std::move(found);
    log::warn(target, "runtime component update check failed; keeping current component",
              {{"error", found.error().text()}});
    return {};
}

Result<Json> SelfUpdate::install_update(const Scope& scope) {
    TRY(check_started(parts_.host));
    const auto permit = one_.try_acquire();
    if (!permit) return Json::object({{"success", false}, {"error", "update_busy"}});
    const Configured config = configured();
    if (!config) return config.error();
    const auto offered = ask_makers(scope, *config);
    if (!offered) {
        log::warn(target, "runtime updater prepare check failed", {{"error", offered.error().text()}});
        return failed_answer("updater_check_failed", offered.error().text(), *config);
    }
    if (*offered) return download_offered(scope, **offered, *config);

    auto component = install_component(scope);
    if (!component) {
        log::warn(target, "runtime component update failed; keeping current component",
                  {{"error", component.error().text()}});
        return failed_answer("component_update_failed", component.error().text(), *config);
    }
    if (*component) return **std::move(component);
    Json answer = not_available_answer(*config);
    answer.set("success", false);
    answer.set("error", "update_not_available");
    return answer;
}

Json SelfUpdate::download_offered(const Scope& scope, const OfferedUpdate& offered, const UpdaterConfig& config) {
    if (parts_.host.is_match_running()) {
        Json answer = available_answer(offered, config);
        answer.set("deferred", true);
        return answer;
    }
    log::info(target, "runtime updater download started", {{"available_version", offered.version}});
    const auto installer = download_.run(scope, offered, config);
    if (!installer) {
        const Error& error = installer.error();
        log::warn(target, "runtime updater download failed",
                  {{"available_version", offered.version}, {"error", error.text()}});
        const bool not_stored = error.message() == not_prepared;
        Json answer = failed_answer(not_stored ? not_prepared : "updater_download_failed", error.text(), config);
        parts_.host.tell_pages(std::as_const(answer)["status"]);
        return answer;
    }
    const auto pending = pending_.find();
    Json status = staged_status(pending ? pending->document : offered.summary());
    parts_.host.tell_pages(status);
    return Json::object(
        {{"success", true}, {"status", std::move(status)}, {"update", offered.summary()}, {"restartRequired", true}});
}

Result<std::optional<Json>> SelfUpdate::install_component(const Scope& scope) {
    if (!component_) return std::nullopt;
    const UntilMatch work(scope, parts_.tasks, [this]() -> Result<> {
        return parts_.host.is_match_running() ? fail(std::string(during_match)) : Result<>();
    });
    TRY(work.check());
    const auto installed = component_->download_component_archive(
        work.scope(), [this](const Json& status) { parts_.host.tell_pages(status); });
    if (!installed) TRY(work.check());
    if (!TRY(installed)) return std::nullopt;
    Json answer = apply_component_update(**installed, program_version);
    parts_.host.tell_pages(std::as_const(answer)["status"]);
    return answer;
}

void SelfUpdate::update_component(const Scope& scope) {
    const auto permit = one_.acquire(scope);
    if (!permit || parts_.host.is_match_running()) return;
    if (auto installed = install_component(scope); !installed && !scope.stopping())
        log::warn(target, "launcher: background component update failed", {{"error", installed.error().text()}});
}

Result<Json> SelfUpdate::restart_app(const Scope& scope) {
    TRY(check_started(parts_.host));
    if (!TRY(install_pending(scope, Asked::by_player))) parts_.host.restart("runtime_restart_app");
    return Json::object({{"success", true}, {"restartRequested", true}});
}

}
