/*
 * Encrypts texts with libsodium's secretbox under a key that lies as raw bytes in a file of its
 * own. A sealed text is the mark, then nonce and box together in Base64, so unsealing takes just
 * that text and the key.
 */
#include "services/settings/secret_key.hpp"
#include <sodium.h>
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"

namespace tarnivel::settings {

namespace {

constexpr std::string_view mark = "sealed:1:";

const unsigned char* bytes(std::string_view text) { return reinterpret_cast<const unsigned char*>(text.data()); }
unsigned char* bytes(std::string& text) { return reinterpret_cast<unsigned char*>(text.data()); }

}

Result<SecretKey> SecretKey::open(const fs::path& file) {
    std::string content = TRY(read_file(file, 4096));
    if (content.size() != crypto_secretbox_KEYBYTES) return fail("corrupt");
    return SecretKey(std::move(content));
}

Result<SecretKey> SecretKey::open_or_create(const fs::path& file) {
    auto key = open(file);
    // Only a missing key or one of the wrong length is replaced. After another error the key may
    // still be good, and overwriting it would lose what it has sealed.
    if (key || (key.error().cause() != "not_found" && key.error().cause() != "corrupt")) return key;
    SecretKey fresh(random_bytes(crypto_secretbox_KEYBYTES));
    TRY(replace_file(file, fresh.bytes_, {.only_owner = true}));
    return fresh;
}

std::string SecretKey::seal(std::string_view secret) const {
    const std::string nonce = random_bytes(crypto_secretbox_NONCEBYTES);
    // The box is 16 bytes longer than the secret, for the authentication tag: 10 bytes give a box
    // of 26, and 50 with the 24-byte nonce before it.
    std::string box(crypto_secretbox_MACBYTES + secret.size(), '\0');
    crypto_secretbox_easy(bytes(box), bytes(secret), secret.size(), bytes(nonce), bytes(bytes_));
    return std::string(mark) + to_base64(nonce + box);
}

Result<std::string> SecretKey::unseal(std::string_view sealed) const {
    if (!is_sealed(sealed)) return fail("corrupt");
    const std::string all = TRY(from_base64(sealed.substr(mark.size())));
    constexpr std::size_t overhead = crypto_secretbox_NONCEBYTES + crypto_secretbox_MACBYTES;
    // Keeps the subtraction below from wrapping around. Exactly 40 bytes pass and hold an empty
    // secret.
    if (all.size() < overhead) return fail("corrupt");
    const std::string_view box = std::string_view(all).substr(crypto_secretbox_NONCEBYTES);
    std::string secret(all.size() - overhead, '\0');
    if (crypto_secretbox_open_easy(bytes(secret), bytes(box), box.size(), bytes(all), bytes(bytes_)) != 0)
        return fail("corrupt");
    return secret;
}

bool SecretKey::is_sealed(std::string_view text) { return text.starts_with(mark); }

}
