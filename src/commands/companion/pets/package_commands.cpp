/*
 * Registers the commands by which pages list, choose, install, update, disable, remove and restore
 * the companion's looks, and leaves the work itself to the functions in pets. Commands that read
 * go straight to the folder of packages. Those that change something share one PackageChanges,
 * which lets them in one at a time and first recovers what an interrupted change has left.
 * Installing and updating ask a switch before that. Answers of all of them end in complete_answer,
 * which shapes errors and results for pages.
 */
#include "commands/companion/pets/package_commands.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/log.hpp"
#include "commands/companion/pets/active_package.hpp"
#include "commands/companion/pets/installation.hpp"
#include "commands/companion/pets/installed_packages.hpp"
#include "commands/companion/pets/package_files.hpp"
#include "commands/companion/pets/policy.hpp"
#include "commands/companion/pets/recovery.hpp"
#include "commands/companion/pets/removal.hpp"
#include "commands/companion/pets/update.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/companion/companion_windows.hpp"

namespace tarnivel::commands {

namespace {

namespace fs = std::filesystem;
constexpr log::Target pets_log{"tarnivel_app_lib::companion::pets"};

// Worked out again for each command, so a data directory that can't be found fails that command's
// answer and not the registration.
Result<fs::path> pet_root() {
    return TRY(app_data_dir())
    / "companion-pets";
}

using Notes = std::vector<std::string>;

// One change after the other, each on packages that are whole
class PackageChanges {
public:
    // Only refers to the clock, which must outlive the handlers that share this object.
    explicit PackageChanges(Clock& clock) : clock_(clock) {}

    template <class F>
    Result<Json> run(const Scope& scope, F change) {
        const fs::path root = TRY(pet_root());
        // Held until change has returned. Recovery has to come after it, or the half-done folders
        // of a change still running could be taken for those of a crash.
        const auto alone = TRY(one_at_a_time_.acquire(scope));
        // A recovery that fails ends the command here, so no change begins on top of it.
        Notes notes = TRY(pets::recover_pet_package_root(root, clock_.unix_ms_u64()));
        // The time is read again, since recovery may have taken a while.
        return change(root, clock_.unix_ms_u64(), std::move(notes));
    }

    // Pages read without a change before, so what a crash has left is seen to before there are any.
    void recover() const {
        // Takes no turn at the semaphore: it runs before the commands are registered, when none of
        // them can be changing anything. Without a root there is nothing to recover.
        const auto root = pet_root();
        if (!root || !pets::is_there(*root)) return;
        // A failure is only logged. The commands are registered all the same, and the next change
        // tries the recovery again in run.
        const auto notes = pets::recover_pet_package_root(*root, clock_.unix_ms_u64());
        if (!notes)
            log::warn(pets_log, "companion looks not recovered", {{"error", notes.error().text()}});
        else if (!notes->empty())
            log::info(pets_log, "companion looks recovered", {{"notes", Json(*notes).to_text()}});
    }

private:
    Clock& clock_;
    Semaphore one_at_a_time_{1};
};

// Pages know these errors by their outermost text.
Result<Json> complete_answer(const CommandCall& call, Result<Json> answer) {
    if (!answer) return fail(answer.error().message());
    const auto* windows = call.application.managed().find<companion::CompanionWindows>();
    return windows ? windows->complete(std::move(*answer)) : std::move(*answer);
}

// An answer and not an error, so a page can read from it that installing is switched off and which
// switch it needs.
Json disabled_install_result() {
    return Json::object({{"success", false},
                         {"enabled", false},
                         {"reason", "flag_disabled"},
                         {"schemaVersion", "tarnivel_pet_package_install_result_v1"},
                         {"requiredFlag", pets::installing_switch},
                         {"localOnly", true},
                         {"noUpload", true},
                         {"requiresUserConfirmation", true}});
}

}

void add_pet_package_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    // One object for all changes, so that an installation can't run beside a removal. An object
    // for each command would bring its own semaphore and keep nothing apart.
    const auto changes = std::make_shared<PackageChanges>(context.bridge.clock());
    changes->recover();

    const auto add_reader = [&](std::string_view name, Result<Json> (*read)(const fs::path& root)) {
        registry.add(name, [read](CommandCall& call) {
            // The inner lambda gives TRY something to return from, so an error from pet_root also
            // passes through complete_answer.
            return complete_answer(call, [&]() -> Result<Json> { return read(TRY(pet_root())); }());
        });
    };
    add_reader("companion_list_installed_pet_packages", pets::list_installed_pet_packages);
    add_reader("companion_list_archived_pet_packages", pets::list_archived_pet_packages);
    add_reader("companion_get_active_pet_package", pets::get_active_pet_package);

    // Hands over the whole call, because choosing a look reads packageSegment from the call
    // itself, while the others read its payload.
    const auto add_change = [&](std::string_view name, auto change) {
        registry.add(name, [changes, change](CommandCall& call) {
            return complete_answer(
                call, changes->run(call.scope, [&](const fs::path& root, std::uint64_t now_ms, Notes notes) {
                    return change(call, root, now_ms, std::move(notes));
                }));
        });
    };
    add_change("companion_set_active_pet_package",
               [](const CommandCall& call, const fs::path& root, std::uint64_t now_ms, const Notes&) {
                   return pets::write_active_pet_selection(call.text("packageSegment"), root, now_ms);
               });
    add_change("companion_uninstall_pet_package",
               [](const CommandCall& call, const fs::path& root, std::uint64_t now_ms, const Notes&) {
                   return pets::uninstall_pet_package(call["payload"], root, now_ms);
               });
    add_change("companion_restore_pet_package",
               [](const CommandCall& call, const fs::path& root, std::uint64_t, const Notes&) {
                   return pets::restore_pet_package(call["payload"], root);
               });
    add_change("companion_set_pet_package_disabled",
               [](const CommandCall& call, const fs::path& root, std::uint64_t now_ms, const Notes&) {
                   return pets::apply_pet_package_policy(call["payload"], root, now_ms);
               });

    const auto add_installing = [&](std::string_view name, Json (*disabled)(), auto change) {
        registry.add(name, [changes, disabled, change](CommandCall& call) {
            // Asked at each call, ahead of the semaphore and the recovery: when it is off, nothing
            // on the disk is touched.
            if (!env_switch(pets::installing_switch)) return complete_answer(call, disabled());
            return complete_answer(
                call, changes->run(call.scope, [&](const fs::path& root, std::uint64_t now_ms, Notes notes) {
                    return change(call["payload"], root, now_ms, std::move(notes));
                }));
        });
    };
    add_installing("companion_install_pet_package", disabled_install_result,
                   [](const Json& payload, const fs::path& root, std::uint64_t now_ms, const Notes&) {
                       return pets::install_from_payload(payload, root, now_ms);
                   });
    // The update is the one change that is given the notes of the recovery; the lambdas above drop
    // them.
    add_installing("companion_update_pet_package", pets::disabled_update_result, pets::run_pet_package_update);
}

}
