#include "services/updates/self_update.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/log.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/updates/desktop_update_delta.hpp"
#include "services/updates/update_answers.hpp"
#include "services/updates/update_events.hpp"

namespace tarnivel::updates {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::app"}, startup{"commands/app/startup"};
constexpr Duration longest_look_at_start = 3s;
constexpr int most_failures = 1;  // then this version isn't tried any more
using Stage = UpdateJournal::Stage;

std::optional<ComponentUpdater> component_updater(HttpClient& http) {
    auto places = component_places();
    if (!places) return {};
    return std::optional<ComponentUpdater>(std::in_place, http, *std::move(places), std::string(program_version));
}

}

SelfUpdate::SelfUpdate(const Parts& parts, const fs::path& data_folder)
    : parts_(parts),
      pending_(data_folder),
      journal_(data_folder, parts.service, parts.tasks),
      download_(
          {.http = parts.http, .tasks = parts.tasks, .host = parts.host, .journal = journal_, .pending = pending_}),
      component_(component_updater(parts.http)) {}

SelfUpdate::AtStart SelfUpdate::plan_start() {
    journal_.judge_last_attempt();
    const bool plays = parts_.host.is_match_running();
    // A program that doesn't update itself still has its component looked for.
    if (!updater_config(parts_.settings)) return plays ? AtStart::nothing : AtStart::look;
    if (plays) {
        journal_.record(Stage::check, during_match);
        return AtStart::nothing;
    }
    const auto pending = pending_.find();
    if (!pending) {
        parts_.tasks.start("installer of the last update", [this](const Scope&) {
            if (const auto permit = one_.try_acquire()) pending_.tidy();
        });
        return AtStart::look;
    }
    const int failures = journal_.failures(pending->version);
    if (failures <= most_failures) return failures == 0 ? AtStart::install : AtStart::install_again;
    journal_.record(Stage::check, "install_attempts_exhausted", pending->version);
    pending_.clear();
    return AtStart::nothing;
}

Result<> SelfUpdate::update_at_start(const Scope& scope, AtStart plan) {
    if (plan == AtStart::nothing || !updater_config(parts_.settings)) return {};
    const Configured config = configured();
    if (!config) return fail(config.error().to_text());
    if (plan == AtStart::look) return look_and_install(scope, *config);
    if (plan == AtStart::install_again && !parts_.host.wait_for_retry(scope, "installer")) {
        // The next start looks for the newest version; this one may never be installable.
        if (!parts_.host.is_leaving() && !scope.stopping()) pending_.clear();
        return {};
    }
    TRY(install_pending(scope, Asked::by_start));
    return {};
}

Result<> SelfUpdate::look_and_install(const Scope& scope, const UpdaterConfig& config) {
    const auto offered = TRY(look(scope, config, Asked::by_start));
    if (!offered || parts_.host.is_match_running()) return {};
    if (journal_.failures(offered->version) > most_failures) {
        journal_.record(Stage::check, "install_attempts_exhausted", offered->version);
        return {};
    }
    const auto permit = TRY(one_.acquire(scope));
    const auto installer = download_.run_with_attempts(scope, *offered, config);
    if (!installer && installer.error().cause() == during_match) return {};
    return hand_over(scope, TRY(installer), offered->version, config);
}

Result<std::optional<OfferedUpdate>> SelfUpdate::look(const Scope& scope, const UpdaterConfig& config, Asked asked,
                                                      std::optional<std::string> staged) {
    const bool by_start = asked == Asked::by_start;
    auto offered = ask_makers(by_start ? scope.within(longest_look_at_start) : scope, config);
    if (offered) {
        journal_.record(Stage::check, *offered ? "available" : "not_available",
                        *offered ? std::optional((*offered)->version) : std::nullopt);
        return offered;
    }
    TRY(scope.check());
    const bool is_late = by_start && offered.error().cause() == timed_out;
    const char* code = is_late ? "updater_check_timeout" : "updater_check_failed";
    log::warn(startup, "launcher: update check failed", {{"error", offered.error().text()}});
    journal_.record(Stage::check, code, std::move(staged));
    return fail(code);
}

Result<std::optional<OfferedUpdate>> SelfUpdate::ask_makers(const Scope& scope, const UpdaterConfig& config) {
    auto offered = look_for_update(scope, parts_.http, config);
    if (!offered) return offered;
    const Json answer = *offered ? available_answer(**offered, config) : Json();
    *known_offer_.lock() = *offered ? std::optional(answer["status"]) : std::nullopt;
    return offered;
}

Result<bool> SelfUpdate::install_pending(const Scope& scope, Asked asked) {
    const auto permit = one_.try_acquire();
    if (!permit) return fail("update_busy");
    const auto pending = pending_.find();
    if (!pending) {
        pending_.tidy();
        return false;
    }
    if (parts_.host.is_match_running()) return fail(std::string(during_match));
    const auto config = updater_config(parts_.settings);
    if (!config) return fail("updater_unavailable");
    log::info(target, "runtime updater pending install check started",
              {{"channel", config->channel},
               {"source", config->source},
               {"current_version", program_version},
               {"prepared_version", pending->version},
               {"package_path", pending_.installer().string()}});

    // Only what the makers offer now: a version that they took back isn't installed.
    const auto offered = TRY(look(scope, *config, asked, pending->version));
    if (!offered) return fail("pending_update_manifest_unavailable: prepared=" + pending->version);
    if (asked == Asked::by_start && journal_.failures(offered->version) > most_failures) return false;
    const std::string installer = TRY(verified_installer(scope, *pending, *offered, *config, asked));
    TRY(hand_over(scope, installer, offered->version, *config));
    return true;
}

Result<std::string> SelfUpdate::verified_installer(const Scope& scope, const PendingUpdate::Record& pending,
                                                   const OfferedUpdate& offered, const UpdaterConfig& config,
                                                   Asked asked) {
    if (is_newer_version(pending.version, offered.version)) {
        log::info(target, "runtime updater manifest advanced; refreshing the staged package",
                  {{"prepared_version", pending.version}, {"available_version", offered.version}});
        return fetch_anew(scope, offered, config, asked);
    }
    if (pending.version != offered.version)
        return fail(
            fmt::format("pending_update_manifest_behind: prepared={}, available={}", pending.version, offered.version));

    std::string installer = TRY(read_file(pending_.installer(), largest_installer));
    const auto verified = verify_installer(installer, offered.signature, config.public_key, offered.version);
    if (verified) return installer;
    pending_.clear();
    if (asked == Asked::by_player)
        return std::unexpected(
            Error(verified.error().text()).in("pending installer invalid; cleared for a fresh signed download"));
    log::warn(target, "runtime updater discarded invalid staged installer", {{"err", verified.error().text()}});
    return fetch_anew(scope, offered, config, asked);
}

Result<std::string> SelfUpdate::fetch_anew(const Scope& scope, const OfferedUpdate& offered,
                                           const UpdaterConfig& config, Asked asked) {
    auto installer = asked == Asked::by_start ? download_.run_with_attempts(scope, offered, config)
                                              : download_.run(scope, offered, config);
    if (!installer) {
        pending_.clear();
        parts_.host.tell_pages(idle_status(config));
    }
    return installer;
}

// Once the program has shut down, whatever fails begins it anew.
Result<> SelfUpdate::hand_over(const Scope& scope, std::string_view installer, std::string_view version,
                               const UpdaterConfig& config) {
    if (parts_.host.is_match_running()) return fail(std::string(during_match));
    // Without a record of its attempts, an installation that fails would be tried at every start.
    TRY(in("install_journal_write_failed", journal_.check()));
    using Step = UpdateHost::Step;
    const bool is_repeated = journal_.failures(version) > 0;
    parts_.host.show({.step = is_repeated ? Step::reinstall : Step::installing, .version = std::string(version)});
    Json status = update_status("installing", "Installing update", config);
    status.set("version", version);
    parts_.host.tell_pages(status);

    if (!parts_.host.claim_exit()) return fail("update_exit_already_requested");
    log::info(target, "window: update install shutdown requested", {{"reason", "runtime_update_install"}});
    parts_.host.shut_down(scope);
    std::string_view step = "install_process_cleanup_failed";
    auto handed_over = [&]() -> Result<> {
        TRY(parts_.host.end_other_processes(scope));
        if (parts_.host.is_match_running()) return fail(std::string(during_match));
        step = "install_journal_write_failed";
        TRY(journal_.begin_attempt(version));
        log::info(target, "runtime updater launching pending installer",
                  {{"current_version", program_version}, {"installing_version", version}});
        step = "installer_launch_failed";
        return launch_staged_installer(pending_.installer(), installer);
    }();
    if (handed_over) {
        parts_.host.end_at_once();
        return {};
    }
    if (handed_over.error().cause() != during_match) {
        log::warn(target, "runtime updater could not hand off to installer",
                  {{"error", handed_over.error().text()}, {"code", step}});
        static_cast<void>(journal_.begin_attempt(version, std::string(step)));
    }
    parts_.host.start_again();
    return handed_over;
}

Json SelfUpdate::status() {
    if (const auto permit = one_.try_acquire())
        if (const auto pending = pending_.find()) return staged_status(pending->document);
    const auto config = updater_config(parts_.settings);
    const auto offer = known_offer_.copy();
    return config && offer ? *offer : idle_status(config);
}

}
