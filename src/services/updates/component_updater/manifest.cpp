#include "services/updates/component_updater/manifest.hpp"
#include <algorithm>
#include <array>
#include <limits>
#include <set>
#include "base/core/atomic_file.hpp"
#include "base/core/record_reader.hpp"
#include "base/core/text.hpp"
#include "base/core/urls.hpp"
#include "base/core/versions.hpp"
#include "services/updates/component_updater/origin.hpp"

namespace tarnivel::updates {

namespace {

constexpr std::string_view manifest_schema = "tarnivel_component_update_v1";
constexpr std::string_view marker_schema = "tarnivel_component_marker_v1";
constexpr std::string_view active_schema = "tarnivel_component_active_v1";
constexpr std::string_view component_target = "windows-x86_64";
constexpr std::uint64_t largest_archive = 1ull << 30;
constexpr std::uint64_t most_files = 20'000;
constexpr std::array<std::string_view, 6> always_required = {
    component_executable,         "component.json",           "ostrel_config.json",
    "models/minion_hp_best.onnx", "models/hero_hp_best.onnx", "models/minimap_champions_best.onnx"};

Result<Json> parse_record(std::string_view text) { return parse_json(text, {.refuse_equal_keys = true}); }

Result<ComponentArchive> read_archive(const Json& record) {
    RecordReader read(record);
    ComponentArchive archive{.url = read.text("url"),
                             .size = read.u64("size"),
                             .sha256 = read.text("sha256"),
                             .signature = read.text("signature")};
    TRY(read.result());
    return archive;
}

Result<ComponentFile> read_file_record(const Json& record) {
    RecordReader read(record);
    ComponentFile file{.path = read.text("path"), .size = read.u64("size"), .sha256 = read.text("sha256")};
    TRY(read.result());
    return file;
}

Result<ComponentPayload> read_payload(const Json& record) {
    RecordReader read(record);
    ComponentPayload payload{.tree_sha256 = read.text("tree_sha256"),
                             .unpacked_size = read.u64("unpacked_size"),
                             .file_count = read.u64("file_count"),
                             .entrypoint = read.text("entrypoint"),
                             .required_files = read.texts("required_files")};
    const Json& files = read.value("files");
    if (!files.is_array()) read.refuse("files");
    TRY(read.result());
    payload.files.reserve(files.size());
    for (const Json& file : files.items()) payload.files.push_back(TRY(read_file_record(file)));
    return payload;
}

bool is_hexadecimal(char c) { return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'f') || (c >= 'A' && c <= 'F'); }

Result<> check_digest_form(std::string_view label, std::string_view digest) {
    if (digest.size() == 64 && std::ranges::all_of(digest, is_hexadecimal)) return {};
    return fail(fmt::format("{} is not a SHA-256 digest", label));
}

Result<> check_versions(const ComponentManifest& manifest, std::string_view channel, std::string_view program_version) {
    const SemanticVersion version =
        TRY(parse_version("component manifest version is not valid SemVer", manifest.version));
    const SemanticVersion minimum =
        TRY(parse_version("component minimum client version is not valid SemVer", manifest.minimum_client_version));
    const SemanticVersion program = TRY(parse_version("packaged client version is not valid SemVer", program_version));
    if (program < minimum) return fail("component requires a newer client bootstrap");
    if (channel == "beta" && version.pre_release.empty())
        return fail("beta component version must retain beta prerelease identity");
    return {};
}

Result<> check_sizes(const ComponentManifest& manifest) {
    const ComponentPayload& payload = manifest.payload;
    TRY(check_digest_form("archive sha256", manifest.archive.sha256));
    TRY(check_digest_form("payload tree sha256", payload.tree_sha256));
    if (manifest.archive.size == 0 || manifest.archive.size > largest_archive)
        return fail("component archive size is outside allowed bounds");
    if (payload.unpacked_size == 0 || payload.unpacked_size > largest_component || payload.file_count == 0 ||
        payload.file_count > most_files || payload.file_count != payload.files.size())
        return fail("component payload size or file count is outside allowed bounds");
    if (payload.entrypoint != component_executable) return fail("component entrypoint mismatch");
    return {};
}

Result<> check_urls(const ComponentManifest& manifest, std::string_view manifest_url) {
    const Url origin = TRY(in("component endpoint URL", Url::parse(manifest_url)));
    const Url archive = TRY(in("component archive URL", Url::parse(manifest.archive.url)));
    const Url fallback = TRY(in("component fallback installer URL", Url::parse(manifest.fallback_installer_url)));
    TRY(ensure_component_url_origin(fallback, &origin));
    return ensure_component_url_origin(archive, &origin);
}

Result<> check_files(const ComponentPayload& payload) {
    for (std::string_view name : always_required)
        if (std::ranges::find(payload.required_files, name) == payload.required_files.end())
            return fail("component required file list is incomplete");

    std::set<std::string_view> paths;
    std::set<std::string> lowered_paths;
    std::uint64_t total = 0;
    for (const ComponentFile& file : payload.files) {
        TRY(safe_component_path(file.path));
        TRY(check_digest_form("component file sha256", file.sha256));
        if (!paths.insert(file.path).second) return fail("component manifest contains duplicate files");
        if (!lowered_paths.insert(ascii_lower(file.path)).second)
            return fail("component manifest contains case-colliding files");
        if (file.size > std::numeric_limits<std::uint64_t>::max() - total)
            return fail("component payload size overflow");
        total += file.size;
    }
    if (total != payload.unpacked_size) return fail("component payload byte count mismatch");
    for (const std::string& name : payload.required_files)
        if (!paths.contains(name)) return fail("component required file is not in the signed file inventory");
    return {};
}

// Times beyond 64 bits, which only a broken clock has written, are held as the latest one: both lie in the future.
std::uint64_t read_milliseconds(RecordReader& read, std::string_view name) {
    const Json& value = read.value(name);
    if (auto number = value.as_u64()) return *number;
    constexpr double beyond_64_bits = 0x1p64, beyond_128_bits = 0x1p128;
    const double number = value.as_f64().value_or(-1);
    if (!(number >= beyond_64_bits && number <= beyond_128_bits)) read.refuse(name);
    return std::numeric_limits<std::uint64_t>::max();
}

Result<std::optional<InstalledComponentRef>> read_reference(const Json& record) {
    if (record.is_null()) return std::nullopt;
    RecordReader read(record);
    InstalledComponentRef reference{.version = read.text("version"),
                                    .tree_sha256 = read.text("tree_sha256"),
                                    .relative_dir = read.text("relative_dir"),
                                    .installed_at_ms = read_milliseconds(read, "installed_at_ms")};
    TRY(read.result());
    return reference;
}

Result<ActiveComponentState> read_state(const fs::path& path) {
    const Json record = TRY(parse_record(TRY(read_file(path))));
    if (record["schema_version"].as_text() != active_schema) return fail("unknown schema");
    ActiveComponentState state;
    state.current = TRY(read_reference(record["current"]));
    state.previous = TRY(read_reference(record["previous"]));
    state.failed = TRY(read_reference(record["failed"]));
    return state;
}

Result<ComponentMarker> read_marker(const fs::path& path) {
    const Json record = TRY(parse_record(TRY(read_file(path))));
    RecordReader read(record);
    const bool ours = read.text("schema_version") == marker_schema && read.text("component") == component_id;
    ComponentMarker marker{.version = read.text("version"), .tree_sha256 = read.text("tree_sha256")};
    TRY(read.result());
    if (!ours) return fail("another marker");
    return marker;
}

}

Result<ComponentManifest> read_component_manifest(std::string_view json) {
    const Json record = TRY(parse_record(json));
    RecordReader read(record);
    ComponentManifest manifest{
        .schema_version = read.text("schema_version"),
        .component = read.text("component"),
        .channel = read.text("channel"),
        .target = read.text("target"),
        .version = read.text("version"),
        .minimum_client_version = read.text("minimum_client_version"),
        .published_at = read.text("published_at"),
        .notes = read.text("notes"),
        .fallback_installer_url = read.text("fallback_installer_url"),
    };
    const Json& archive = read.value("archive");
    const Json& payload = read.value("payload");
    TRY(read.result());
    manifest.archive = TRY(read_archive(archive));
    manifest.payload = TRY(read_payload(payload));
    return manifest;
}

Result<> validate_component_manifest(const ComponentManifest& manifest, const ComponentUpdateConfig& config,
                                     std::string_view program_version) {
    if (manifest.schema_version != manifest_schema || manifest.component != component_id ||
        manifest.channel != config.channel || manifest.target != component_target)
        return fail("component manifest identity mismatch");
    TRY(check_versions(manifest, config.channel, program_version));
    TRY(check_sizes(manifest));
    TRY(check_urls(manifest, config.manifest_url));
    if (trim(manifest.archive.signature).empty()) return fail("component archive signature is empty");
    return check_files(manifest.payload);
}

std::optional<ComponentMarker> read_component_marker(const fs::path& path) {
    auto marker = read_marker(path);
    if (!marker) return {};
    return *std::move(marker);
}

std::optional<ActiveComponentState> read_active_component_state(const fs::path& component_root) {
    auto state = read_state(component_root / "active.json");
    if (!state) return {};
    return *std::move(state);
}

std::string active_component_text(const ActiveComponentState& state) {
    JsonWriter writer(JsonWriter::Style::pretty);
    writer.object().member("schema_version", active_schema);
    const std::pair<const char*, const std::optional<InstalledComponentRef>&> references[] = {
        {"current", state.current}, {"previous", state.previous}, {"failed", state.failed}};
    for (const auto& [name, reference] : references) {
        if (!reference) {
            writer.member(name, nullptr);
            continue;
        }
        writer.key(name)
            .object()
            .member("version", reference->version)
            .member("tree_sha256", reference->tree_sha256)
            .member("relative_dir", reference->relative_dir)
            .member("installed_at_ms", reference->installed_at_ms)
            .end();
    }
    return std::move(writer.end()).text();
}

std::optional<fs::path> resolve_installed_component_dir(const fs::path& component_root,
                                                        const InstalledComponentRef& reference) {
    const auto relative = safe_component_path(reference.relative_dir);
    if (!relative || !relative->starts_with("versions/")) return {};
    fs::path folder = component_root / *relative;
    std::error_code error;
    if (!fs::is_directory(folder, error)) return {};
    return folder;
}

Result<std::string> safe_component_path(std::string_view path) {
    const std::string text = replace_all(std::string(trim(path)), "\\", "/");
    const std::vector<std::string_view> parts = split(text, '/');
    const bool unsafe = parts.front() == "." || text.find(':') != text.npos || text.find('\0') != text.npos ||
                        std::ranges::any_of(parts, [](std::string_view part) { return part.empty() || part == ".."; });
    if (unsafe) return fail("unsafe component relative path");
    return text;
}

}
