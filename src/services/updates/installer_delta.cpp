#include "services/updates/installer_delta.hpp"
#include <zstd.h>
#include <algorithm>
#include <memory>
#include <new>
#include <utility>
#include "base/core/codecs.hpp"
#include "base/core/record_reader.hpp"
#include "base/core/text.hpp"
#include "services/updates/minisign.hpp"
#include "services/updates/signed_version.hpp"

namespace tarnivel::updates {

namespace {

constexpr std::size_t longest_version = 128;
constexpr std::size_t longest_patch_url = 4096;
constexpr std::size_t longest_wrapped_text = 16'384;
constexpr int largest_window_log = 30;

bool is_digits(std::string_view text) { return !text.empty() && std::ranges::all_of(text, is_ascii_digit); }

bool is_release_channel(std::string_view channel) { return channel == "stable" || channel == "beta"; }

bool is_beta_release(const std::vector<std::string>& pre_release) {
    return pre_release.size() == 3 && pre_release[0] == "beta" && pre_release[1].size() == 8 &&
           is_digits(pre_release[1]) && is_digits(pre_release[2]);
}

bool is_lower_hexadecimal(char c) { return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'f'); }

bool is_control(char32_t c) { return c < 32 || (c >= 127 && c <= 159); }

bool is_bounded_https_url(std::string_view url) {
    constexpr std::string_view scheme = "https://";
    return url.starts_with(scheme) && url.size() > scheme.size() && url.size() <= longest_patch_url &&
           std::ranges::none_of(characters(url), [](char32_t c) { return is_white_space(c) || is_control(c); });
}

// Signing keys and signatures travel as one line of Base64 around the lines of a text file.
Result<std::string> decode_base64_text(std::string_view text, const std::string& label) {
    if (text.size() > longest_wrapped_text) return fail(label + " is too large");
    std::string decoded = TRY(in(label, from_base64(trim(text))));
    if (!is_utf8(decoded)) return std::unexpected(Error("not UTF-8").in(label));
    return decoded;
}

// What the makers say in it of the data that they have signed
Result<std::string> signed_comment(std::string_view data, std::string_view signature, std::string_view public_key) {
    const std::string key_text = TRY(decode_base64_text(public_key, "public key"));
    const std::string signature_text = TRY(decode_base64_text(signature, "signature"));
    const MinisignKey key = TRY(in("invalid Minisign public key", decode_minisign_key_file(key_text)));
    const MinisignSignature decoded = TRY(in("invalid Minisign signature", decode_minisign_signature(signature_text)));
    TRY(in("Minisign signature verification failed", verify_minisign(key, decoded, data)));
    return decoded.trusted_comment;
}

std::unexpected<Error> decoder_failure(std::size_t code, const char* context) {
    return std::unexpected(Error(ZSTD_getErrorName(code)).in(context));
}

}

Result<DeltaManifest> read_delta_manifest(std::string_view json) {
    const Json record = TRY(parse_json(json, {.refuse_equal_keys = true}));
    RecordReader read(record, RecordReader::Form::object_or_array);
    DeltaManifest delta{
        .schema = read.u32("schema"),
        .channel = read.text("channel"),
        .target_version = read.text("target_version"),
        .base_version = read.text("base_version"),
        .base_sha256 = read.text("base_sha256"),
        .base_size = read.u64("base_size"),
        .target_sha256 = read.text("target_sha256"),
        .target_size = read.u64("target_size"),
        .patch_sha256 = read.text("patch_sha256"),
        .patch_size = read.u64("patch_size"),
        .patch_url = read.text("patch_url"),
    };
    TRY(read.result());
    return delta;
}

Result<SemanticVersion> parse_release_version(std::string_view channel, std::string_view version) {
    if (version.size() > longest_version) return fail("release version is too long");
    auto parsed = parse_version("invalid release SemVer", version);
    if (!parsed) return parsed;
    if (!parsed->build.empty()) return fail("release build metadata is not supported");
    if (channel == "stable") {
        if (!parsed->pre_release.empty()) return fail("stable delta cannot use a prerelease version");
    } else if (channel == "beta") {
        if (!is_beta_release(parsed->pre_release)) return fail("beta version must use X.Y.Z-beta.YYYYMMDD.N");
    } else {
        return fail("unsupported release channel");
    }
    return *std::move(parsed);
}

Result<> validate_delta_manifest(const DeltaManifest& delta, std::string_view channel, std::string_view base_version,
                                 std::string_view target_version) {
    if (delta.schema != 1) return fail("unsupported delta schema");
    if (!is_release_channel(channel)) return fail("unsupported release channel");
    if (delta.channel != channel) return fail("delta channel mismatch");
    if (delta.base_version != base_version) return fail("delta base version mismatch");
    if (delta.target_version != target_version) return fail("delta target version mismatch");
    const SemanticVersion base = TRY(parse_release_version(channel, base_version));
    const SemanticVersion target = TRY(parse_release_version(channel, target_version));
    if (target <= base) return fail("delta target must be newer than base");

    const std::pair<const char*, const std::string&> digests[] = {{"base SHA-256", delta.base_sha256},
                                                                  {"target SHA-256", delta.target_sha256},
                                                                  {"patch SHA-256", delta.patch_sha256}};
    for (const auto& [name, digest] : digests)
        if (digest.size() != 64 || !std::ranges::all_of(digest, is_lower_hexadecimal))
            return fail(fmt::format("invalid {}: expected 64 lowercase hexadecimal characters", name));

    TRY(check_delta_size("base installer", delta.base_size));
    TRY(check_delta_size("target installer", delta.target_size));
    TRY(check_delta_size("patch", delta.patch_size));
    if (!is_bounded_https_url(delta.patch_url)) return fail("delta patch URL must be a bounded HTTPS URL");
    if (delta.patch_size * 5 >= delta.target_size * 4) return fail("delta is not below 80% of target size");
    return {};
}

Result<> check_delta_size(std::string_view label, std::uint64_t size) {
    if (size == 0) return fail(fmt::format("{} must not be empty", label));
    if (size > largest_installer) return fail(fmt::format("{} exceeds 512 MiB", label));
    return {};
}

Result<std::string> apply_installer_delta(std::string_view base, std::string_view patch, std::uint64_t target_size) {
    TRY(check_delta_size("base installer", base.size()));
    TRY(check_delta_size("patch", patch.size()));
    TRY(check_delta_size("target installer", target_size));

    std::unique_ptr<ZSTD_DCtx, std::size_t (*)(ZSTD_DCtx*)> decoder(ZSTD_createDCtx(), ZSTD_freeDCtx);
    if (std::size_t code = ZSTD_DCtx_refPrefix(decoder.get(), base.data(), base.size()); ZSTD_isError(code))
        return decoder_failure(code, "initialize delta decoder");
    if (std::size_t code = ZSTD_DCtx_setParameter(decoder.get(), ZSTD_d_windowLogMax, largest_window_log);
        ZSTD_isError(code))
        return fail(ZSTD_getErrorName(code));

    // One byte more than declared shows an output that is too long without decoding the rest of it.
    std::string target;
    try {
        target.resize(target_size + 1);
    } catch (const std::bad_alloc&) {
        return fail("allocate bounded target installer");
    }
    ZSTD_inBuffer input{patch.data(), patch.size(), 0};
    ZSTD_outBuffer output{target.data(), target.size(), 0};
    for (;;) {
        const std::size_t read = input.pos, written = output.pos;
        const std::size_t left = ZSTD_decompressStream(decoder.get(), &output, &input);
        if (ZSTD_isError(left)) return decoder_failure(left, "decode delta frame");
        if (output.pos > target_size) return fail("delta output exceeds declared target size");
        if (left == 0) break;  // the first frame has ended
        if (input.pos == read && output.pos == written)
            return std::unexpected(Error("incomplete frame").in("decode delta frame"));
    }
    if (output.pos != target_size) return fail("delta output size mismatch");
    if (input.pos != patch.size()) return fail("delta contains trailing data or multiple frames");
    target.resize(target_size);
    return target;
}

Result<> verify_minisign_signature(std::string_view data, std::string_view signature, std::string_view public_key) {
    TRY(signed_comment(data, signature, public_key));
    return {};
}

Result<> verify_installer(std::string_view installer, std::string_view signature, std::string_view public_key,
                          std::string_view version) {
    return check_signed_version(installer, TRY(signed_comment(installer, signature, public_key)), version);
}

}
