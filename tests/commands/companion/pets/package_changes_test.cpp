/*
 * Drives installing, wearing, updating, disabling, removing, restoring and recovering of pet
 * packages against a real folder, and checks both the answers and what is left on the disk. The
 * fixture holds the root folder and a clock that its helpers move on, and each test builds its
 * state by calling them in turn. Interrupted work is staged by hand, with the folders or notes it
 * would have left, and then handed to recover(). The last test feeds in thousands of randomly
 * changed documents and checks that nothing gets out of the root.
 */
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "commands/companion/pets/active_package.hpp"
#include "commands/companion/pets/installation.hpp"
#include "commands/companion/pets/installed_packages.hpp"
#include "commands/companion/pets/policy.hpp"
#include "commands/companion/pets/recovery.hpp"
#include "commands/companion/pets/removal.hpp"
#include "commands/companion/pets/update.hpp"
#include "support/disturbed.hpp"
#include "support/made_look.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::pets {
namespace {

using test::MadeLook;

using testing::ElementsAre;

// The player's packages on the disk, as commands change them one after the other
class PackageChanges : public testing::Test {
protected:
    Json install(const MadeLook& made) { return install_from_payload(made.payload(), root, ++now_ms).value(); }
    Json wear(std::string_view segment) { return write_active_pet_selection(segment, root, ++now_ms).value(); }
    Json update(std::string_view from, const MadeLook& to, bool activate = true) {
        return run_pet_package_update(to.update_from(from, activate), root, ++now_ms, {}).value();
    }
    // Removing names its package under "packageSegment" and restoring its archive under
    // "archiveSegment"; the phrase has the same key in both.
    static Json named(std::string_view key, std::string_view segment, std::string_view phrase) {
        return Json::object({{key, segment}, {"confirmationPhrase", phrase}});
    }
    std::vector<std::string> recover() { return recover_pet_package_root(root, ++now_ms).value(); }
    // A missing selection and one that can't be read both come out as "".
    std::string worn() const { return read_active_pet_segment(root).value_or(""); }
    // Shows everything in the root, including folders that begin with a dot and the selection's
    // files, whereas listed() has only what counts as a package. Sorted because a directory is
    // read in no fixed order.
    std::vector<std::string> entries() const {  // by name
        std::vector<std::string> names;
        for (const auto& entry : fs::directory_iterator(root)) names.push_back(entry.path().filename().native());
        std::ranges::sort(names);
        return names;
    }
    std::vector<std::string> listed() const {
        std::vector<std::string> segments;
        const Json list = list_installed_pet_packages(root).value();
        for (const Json& package : list["packages"].items())
            segments.emplace_back(*package["packageSegment"].as_text());
        return segments;
    }

    // The order of these members matters: TMPDIR has to be set before the temporary folder is
    // made, and root is derived from that folder.
    test::Variable in_memory{"TMPDIR", "/dev/shm"};  // thousands of files are flushed
    test::TemporaryFolder folder;
    fs::path root = folder.path() / "companion-pets";
    std::uint64_t now_ms = 1'766'570'000'000;
};

TEST_F(PackageChanges, APackageIsInstalledWholeAndReplacedWhole) {
    // The fixture only names the root and doesn't create it, so nothing installed yet counts as
    // zero and not as an error.
    EXPECT_EQ(list_installed_pet_packages(root).value()["packageCount"], Json(0));
    const Json installed = install({});
    EXPECT_EQ(installed["success"], Json(true));
    EXPECT_EQ(installed["assetUrlByPath"]["images/idle.png"],
              Json("http://tarn-overlay.localhost/companion-pets/mochi@1.0.0/images/idle.png"));

    MadeLook other;
    // The second payload brings a file of its own under the index's name, with "{}" in it. The
    // package must still read as whole afterwards.
    other.files = {{"images/idle.png", test::png_of(2, 2)}, {"tarnivel-install-index.json", "{}"}};
    EXPECT_EQ(install(other)["replacedExistingInstall"], Json(true));
    // No staging or rollback folder may stay behind once the replacement is done.
    EXPECT_THAT(entries(), ElementsAre("mochi@1.0.0"));
    EXPECT_EQ(read_file(root / "mochi@1.0.0/images/idle.png").value(), test::png_of(2, 2));

    const Json package = read_installed_pet_package("mochi@1.0.0", root / "mochi@1.0.0").value();
    EXPECT_EQ(package["missingInstalledAssetCount"], Json(0));
    // manifest.json, the picture and the file with the index's name.
    EXPECT_EQ(package["fileCount"], Json(3));
    EXPECT_EQ(package["assets"][0]["kind"], Json("image"));

    // Even a payload that is no object at all is answered with an error code and doesn't make the
    // call fail.
    EXPECT_EQ(install_from_payload(Json(7), root, now_ms).value()["errors"].to_text(),
              R"(["install_payload_invalid"])");
}

TEST_F(PackageChanges, APackageUnderAnotherNameIsNone) {
    install({});
    // The contents still say mochi, so folder and package disagree. Such a folder is left out of
    // the count, reported as a warning and can't be worn.
    fs::rename(root / "mochi@1.0.0", root / "other@1.0.0");
    const Json list = list_installed_pet_packages(root).value();
    EXPECT_EQ(list["warnings"].to_text(), R"(["installed_package_other@1.0.0_install_directory_mismatch"])");
    EXPECT_EQ(list["packageCount"], Json(0));
    EXPECT_EQ(wear("other@1.0.0")["reason"], Json("active_selection_package_unavailable"));
    // Refused for its form, with another reason than a well-formed name that has no usable
    // package.
    EXPECT_EQ(wear("../x")["reason"], Json("active_selection_package_segment_unsafe"));
}

TEST_F(PackageChanges, TheCompanionWearsWhatThePlayerChose) {
    EXPECT_EQ(get_active_pet_package(root).value()["reason"], Json("active_selection_missing"));
    install({});
    // Spaces around the name are dropped; a name of nothing but spaces takes the selection back,
    // as below.
    EXPECT_EQ(wear(" mochi@1.0.0 ")["readOnly"], Json(false));
    const Json chosen = get_active_pet_package(root).value();
    EXPECT_EQ(chosen["active"], Json(true));
    // wear() was the last to move the clock, so now_ms is still the time it passed on.
    EXPECT_EQ(chosen["selectedAtMs"], Json(now_ms));
    EXPECT_EQ(chosen["package"]["name"], Json("Mochi"));
    EXPECT_EQ(wear("  ")["cleared"], Json(true));
    EXPECT_EQ(get_active_pet_package(root).value()["active"], Json(false));

    // The package is still installed, so the unknown schema alone makes this selection void.
    replace_file(selection_path(root), R"({"schemaVersion": "v0", "packageSegment": "mochi@1.0.0"})").value();
    EXPECT_EQ(get_active_pet_package(root).value()["reason"], Json("active_selection_schema_invalid"));
    EXPECT_EQ(worn(), "");
}

TEST_F(PackageChanges, WhatIsRemovedComesBack) {
    install({});
    wear("mochi@1.0.0");
    // Passes now_ms without moving it on, so the archive's time can be compared with it below, as
    // long as no install() comes in between.
    const auto remove = [&](std::string_view phrase) {
        return uninstall_pet_package(named("packageSegment", "mochi@1.0.0", phrase), root, now_ms).value();
    };
    // The phrase has the package's display name, so "mochi" for "Mochi" is a mismatch, while
    // spaces around the whole phrase do no harm.
    EXPECT_EQ(remove("卸载 mochi 1.0.0")["reason"], Json("uninstall_confirmation_phrase_mismatch"));
    const Json removed = remove(" 卸载 Mochi 1.0.0 ");
    EXPECT_EQ(removed["activeSelectionCleared"], Json(true));
    EXPECT_THAT(listed(), ElementsAre());
    EXPECT_EQ(get_active_pet_package(root).value()["reason"], Json("active_selection_missing"));

    const Json archive = list_archived_pet_packages(root).value()["archives"][0];
    const std::string name(*archive["archiveSegment"].as_text());
    EXPECT_EQ(archive["archivedAtMs"], Json(now_ms));
    EXPECT_EQ(archive["restoreDirectory"], Json("companion-pets/mochi@1.0.0"));
    const Json back = named("archiveSegment", name, "恢复 Mochi 1.0.0");
    // Puts a package where the archive would go back to. The restore is refused and the archive
    // kept, so it works once the folder is out of the way.
    install({});
    EXPECT_EQ(restore_pet_package(back, root).value()["reason"], Json("restore_target_exists"));
    fs::remove_all(root / "mochi@1.0.0");
    EXPECT_EQ(restore_pet_package(back, root).value()["package"]["name"], Json("Mochi"));
    // The archive is used up, which is why a second restore finds none. The selection's files
    // aren't back either: a restored package isn't worn until it's chosen again.
    EXPECT_THAT(entries(), ElementsAre("mochi@1.0.0"));
    EXPECT_EQ(restore_pet_package(back, root).value()["reason"], Json("restore_archive_unavailable"));
}

TEST_F(PackageChanges, WhatCannotBeReadCanBeRemoved) {
    install({});
    wear("mochi@1.0.0");
    // Without its index the package can't be read, so its name and version are unknown. The phrase
    // then uses "Installed pet" and "-" in their place, and the usual phrase is answered with
    // "unavailable", not with a mismatch.
    fs::remove(root / "mochi@1.0.0/tarnivel-install-index.json");
    const auto remove = [&](std::string_view phrase) {
        return uninstall_pet_package(named("packageSegment", "mochi@1.0.0", phrase), root, now_ms).value();
    };
    EXPECT_EQ(remove("卸载 Mochi 1.0.0")["reason"], Json("uninstall_package_unavailable"));
    const Json removed = remove("卸载 Installed pet -");
    EXPECT_EQ(removed["success"], Json(true));
    EXPECT_EQ(removed["activeSelectionCleared"], Json(true));
    EXPECT_EQ(list_installed_pet_packages(root).value()["warnings"], Json::array());
    EXPECT_EQ(remove("卸载 Installed pet -")["reason"], Json("uninstall_package_unavailable")) << "it isn't there";
}

TEST_F(PackageChanges, WhatIsDisabledStaysButIsNotWorn) {
    install({});
    wear("mochi@1.0.0");
    // The default reason is blank, which makes the policy fall back on "local_takedown_policy".
    const auto set_disabled = [&](bool disabled, std::string_view phrase, std::string_view reason = " ") {
        Json payload = named("packageSegment", "mochi@1.0.0", phrase);
        payload.set("disabled", disabled);
        payload.set("reason", reason);
        return apply_pet_package_policy(payload, root, ++now_ms).value();
    };
    // The phrase for enabling doesn't serve for disabling.
    EXPECT_EQ(set_disabled(true, "启用 Mochi 1.0.0")["reason"], Json("policy_confirmation_phrase_mismatch"));
    // A reason of 300 characters is kept, but cut to 240.
    const Json disabled = set_disabled(true, "停用 Mochi 1.0.0", std::string(300, 'x'));
    EXPECT_EQ(disabled["activeSelectionCleared"], Json(true));
    EXPECT_EQ(disabled["package"]["disabledReason"], Json(std::string(240, 'x')));
    EXPECT_EQ(set_disabled(true, "停用 Mochi 1.0.0")["disabledReason"], Json("local_takedown_policy"));
    EXPECT_EQ(wear("mochi@1.0.0")["warnings"].to_text(), R"(["disabled_reason_local_takedown_policy"])");
    EXPECT_EQ(update("mochi@1.0.0", MadeLook::version("1.1.0"))["reason"], Json("update_source_package_disabled"));

    // What can't be trusted disables nothing.
    const fs::path policy = root / "mochi@1.0.0/tarnivel-package-policy.json";
    // Makes the policy name another package than the one it lies in. It then has no effect except
    // a warning, and the package counts as enabled again.
    Json written = read_json(policy).value();
    written.set("packageSegment", "other@1.0.0");
    replace_json(policy, written).value();
    const Json package = read_installed_pet_package("mochi@1.0.0", root / "mochi@1.0.0").value();
    EXPECT_EQ(package["disabled"], Json(false));
    EXPECT_EQ(package["localPolicyWarnings"].to_text(),
              R"(["installed_package_mochi@1.0.0_local_policy_segment_mismatch"])");
    // Enabling deletes the policy even though it didn't apply. The second time there is nothing
    // left to delete, which is a success too, with policyRemoved false.
    EXPECT_EQ(set_disabled(false, "启用 Mochi 1.0.0")["policyRemoved"], Json(true));
    EXPECT_EQ(set_disabled(false, "启用 Mochi 1.0.0")["policyRemoved"], Json(false));
}

TEST_F(PackageChanges, ANewerVersionStandsBesideTheOldOne) {
    install({});
    wear("mochi@1.0.0");
    const Json updated = update("mochi@1.0.0", MadeLook::version("1.1.0"));
    EXPECT_EQ(updated["activePackageSegment"], Json("mochi@1.1.0"));
    EXPECT_EQ(updated["rollbackAvailable"], Json(true));
    EXPECT_EQ(worn(), "mochi@1.1.0");
    // The old version stays, so there is something to roll back to. The selection is kept in two
    // files, one a copy.
    EXPECT_THAT(entries(), ElementsAre("mochi@1.0.0", "mochi@1.1.0", "tarnivel-active-pet-package.copy.json",
                                       "tarnivel-active-pet-package.json"));

    // Installed beside the others, but what is worn stays as it is.
    EXPECT_EQ(update("mochi@1.1.0", MadeLook::version("1.2.0"), false)["activated"], Json(false));
    EXPECT_EQ(worn(), "mochi@1.1.0");

    MadeLook other = MadeLook::version("2.0.0");
    other.manifest.set("id", "other");
    // A successful update has no reason and would show here as "", so it can't pass for one of the
    // refusals.
    const auto reason = [&](std::string_view from, const MadeLook& to) {
        return std::string(update(from, to)["reason"].as_text().value_or(""));
    };
    EXPECT_EQ(reason("mochi@1.0.0", {}), "update_same_version_not_allowed");
    EXPECT_EQ(reason("mochi@0.1.0", {}), "update_source_package_unavailable");
    EXPECT_EQ(reason("mochi@1.0.0", other), "update_package_id_mismatch");
    // 1.0.0 is installed as well, but the reason given is that it isn't newer than 1.1.0. In the
    // next case "+build" doesn't make a version newer either.
    EXPECT_EQ(reason("mochi@1.1.0", {}), "update_candidate_version_not_newer");
    EXPECT_EQ(reason("mochi@1.1.0", MadeLook::version("1.1.0+build")), "update_candidate_version_not_newer");
    // From 1.0.0 this would be a step up, but 1.1.0 is already there from the first update, and an
    // update doesn't replace a package.
    EXPECT_EQ(reason("mochi@1.0.0", MadeLook::version("1.1.0")), "update_candidate_already_installed");
    // Names with a leading dot belong to the folders used while working, never to a package to
    // update from.
    EXPECT_EQ(reason(".removed-a@1-7", {}), "update_source_package_segment_unsafe");
}

// Each moment at which an installation may have been cut short
TEST_F(PackageChanges, TheNextChangeTidiesUpAfterAnInstallation) {
    install({});
    const fs::path package = root / "mochi@1.0.0";
    // Cut short while the files were being written: the staging folder is incomplete and is thrown
    // away.
    fs::create_directories(root / ".installing-mochi@1.0.0-5/images");
    EXPECT_THAT(recover(), ElementsAre("recovered_incomplete_staging_.installing-mochi@1.0.0-5"));

    // Cut short after the old package was moved aside and before the new one took its place, so
    // the old one is moved back.
    fs::rename(package, root / ".rollback-mochi@1.0.0-5");
    EXPECT_THAT(recover(), ElementsAre("restored_interrupted_rollback_mochi@1.0.0"));

    // Here both exist, so the new package had already taken its place and only the old one's
    // deletion was missing.
    fs::copy(package, root / ".rollback-mochi@1.0.0-5", fs::copy_options::recursive);
    EXPECT_THAT(recover(), ElementsAre("removed_committed_rollback_.rollback-mochi@1.0.0-5"));

    // None of these has the full form of a working folder: the first lacks the number at the end,
    // the second has a space in its name, the third an unknown beginning. Recovery leaves them
    // alone.
    for (const char* foreign : {".installing-mochi@1.0.0", ".installing-a b@1-5", ".other"})
        fs::create_directories(root / foreign);
    EXPECT_THAT(recover(), ElementsAre());
    EXPECT_THAT(entries(), ElementsAre(".installing-a b@1-5", ".installing-mochi@1.0.0", ".other", "mochi@1.0.0"));
}

TEST_F(PackageChanges, TheNextChangeEndsAnUpdateOrTakesItBack) {
    install({});
    wear("mochi@1.0.0");
    // Writes the note that an update keeps while it runs. What recovery does with it depends on
    // whether the candidate is installed and whether it's the one worn.
    const auto cut_short = [&](std::string_view previous) {
        replace_json(update_transaction_path(root), Json::object({{"schemaVersion", update_schema},
                                                                  {"candidatePackageSegment", "mochi@1.1.0"},
                                                                  {"previousActivePackageSegment", previous}}))
            .value();
    };
    install(MadeLook::version("1.1.0"));
    cut_short("mochi@1.0.0");
    EXPECT_THAT(recover(), ElementsAre("rolled_back_interrupted_pet_update_mochi@1.1.0"));
    EXPECT_THAT(listed(), ElementsAre("mochi@1.0.0"));

    // The candidate is gone by now and nothing was worn before, so recovery has no package to
    // remove and nothing to report, but it does clear the selection.
    cut_short("");
    EXPECT_THAT(recover(), ElementsAre());
    EXPECT_EQ(worn(), "") << "as before the update";

    // With the candidate installed and worn the update had done its work. Both versions stay and
    // only the note is deleted.
    install(MadeLook::version("1.1.0"));
    wear("mochi@1.1.0");
    cut_short("mochi@1.0.0");
    EXPECT_THAT(recover(), ElementsAre("recovered_committed_pet_update_mochi@1.1.0"));
    EXPECT_THAT(listed(), testing::UnorderedElementsAre("mochi@1.0.0", "mochi@1.1.0"));
    EXPECT_FALSE(fs::exists(update_transaction_path(root)));

    // A note with an unknown schema is not treated as damage: recovery fails and leaves it where
    // it is. The function is called directly because recover() would throw on the error.
    replace_file(update_transaction_path(root), R"({"schemaVersion": "v0"})").value();
    EXPECT_EQ(recover_pet_package_root(root, 1).error().message(), "companion_pet_update_transaction_schema_invalid");
    EXPECT_TRUE(fs::exists(update_transaction_path(root)));
}

TEST_F(PackageChanges, ADamagedNoteOfAnUpdateHoldsNothingUp) {
    install({});
    // The schema is right, so it's the candidate's name, leading out of the root, that makes this
    // one count as damaged.
    const std::string foreign =
        Json::object({{"schemaVersion", update_schema}, {"candidatePackageSegment", "../x"}}).to_text();
    for (const std::string& damaged : {std::string(), std::string(40, '\0'), std::string("[7]"), foreign}) {
        replace_file(update_transaction_path(root), damaged).value();
        EXPECT_THAT(recover(), ElementsAre("put_aside_damaged_pet_update_transaction")) << damaged;
        // The note was moved out of the way the first time, so the next recovery has nothing to
        // say.
        EXPECT_THAT(recover(), ElementsAre());
        EXPECT_THAT(listed(), ElementsAre("mochi@1.0.0"));
    }
}

// Payloads, policies and index files as a hostile hand may write them
TEST_F(PackageChanges, NothingThatComesInHarmsAnything) {
    // A fixed seed, so each run draws the same sequence and a failure can be repeated.
    std::minstd_rand chance(7);
    install({});
    const fs::path package = root / "mochi@1.0.0";
    const Json index = read_json(package / "tarnivel-install-index.json").value();
    const Json policy =
        parsed(R"({"packageSegment": "mochi@1.0.0", "disabled": true, "confirmationPhrase": "停用 Mochi 1.0.0"})");
    // Applied once unchanged, so that a properly written policy can be read back and serve as the
    // pattern for the damaged ones.
    apply_pet_package_policy(policy, root, now_ms).value();
    const Json written_policy = read_json(package / "tarnivel-package-policy.json").value();
    // Takes its document by value, so each round starts from the intact one and changes don't pile
    // up.
    const auto changed = [&](Json document) {
        disturb(document, chance);
        return document;
    };
    const WriteOptions quickly{.flushes = false};
    std::size_t installed = 0;
    for (int round = 0; round < 10'000; ++round) {
        ++now_ms;
        if (round % 2 == 0) {
            const auto answer = install_from_payload(changed(MadeLook::version("1.1.0").payload()), root, now_ms);
            // Adds one for each success. Without the check after the loop, the test would also
            // pass if every payload were turned away at the door.
            installed += answer && (*answer)["success"] == Json(true);
        } else if (round % 4 == 1) {
            // Damage on the disk itself: the listing has to cope with it, and value() would throw
            // if it failed as a whole.
            replace_json(package / "tarnivel-install-index.json", changed(index), quickly).value();
            replace_json(package / "tarnivel-package-policy.json", changed(written_policy), quickly).value();
            static_cast<void>(list_installed_pet_packages(root).value());
        } else {
            // Refusals and errors are both fine here, so the results are dropped; what counts is
            // that nothing throws or crashes and what the folder looks like at the end.
            static_cast<void>(apply_pet_package_policy(changed(policy), root, now_ms));
            static_cast<void>(run_pet_package_update(changed(MadeLook::version("1.1.0").update_from("mochi@1.0.0")),
                                                     root, now_ms, {}));
        }
    }
    EXPECT_GT(installed, 0);
    std::vector<std::string> beside;
    for (const auto& entry : fs::directory_iterator(folder.path())) beside.push_back(entry.path().filename().native());
    // A path that led out of the root would have left something beside it.
    EXPECT_THAT(beside, ElementsAre("companion-pets"));
    EXPECT_NO_THROW(recover());
}

}
}
