#include "services/updates/desktop_update_delta.hpp"
#include <algorithm>
#include <system_error>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/file_streams.hpp"
#include "base/core/hashing.hpp"
#include "base/core/log.hpp"
#include "platform/system/child_process.hpp"
#include "platform/system/file_guard.hpp"
#include "platform/system/folders.hpp"
#include "platform/system/journal.hpp"
#include "platform/system/process_snapshot.hpp"

namespace tarnivel::updates {

namespace {

constexpr log::Target target{"tarnivel_app_lib::desktop_update_delta"};
constexpr std::size_t most_envelopes = 4;
constexpr std::size_t largest_envelope_text = 16'384;
constexpr std::size_t largest_metadata = 16'384;
constexpr std::size_t block_size = 64 * 1024;

Result<std::uint64_t> size_of(const fs::path& path) {
    std::error_code error;
    const std::uint64_t size = fs::file_size(path, error);
    if (error) return fail(error.message());
    return size;
}

Result<DeltaManifest> open_envelope(const Json& envelope, std::string_view public_key) {
    const auto manifest = envelope["manifest"].as_text();
    if (!manifest) return fail("delta manifest missing");
    const auto signature = envelope["signature"].as_text();
    if (!signature) return fail("delta signature missing");
    if (manifest->size() > largest_envelope_text || signature->size() > largest_envelope_text)
        return fail("delta envelope too large");
    const std::string decoded = TRY(in("decode delta manifest", from_base64(*manifest)));
    TRY(verify_minisign_signature(decoded, *signature, public_key));
    return read_delta_manifest(decoded);
}

Result<> check_patch_origin(const DeltaManifest& delta, const Url& installer) {
    const Url patch = TRY(Url::parse(delta.patch_url));
    if (patch.scheme != "https" || patch.origin() != installer.origin() || !patch.user_info.empty() || patch.fragment)
        return fail("delta URL must use the installer's HTTPS origin");
    return {};
}

Result<> compare_with_file(FileReader& file, std::string_view verified) {
    std::string block(block_size, '\0');
    for (std::string_view rest = verified; !rest.empty();) {
        const std::size_t wanted = std::min(rest.size(), block_size);
        const std::size_t count = TRY(in("read staged executable", file.read(block.data(), wanted)));
        if (count < wanted) return std::unexpected(Error("unexpected end of file").in("read staged executable"));
        if (rest.substr(0, wanted) != std::string_view(block.data(), wanted))
            return fail("staged executable changed after verification");
        rest.remove_prefix(wanted);
    }
    if (TRY(in("read staged executable", file.read(block.data(), 1))) != 0)
        return fail("staged executable has unexpected trailing bytes");
    return {};
}

// As a Windows program splits its command line: backslashes count only before a double quote. Slashes are quoted too,
// so that the installer never takes an argument for a switch of its own.
std::string quote_argument(std::string_view argument) {
    if (!argument.empty() && argument.find_first_of(" \t/\"") == argument.npos) return std::string(argument);
    std::string text = "\"";
    std::size_t backslashes = 0;
    for (char c : argument) {
        if (c == '"') text.append(backslashes + 1, '\\');
        backslashes = c == '\\' ? backslashes + 1 : 0;
        text += c;
    }
    text.append(backslashes, '\\');
    return text + '"';
}

Result<> start_installer(const fs::path& installer, const std::vector<std::string>& program_arguments,
                         const fs::path& install_dir) {
    if (journal::active()) {
        journal::write("installer",
                       Json::object({{"path", installer.string()},
                                     {"parameters", installer_parameters(program_arguments, install_dir)}}));
        return {};
    }
    std::vector<std::string> arguments{"/P", "/R", "/UPDATE", "/ARGS"};
    arguments.insert(arguments.end(), program_arguments.begin(), program_arguments.end());
    arguments.push_back("/TARNIVELUPDATEPATH=" + install_dir.string());
    TRY(make_executable(installer));
    TRY(start_detached({.path = installer, .arguments = std::move(arguments)}));
    return {};
}

}

Result<std::optional<DeltaManifest>> parse_delta_manifest(const DeltaUpdateContext& context) {
    const Json* envelopes = context.manifest["platforms"]["windows-x86_64"].find("deltas");
    if (envelopes == nullptr) return std::nullopt;
    if (!envelopes->is_array()) return fail("delta descriptors must be an array");
    if (envelopes->size() > most_envelopes) return fail("too many delta descriptors");
    for (const Json& envelope : envelopes->items()) {
        DeltaManifest delta = TRY(open_envelope(envelope, context.public_key));
        if (delta.base_version != context.current_version) continue;
        TRY(validate_delta_manifest(delta, context.channel, context.current_version, context.target_version));
        TRY(check_patch_origin(delta, context.installer_url));
        return delta;
    }
    return std::nullopt;
}

Result<std::optional<std::string>> load_update_base(const DeltaUpdateContext& context, const DeltaManifest& delta) {
    const fs::path metadata_path = context.update_base_dir / "installer.json";
    const fs::path installer_path = context.update_base_dir / "installer.exe";
    std::error_code error;
    if (!fs::is_regular_file(metadata_path, error) || !fs::is_regular_file(installer_path, error)) return std::nullopt;
    if (TRY(size_of(metadata_path)) > largest_metadata) return fail("delta base metadata too large");
    const Json metadata = TRY(read_json(metadata_path));
    if (metadata["version"].as_text() != context.current_version || metadata["channel"].as_text() != context.channel)
        return std::nullopt;

    const std::uint64_t size = TRY(size_of(installer_path));
    if (size > largest_installer || size != delta.base_size) return fail("delta base size mismatch");
    std::string installer = TRY(read_file(installer_path, largest_installer));
    if (sha256_hex(installer) != delta.base_sha256) return fail("delta base hash mismatch");
    return installer;
}

Result<std::string> rebuild_delta_installer(const DeltaUpdateContext& context, const DeltaManifest& delta,
                                            std::string_view base, std::string_view patch) {
    if (patch.size() != delta.patch_size || sha256_hex(patch) != delta.patch_sha256)
        return fail("delta download integrity mismatch");
    std::string installer = TRY(apply_installer_delta(base, patch, delta.target_size));
    if (sha256_hex(installer) != delta.target_sha256) return fail("reconstructed installer hash mismatch");
    TRY(verify_installer(installer, context.installer_signature, context.public_key, context.target_version));
    log::info(target, "runtime updater delta verified",
              {{"patch_bytes", patch.size()}, {"installer_bytes", installer.size()}});
    return installer;
}

Result<> launch_staged_installer(const fs::path& staged, std::string_view verified) {
    const fs::path executable = TRY(in("resolve running executable for update", executable_path()));
    if (!executable.has_parent_path()) return fail("resolve existing installation directory");
    FileReader file = TRY(FileReader::open(staged));
    const FileGuard guard = TRY(FileGuard::hold(file.descriptor()));
    if (!verified.starts_with("MZ")) return fail("expected the signed NSIS executable");
    TRY(compare_with_file(file, verified));
    if (!guard.is_still_at(staged)) return fail("staged executable changed after verification");

    std::vector<std::string> arguments = process_arguments(own_process_id());
    if (!arguments.empty()) arguments.erase(arguments.begin());
    return start_installer(staged, arguments, executable.parent_path());
}

std::string installer_parameters(const std::vector<std::string>& program_arguments, const fs::path& install_dir) {
    std::string line = "/P /R /UPDATE /ARGS";
    for (const std::string& argument : program_arguments) line += " " + quote_argument(argument);
    return line + " /TARNIVELUPDATEPATH=\"" + install_dir.string() + "\"";
}

Result<> store_update_base(const fs::path& base_dir, const fs::path& installer, const Json& pending,
                           std::string_view running_version) {
    if (pending["version"].as_text() != running_version) return {};
    const auto channel = pending["channel"].as_text();
    if (!channel) return fail("pending channel missing");
    if (*channel != "stable" && *channel != "beta") return fail("unknown pending channel");
    const std::uint64_t size = TRY(size_of(installer));
    if (size == 0 || size > largest_installer) return fail("pending base size outside bounds");

    std::error_code error;
    const auto step = [&error]() -> Result<> { return error ? fail(error.message()) : Result<>{}; };
    fs::create_directories(base_dir, error);
    TRY(step());
    const fs::path temporary = base_dir / "installer.json.tmp";
    FileWriter metadata = TRY(FileWriter::create(temporary, FileWriter::Existing::replace));
    TRY(metadata.write(Json::object({{"version", running_version}, {"channel", *channel}}).to_text()));
    // The metadata goes first and comes last: where it stands, the installer beside it is whole.
    for (const char* name : {"installer.json", "installer.exe"}) {
        fs::remove(base_dir / name, error);
        TRY(step());
    }
    fs::copy_file(installer, base_dir / "installer.exe", error);
    TRY(step());
    fs::rename(temporary, base_dir / "installer.json", error);
    return step();
}

}
