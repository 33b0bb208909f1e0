/*
 * Builds a publishable component in memory and gives each test its own folders to install it into.
 * A Release makes the files, derives the signed list from them and packs the ZIP, so an untouched
 * one is consistent and a test spoils just the part it is about. The fixture writes that ZIP to
 * disk, runs the real installer on it and reads the result back from the pointer file and the
 * version folders. Places and clock are shared by all calls within one test, so installs build on
 * each other.
 */
#pragma once
#include <gtest/gtest.h>
#include <filesystem>
#include <map>
#include <set>
#include <string>
#include "base/core/atomic_file.hpp"
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"
#include "base/core/zip_writer.hpp"
#include "services/updates/component_updater/installation.hpp"
#include "services/updates/component_updater/lookup.hpp"
#include "services/updates/component_updater/manifest.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::updates {

// One version of the component as its makers publish it.
struct Release {
    std::map<std::string, std::string> files;
    ComponentManifest manifest;
    std::string archive;

    explicit Release(std::string version, const std::string& tree = "tree") {
        // The tree digest is made from a label and the version, not from the files.
        // Release("1.1.0", "other") therefore has the same program as Release("1.1.0") but another
        // digest and another marker. It has to be computed before the version is moved into the
        // manifest below.
        const std::string tree_sha256 = sha256_hex(tree + version);
        files = {{"ostrel.exe", "program " + version}, {"component.json", marker(version, tree_sha256)},
                 {"ostrel_config.json", "{}"},         {"models/minion_hp_best.onnx", "1"},
                 {"models/hero_hp_best.onnx", "2"},    {"models/minimap_champions_best.onnx", "3"}};
        manifest = {.schema_version = "tarnivel_component_update_v1",
                    .component = "ostrel",
                    .channel = "beta",
                    .target = "windows-x86_64",
                    .version = std::move(version),
                    .minimum_client_version = "1.0.0",
                    .published_at = "2026-12-20",
                    .notes = "notes",
                    .fallback_installer_url = "https://updates.test/full.exe",
                    .archive = {.url = "https://updates.test/ostrel.zip", .signature = "signature"},
                    .payload = {.tree_sha256 = tree_sha256, .entrypoint = "ostrel.exe"}};
        // The map hands out its paths sorted, which fixes the positions in both lists: 0
        // component.json, 1 to 3 the hero, minimap and minion models, 4 ostrel.exe, 5
        // ostrel_config.json. Tests that spoil files by index depend on this.
        for (const auto& [path, content] : files) {
            manifest.payload.files.push_back({path, content.size(), sha256_hex(content)});
            manifest.payload.required_files.push_back(path);
            manifest.payload.unpacked_size += content.size();
        }
        manifest.payload.file_count = files.size();
        // Packing comes last, because assigning the manifest would wipe the archive size and
        // digest that it fills in.
        pack(files);
    }

    static std::string marker(std::string_view version, std::string_view tree) {
        return Json::object({{"schema_version", "tarnivel_component_marker_v1"},
                             {"component", "ostrel"},
                             {"version", version},
                             {"tree_sha256", tree}})
            .to_text();
    }

    // Renews the archive with its size and digest, but leaves the signed file list alone. Given
    // content other than files, it makes a ZIP that disagrees with its manifest.
    void pack(const std::map<std::string, std::string>& content) {
        ZipWriter writer;
        for (const auto& [path, data] : content) writer.add(path, data).value();
        archive = writer.finish().value();
        manifest.archive.size = archive.size();
        manifest.archive.sha256 = sha256_hex(archive);
    }

    // Writes the manifest as it stands now, so changes made to it after construction show in the
    // text.
    std::string manifest_json() const {
        const ComponentManifest& m = manifest;
        Json list;
        for (const ComponentFile& file : m.payload.files)
            list.push(Json::object({{"path", file.path}, {"size", file.size}, {"sha256", file.sha256}}));
        return Json::object({{"schema_version", m.schema_version},
                             {"component", m.component},
                             {"channel", m.channel},
                             {"target", m.target},
                             {"version", m.version},
                             {"minimum_client_version", m.minimum_client_version},
                             {"published_at", m.published_at},
                             {"notes", m.notes},
                             {"fallback_installer_url", m.fallback_installer_url},
                             {"archive", Json::object({{"url", m.archive.url},
                                                       {"size", m.archive.size},
                                                       {"sha256", m.archive.sha256},
                                                       {"signature", m.archive.signature}})},
                             {"payload", Json::object({{"tree_sha256", m.payload.tree_sha256},
                                                       {"unpacked_size", m.payload.unpacked_size},
                                                       {"file_count", m.payload.file_count},
                                                       {"entrypoint", m.payload.entrypoint},
                                                       {"required_files", m.payload.required_files},
                                                       {"files", list}})}})
            .to_text();
    }
};

// An empty folder for the installed component and one for the copy that came with the program.
class ComponentTest : public testing::Test {
protected:
    // Each install overwrites the same archive.zip, which lies outside the component root and so
    // is not counted among its entries.
    Result<ComponentInstallResult> install(const Release& release) {
        EXPECT_TRUE(replace_file(folder / "archive.zip", release.archive));
        return install_component_version(places.root, folder / "archive.zip", release.manifest, clock);
    }
    // The versions in the pointer: "current previous failed", "-" where there is none.
    std::string active() {
        // A pointer that is missing and one that cannot be read look the same here.
        const auto state = read_active_component_state(places.root);
        if (!state) return "no pointer";
        const auto version = [](const auto& reference) { return reference ? reference->version : "-"; };
        return version(state->current) + " " + version(state->previous) + " " + version(state->failed);
    }
    // The folders under versions/.
    std::set<std::string> installed() {
        std::set<std::string> names;
        // Hidden names are listed too, so a staging folder left behind shows up. The iterator
        // throws if versions/ does not exist.
        for (const auto& entry : fs::directory_iterator(places.root / "versions"))
            names.insert(entry.path().filename().string());
        return names;
    }

    // Declared first because folder and places are built from it, and so that it is destroyed
    // after them.
    const test::TemporaryFolder temporary;
    const fs::path folder = temporary.path();
    ComponentPlaces places{folder / "components/ostrel", folder / "shipped"};
    // Moves only when a test moves it, which makes install times exact.
    ManualClock clock;
};

}
