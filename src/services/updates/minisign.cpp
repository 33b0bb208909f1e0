#include "services/updates/minisign.hpp"
#include <sodium.h>
#include <utility>
#include <vector>
#include "base/core/codecs.hpp"
#include "base/core/text.hpp"

namespace tarnivel::updates {

namespace {

constexpr std::size_t id_size = 8;
constexpr std::string_view legacy_mode = "Ed", prehashed_mode = "ED";
constexpr std::string_view trusted_prefix = "trusted comment: ";

const unsigned char* bytes(std::string_view text) { return reinterpret_cast<const unsigned char*>(text.data()); }

std::vector<std::string_view> lines(std::string_view text) {
    std::vector<std::string_view> found = split(text, '\n');
    for (std::string_view& line : found)
        if (line.ends_with('\r')) line.remove_suffix(1);
    return found;
}

bool is_signed(const MinisignKey& key, std::string_view signature, std::string_view data) {
    return crypto_sign_verify_detached(bytes(signature), bytes(data), data.size(), bytes(key.key)) == 0;
}

Result<> check(const MinisignKey& key, const MinisignSignature& signature, std::string_view signed_bytes) {
    if (key.id != signature.key_id) return fail("signature was made with another key");
    if (!is_signed(key, signature.signature, signed_bytes)) return fail("signature doesn't match");
    if (!is_signed(key, signature.global_signature, signature.signature + signature.trusted_comment))
        return fail("signature of the trusted comment doesn't match");
    return {};
}

}

Result<MinisignKey> decode_minisign_key_line(std::string_view line) {
    const std::string data = TRY(from_base64(line));
    if (data.size() != legacy_mode.size() + id_size + crypto_sign_PUBLICKEYBYTES) return fail("key has a wrong length");
    if (!data.starts_with(legacy_mode)) return fail("unknown kind of key");
    return MinisignKey{.id = data.substr(2, id_size), .key = data.substr(2 + id_size)};
}

Result<MinisignKey> decode_minisign_key_file(std::string_view text) {
    const std::vector<std::string_view> found = lines(text);
    if (found.size() < 2) return fail("key file has no key line");
    return decode_minisign_key_line(found[1]);
}

Result<MinisignSignature> decode_minisign_signature(std::string_view text) {
    const std::vector<std::string_view> found = lines(text);
    if (found.size() < 4) return fail("signature has fewer than four lines");
    if (!found[2].starts_with(trusted_prefix)) return fail("signature has no trusted comment");

    const std::string data = TRY(from_base64(found[1]));
    if (data.size() != legacy_mode.size() + id_size + crypto_sign_BYTES) return fail("signature has a wrong length");
    const std::string_view mode = std::string_view(data).substr(0, 2);
    if (mode != legacy_mode && mode != prehashed_mode) return fail("unknown kind of signature");

    std::string global_signature = TRY(from_base64(found[3]));
    if (global_signature.size() != crypto_sign_BYTES) return fail("signature has a wrong length");
    return MinisignSignature{.prehashed = mode == prehashed_mode,
                             .key_id = data.substr(2, id_size),
                             .signature = data.substr(2 + id_size),
                             .trusted_comment = std::string(found[2].substr(trusted_prefix.size())),
                             .global_signature = std::move(global_signature)};
}

Result<> verify_minisign(const MinisignKey& key, const MinisignSignature& signature, std::string_view data) {
    if (!signature.prehashed) return check(key, signature, data);
    MinisignStream stream = TRY(MinisignStream::start(key, signature));
    stream.add(data);
    return stream.finish();
}

struct MinisignStream::State {
    MinisignKey key;
    MinisignSignature signature;
    crypto_generichash_state hash;
};

MinisignStream::MinisignStream(std::unique_ptr<State> state) : state_(std::move(state)) {}
MinisignStream::MinisignStream(MinisignStream&&) noexcept = default;
MinisignStream::~MinisignStream() = default;

Result<MinisignStream> MinisignStream::start(const MinisignKey& key, const MinisignSignature& signature) {
    if (!signature.prehashed) return fail("legacy signatures are not accepted");
    if (key.id != signature.key_id) return fail("signature was made with another key");
    auto state = std::make_unique<State>(key, signature);
    crypto_generichash_init(&state->hash, nullptr, 0, crypto_generichash_BYTES_MAX);
    return MinisignStream(std::move(state));
}

void MinisignStream::add(std::string_view data) { crypto_generichash_update(&state_->hash, bytes(data), data.size()); }

Result<> MinisignStream::finish() {
    std::string hash(crypto_generichash_BYTES_MAX, '\0');
    crypto_generichash_final(&state_->hash, reinterpret_cast<unsigned char*>(hash.data()), hash.size());
    return check(state_->key, state_->signature, hash);
}

}
