/*
 * Makes minisign keys and signature files with libsodium's Ed25519. The constructor draws a key id
 * and a key pair, and both key_line() and sign() write that id, by which a verifier pairs a
 * signature with its key.
 */
#include "support/minisign_signer.hpp"
#include <sodium.h>
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"

namespace tarnivel::test {

namespace {

unsigned char* bytes(std::string& text) { return reinterpret_cast<unsigned char*>(text.data()); }
const unsigned char* bytes(std::string_view text) { return reinterpret_cast<const unsigned char*>(text.data()); }

}

// The strings get their full size first, since libsodium writes straight into their buffers.
MinisignSigner::MinisignSigner()
    : id_(random_bytes(8)),
      public_key_(crypto_sign_PUBLICKEYBYTES, '\0'),
      secret_key_(crypto_sign_SECRETKEYBYTES, '\0') {
    crypto_sign_keypair(bytes(public_key_), bytes(secret_key_));
}

std::string MinisignSigner::key_line() const { return to_base64("Ed" + id_ + public_key_); }
std::string MinisignSigner::key_file() const { return "untrusted comment: minisign public key\n" + key_line() + "\n"; }
std::string MinisignSigner::wrapped_key_file() const { return to_base64(key_file()); }

std::string MinisignSigner::sign(std::string_view data, Mode mode, std::string_view comment) const {
    // The hash is worked out in both modes, but only prehashed signs it; legacy signs the data
    // itself.
    std::string hash(crypto_generichash_BYTES_MAX, '\0');
    crypto_generichash(bytes(hash), hash.size(), bytes(data), data.size(), nullptr, 0);
    const std::string_view signed_bytes = mode == Mode::prehashed ? std::string_view(hash) : data;

    std::string signature(crypto_sign_BYTES, '\0'), global(crypto_sign_BYTES, '\0');
    crypto_sign_detached(bytes(signature), nullptr, bytes(signed_bytes), signed_bytes.size(), bytes(secret_key_));
    // The second signature covers the first one and the comment together, so neither can be
    // exchanged alone.
    const std::string covered = signature + std::string(comment);
    crypto_sign_detached(bytes(global), nullptr, bytes(std::string_view(covered)), covered.size(), bytes(secret_key_));
    // "ED" marks a prehashed signature and "Ed" a legacy one, while the key line has "Ed" for
    // both.
    return "untrusted comment: signature\n" + to_base64((mode == Mode::prehashed ? "ED" : "Ed") + id_ + signature) +
           "\ntrusted comment: " + std::string(comment) + "\n" + to_base64(global) + "\n";
}

}
