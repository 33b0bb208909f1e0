/*
 * Builds the JSON documents that install or update a pet package, with sizes, hashes and Base64
 * that match the contents. The manifest and the file map are the whole state. Both payloads are
 * worked out from them at the call, so a test changes these first and then asks for the document.
 */
#pragma once
#include <map>
#include <string>
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "support/parsed.hpp"

namespace tarnivel::test {

// The first bytes of a PNG of this size, as far as anybody reads them who doesn't draw it
inline std::string png_of(std::uint32_t width, std::uint32_t height) {
    // The length is given because the literal holds zero bytes, at the first of which a plain C
    // string would end.
    std::string png("\x89PNG\r\n\x1a\n\0\0\0\rIHDR", 16);
    // Highest byte first, as PNG has it: a width of 300 becomes 0, 0, 1, 44.
    for (const std::uint32_t side : {width, height})
        for (const int shift : {24, 16, 8, 0}) png += static_cast<char>(side >> shift & 0xff);
    // Depth 8, colour type 6 (RGBA) and three zeros complete the header's fields; the checksum is
    // left off.
    return png + std::string("\x08\6\0\0\0", 5);
}

// A look as a page hands it over
struct MadeLook {
    Json manifest = parsed(R"({"id": "Mochi", "name": "Mochi", "version": "1.0.0", "permissions": {},
                               "assets": [{"id": "idle", "kind": "Image", "path": "images/idle.png"}]})");
    std::map<std::string, std::string> files{{"images/idle.png", png_of(1, 1)}};

    static MadeLook version(std::string_view version) {
        MadeLook made;
        made.manifest.set("version", version);
        // The version's text after the image bytes gives each version's picture a size or hash of
        // its own.
        made.files["images/idle.png"] = png_of(1, 1) + std::string(version);
        return made;
    }

    Json payload() const {
        // The listed file is written from the same manifest that goes in below, so the two agree.
        Json list = Json::array({file("manifest.json", manifest.to_pretty_text())});
        for (const auto& [path, content] : files) list.push(file(path, content));
        return Json::object({{"schemaVersion", "tarnivel_pet_package_native_install_payload_v1"},
                             {"manifest", manifest},
                             {"confirmationPhrase", phrase("安装")},
                             {"files", std::move(list)}});
    }
    Json update_from(std::string_view segment, bool activate = true) const {
        const std::string_view older = segment.substr(segment.find('@') + 1);
        const std::string_view version = *manifest["version"].as_text();
        return Json::object({{"schemaVersion", "tarnivel_pet_package_update_payload_v1"},
                             {"sourcePackageSegment", segment},
                             {"confirmationPhrase", fmt::format("更新 Mochi {} -> {}", older, version)},
                             {"activate", activate},
                             {"installPayload", payload()}});
    }
    // The manifest's version must be text, as the result is dereferenced unchecked.
    std::string phrase(std::string_view action) const {
        return fmt::format("{} Mochi {}", action, *manifest["version"].as_text());
    }
    static Json file(std::string_view path, std::string_view content) {
        return Json::object({{"sourcePath", path},
                             {"sizeBytes", content.size()},
                             {"sha256", sha256_hex(content)},
                             {"base64", to_base64(content)},
                             {"manifest", path == "manifest.json"},
                             {"asset", path != "manifest.json"}});
    }
};

}
