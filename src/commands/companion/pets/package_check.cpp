/*
 * Checks an install payload and turns it into a CheckedPackage with decoded files. The steps of
 * PackageCheck::run() share the package they fill and a list of error codes, and a fault in one
 * step doesn't keep the next from running, so a caller can get several codes at once. Only a
 * payload without a single code yields a package. The order counts: the manifest's texts give the
 * names, the names give the expected places, and assets can be matched once the files are decoded.
 */
#include "commands/companion/pets/package_check.hpp"
#include <fmt/format.h>
#include <set>
#include "base/core/codecs.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "commands/companion/pets/package_names.hpp"
#include "commands/companion/pets/pictures.hpp"

namespace tarnivel::pets {

namespace {

constexpr std::string_view install_payload_schema = "tarnivel_pet_package_native_install_payload_v1";
constexpr std::size_t most_files = 240;
constexpr std::uint64_t largest_file = 16 << 20, largest_package = 64 << 20;
// Each list of looks has all that their manifests say in it, several times over.
constexpr std::uint64_t largest_manifest = 1 << 20;
constexpr std::size_t most_assets = most_files;
constexpr std::uint64_t most_points = 1 << 24;           // of a picture: they take 64 MB as soon as it is shown
constexpr std::uint64_t most_moving_points = 600 * 920;  // the largest figure, at the largest size of the interface
constexpr std::size_t most_scans = 16;                   // usual encoders make ten, the most thorough ones these
constexpr std::size_t sha256_digits = 64;
constexpr std::string_view manifest_name = "manifest.json";

// A still picture of 1000 by 1000 points is within its limit, while a moving one of that size goes
// beyond the 552,000 points allowed.
bool takes_too_much(const Picture& picture) {
    return picture.points > (picture.moves ? most_moving_points : most_points) || picture.scans > most_scans;
}

// A permission may be written in several ways: a text that counts as switched on, true, or a
// number such as 1 grants it; false, 0 and a missing one don't.
bool is_granted(const Json& permission) {
    if (const auto text = permission.as_text()) return is_switched_on(*text);
    return permission.as_bool().value_or(permission.as_i64().value_or(0) != 0);
}

class PackageCheck {
public:
    explicit PackageCheck(const InstallPayload& payload) : payload_(payload), manifest_(payload.manifest) {}

    std::expected<CheckedPackage, std::vector<std::string>> run() {
        check_manifest();
        name_package();
        check_targets();
        check_assets();
        check_files();
        match_assets();
        if (!errors_.empty()) return std::unexpected(std::move(errors_));
        return std::move(package_);
    }

private:
    // Only notes the code; it is the return in front of a call that leaves the current step. With
    // asset_{}_must_be_object and 2 it adds install_payload_asset_2_must_be_object.
    template <class... A>
    void refuse(fmt::format_string<A...> code, A&&... parts) {
        errors_.push_back("install_payload_" + fmt::format(code, std::forward<A>(parts)...));
    }

    void check_manifest() {
        if (payload_.schema_version != install_payload_schema) refuse("schema_version_invalid");
        if (!manifest_.is_object()) refuse("manifest_must_be_object");
        package_.id = manifest_text(manifest_["id"], 96);
        package_.name = manifest_text(manifest_["name"], 160);
        package_.version = manifest_text(manifest_["version"], 80);
        for (const auto& [key, text] : {std::pair("id", &package_.id), std::pair("name", &package_.name),
                                        std::pair("version", &package_.version)})
            if (text->empty()) refuse("manifest_missing_{}", key);
        const Json& permissions = manifest_["permissions"];
        // A manifest has to state its permissions: leaving them out isn't taken as asking for
        // none.
        if (!permissions.is_object()) return refuse("manifest_permissions_missing");
        for (const char* permission : {"network", "filesystem", "shell"})
            if (is_granted(permissions[permission])) refuse("manifest_permission_{}_not_allowed", permission);
    }

    // The segment becomes the folder's name and holds both id and version, so an installation
    // takes the place of the same version only. For Mimi in version 1.0.0 the phrase is 安装 Mimi
    // 1.0.0.
    void name_package() {
        package_.segment = fmt::format("{}@{}", package_segment_part(package_.id, "pet"),
                                       package_segment_part(package_.version, "0.0.0"));
        package_.display_name = package_.name.empty() ? package_.id : package_.name;
        package_.confirmation_phrase = fmt::format("安装 {} {}", package_.display_name, package_.version);
    }

    void check_targets() {
        if (!is_safe_pet_package_segment(package_.segment)) refuse("manifest_id_unsafe");
        // The phrase must match exactly. The two places below may be left out of the payload, but
        // when given they must be the ones worked out here.
        if (payload_.confirmation_phrase != package_.confirmation_phrase) refuse("confirmation_phrase_mismatch");
        const auto differs = [](const std::optional<std::string>& given, const std::string& expected) {
            return given && normalize_package_path(*given) != expected;
        };
        if (differs(payload_.install_directory, install_directory(package_.segment)))
            refuse("install_directory_mismatch");
        if (differs(payload_.manifest_target_path, manifest_target_path(package_.segment)))
            refuse("manifest_target_path_mismatch");
    }

    void check_assets() {
        const auto assets = manifest_["assets"].items();
        if (assets.empty()) return refuse("manifest_assets_missing");
        // Returns before the loop, so an overlong list doesn't add codes for its entries.
        if (assets.size() > most_assets) return refuse("asset_count_exceeded");
        for (std::size_t index = 0; index < assets.size(); ++index) {
            const Json& asset = assets[index];
            if (!asset.is_object()) {
                refuse("asset_{}_must_be_object", index);
                continue;
            }
            std::string path = normalize_package_path(manifest_text(asset["path"], 320));
            if (!is_safe_package_path(path)) {
                refuse("asset_{}_unsafe_path", path.empty() ? std::to_string(index) : path);
                continue;
            }
            std::string sha256 = asset_sha256(asset);
            if (!sha256.empty() && !is_lower_hex(sha256, sha256_digits)) refuse("asset_{}_invalid_sha256", path);
            // Filled in step with package_.assets, as match_assets() uses one index for both.
            // Entries passed over above go into neither, and an invalid digest is still added to
            // keep the positions equal.
            expected_sha256_.push_back(std::move(sha256));
            const auto text = [&](const char* key, std::size_t characters) {
                // Keeps a missing key apart from one with an empty text.
                return asset.contains(key) ? std::optional(manifest_text(asset[key], characters)) : std::nullopt;
            };
            package_.assets.push_back({text("id", 96), text("kind", 40).transform(ascii_lower), std::move(path)});
        }
    }

    void check_files() {
        if (payload_.files.empty()) refuse("files_missing");
        if (payload_.files.size() > most_files) refuse("file_count_exceeded");
        for (const InstallFile& file : payload_.files) check_file(file);
        // The sum is of the stated sizes. check_file() compares each with the decoded content, so
        // understating them doesn't get a package through.
        if (package_.total_bytes > largest_package) refuse("total_bytes_exceeded");
        // A manifest.json that can't be parsed or differs gives two codes, its own and the one for
        // not being confirmed. One that check_file() turned away before reading its content counts
        // as missing.
        if (!has_manifest_)
            refuse("manifest_json_entry_required");
        else if (!manifest_confirmed_)
            refuse("manifest_json_not_confirmed");
    }

    void check_file(const InstallFile& file) {
        std::string path = normalize_package_path(file.path);
        // Nor a folder in its place: the policy couldn't be written any more.
        if (!is_safe_package_path(path) || ascii_equal(split(path, '/').front(), policy_file_name))
            return refuse("file_{}_unsafe_path", path.empty() ? "unknown" : path);
        // Compared after normalizing, so two spellings of one path count as duplicates; when
        // written, the second would replace the first.
        if (!seen_.insert(path).second) return refuse("file_{}_duplicate_path", path);
        if (file.size > (path == manifest_name ? largest_manifest : largest_file)) refuse("file_{}_too_large", path);
        // Stated sizes that wrapped around would look like a small package, so the sum stops at
        // its largest value.
        package_.total_bytes = saturating_sum(package_.total_bytes, file.size);
        const std::string expected = ascii_lower(trim(file.sha256));
        if (!is_lower_hex(expected, sha256_digits)) refuse("file_{}_invalid_sha256", path);

        auto content = from_base64(trim(file.base64));
        if (!content) return refuse("file_{}_base64_invalid", path);
        const auto picture = read_picture(*content);
        if (picture && takes_too_much(*picture)) refuse("file_{}_too_large", path);
        if (content->size() != file.size) refuse("file_{}_size_mismatch", path);
        std::string sha256 = sha256_hex(*content);
        if (sha256 != expected) refuse("file_{}_sha256_mismatch", path);
        // Has to come before the next statement, which moves the path and the content away.
        if (path == manifest_name) check_manifest_file(*content);
        package_.files.push_back({std::move(path), std::move(sha256), std::move(*content), picture.has_value(),
                                  file.is_manifest, file.is_asset});
    }

    // A page writes 1 where the file may have 1.0.
    void check_manifest_file(std::string_view content) {
        has_manifest_ = true;
        const auto written = parse_json(content);
        if (!written)
            refuse("manifest_json_invalid");
        else if (!json_values_equivalent(*written, manifest_))
            refuse("manifest_json_mismatch");
        else
            manifest_confirmed_ = true;
    }

    // When this adds no code, each asset has a file that is a picture, and installed_assets()
    // relies on finding it. A digest in the manifest is optional and compared only when given.
    void match_assets() {
        for (std::size_t index = 0; index < package_.assets.size(); ++index) {
            const CheckedAsset& asset = package_.assets[index];
            const CheckedFile* file = package_.find_file(asset.path);
            const std::string& expected = expected_sha256_[index];
            if (!file)
                refuse("asset_{}_file_missing", asset.path);
            else if (!expected.empty() && expected != file->sha256)
                refuse("asset_{}_sha256_mismatch", asset.path);
            else if (!file->is_picture)  // what a drawing takes of the machine, nobody knows before it is drawn
                refuse("asset_{}_not_a_picture", asset.path);
        }
    }

    const InstallPayload& payload_;
    const Json& manifest_;
    CheckedPackage package_;
    std::vector<std::string> errors_;
    std::vector<std::string> expected_sha256_;  // of the assets
    std::set<std::string> seen_;
    bool has_manifest_ = false, manifest_confirmed_ = false;
};

}

// Compares exactly, so the path has to be normalized as those of the files are. The pointer leads
// into files and holds only until they change; null means that there is no such file.
const CheckedFile* CheckedPackage::find_file(std::string_view path) const {
    const auto found = std::ranges::find(files, path, &CheckedFile::path);
    return found == files.end() ? nullptr : &*found;
}

std::expected<CheckedPackage, std::vector<std::string>> validate_pet_install_payload(const InstallPayload& payload) {
    return PackageCheck(payload).run();
}

}
