/*
 * Computes digests, checksums and random values with OpenSSL, zlib and libsodium. Data in one
 * piece goes through digest(), while a Hasher carries the state for data that comes in pieces,
 * such as a file. The status of each OpenSSL computation passes through require(), so a failed one
 * throws instead of returning a result. Random values all come from fill_randomly().
 */
#include "base/core/hashing.hpp"
#include <openssl/core_names.h>
#include <openssl/evp.h>
#include <sodium.h>
#include <zlib.h>
#include <stdexcept>
#include "base/core/codecs.hpp"
#include "base/core/file_streams.hpp"

namespace tarnivel {

namespace {

const EVP_MD* algorithm(Digest kind) {
    switch (kind) {
        case Digest::sha1:
            return EVP_sha1();
        case Digest::sha256:
            return EVP_sha256();
        case Digest::sha384:
            return EVP_sha384();
        case Digest::sha512:
            return EVP_sha512();
        case Digest::md5:
            return EVP_md5();
    }
    throw std::logic_error("no such digest");
}

// A digest that fails to compute would be compared as if it were one, so it ends the task instead.
void require(int succeeded) {
    if (succeeded != 1) throw std::runtime_error("digest failed");
}

unsigned char* bytes(std::string& text) { return reinterpret_cast<unsigned char*>(text.data()); }
const unsigned char* bytes(std::string_view text) { return reinterpret_cast<const unsigned char*>(text.data()); }

// The library must be readied once before several threads draw from it.
void fill_randomly(void* data, std::size_t size) {
    static const int ready = sodium_init();
    if (ready < 0) throw std::runtime_error("no source of random numbers");
    randombytes_buf(data, size);
}

}

std::string digest(Digest kind, std::string_view data) {
    const EVP_MD* md = algorithm(kind);
    std::string result(static_cast<std::size_t>(EVP_MD_size(md)), '\0');
    require(EVP_Digest(data.data(), data.size(), bytes(result), nullptr, md, nullptr));
    return result;
}

std::string hex_digest(Digest kind, std::string_view data) { return to_hex(digest(kind, data)); }

std::uint32_t crc32(std::string_view data) {
    // crc32_z takes the length as size_t, so that of large data isn't cut to 32 bits.
    return static_cast<std::uint32_t>(::crc32_z(0, bytes(data), data.size()));
}

std::uint64_t siphash_1_3(std::string_view data) {
    static const std::unique_ptr<EVP_MAC, decltype(&EVP_MAC_free)> algorithm(EVP_MAC_fetch(nullptr, "SIPHASH", nullptr),
                                                                             EVP_MAC_free);
    const std::unique_ptr<EVP_MAC_CTX, decltype(&EVP_MAC_CTX_free)> context(EVP_MAC_CTX_new(algorithm.get()),
                                                                            EVP_MAC_CTX_free);
    constexpr std::array<unsigned char, 16> key{};
    std::array<unsigned char, 8> result{};
    // OpenSSL would make 16 bytes unless told the size; the 64-bit result needs 8.
    std::size_t size = result.size();
    unsigned int between = 1, at_end = 3;
    const OSSL_PARAM rounds[] = {OSSL_PARAM_construct_size_t(OSSL_MAC_PARAM_SIZE, &size),
                                 OSSL_PARAM_construct_uint(OSSL_MAC_PARAM_C_ROUNDS, &between),
                                 OSSL_PARAM_construct_uint(OSSL_MAC_PARAM_D_ROUNDS, &at_end),
                                 OSSL_PARAM_construct_end()};
    require(EVP_MAC_init(context.get(), key.data(), key.size(), rounds));
    require(EVP_MAC_update(context.get(), bytes(data), data.size()));
    require(EVP_MAC_final(context.get(), result.data(), &size, result.size()));
    std::uint64_t value = 0;
    // The lowest byte comes first, on every machine: the bytes 02 01 followed by six zeros give
    // 0x0102, which is 258.
    for (std::size_t i = result.size(); i-- > 0;) value = value << 8 | result[i];
    return value;
}

struct Hasher::State {
    EVP_MD_CTX* context = EVP_MD_CTX_new();
    ~State() { EVP_MD_CTX_free(context); }
};

Hasher::Hasher(Digest kind) : state_(std::make_unique<State>()) {
    require(EVP_DigestInit_ex(state_->context, algorithm(kind), nullptr));
}

// Stands here because deleting State needs its full definition, which the header doesn't have.
Hasher::~Hasher() = default;

Hasher& Hasher::add(std::string_view data) {
    require(EVP_DigestUpdate(state_->context, data.data(), data.size()));
    return *this;
}

std::string Hasher::finish() {
    std::string result(static_cast<std::size_t>(EVP_MD_CTX_size(state_->context)), '\0');
    // The context is used up by this, so neither add() nor finish() may follow.
    require(EVP_DigestFinal_ex(state_->context, bytes(result), nullptr));
    return result;
}

Result<std::string> file_sha256_hex(const std::filesystem::path& path) {
    FileReader file = TRY(FileReader::open(path));
    Hasher hasher(Digest::sha256);
    // Reading in pieces of 256 KiB keeps the memory needed the same for any file; a count of 0, at
    // the end, stops the loop.
    std::string buffer(256 * 1024, '\0');
    while (const std::size_t count = TRY(file.read(buffer.data(), buffer.size()))) hasher.add({buffer.data(), count});
    return to_hex(hasher.finish());
}

bool equal_in_constant_time(std::string_view a, std::string_view b) {
    // For equal lengths the time doesn't tell where the first difference lies. Different lengths
    // are told apart at once.
    return a.size() == b.size() && sodium_memcmp(a.data(), b.data(), a.size()) == 0;
}

std::string random_bytes(std::size_t count) {
    std::string result(count, '\0');
    fill_randomly(result.data(), result.size());
    return result;
}

std::uint64_t random_below(std::uint64_t limit) {
    if (limit < 2) return 0;
    // The topmost incomplete stretch would make small numbers more likely, so it is drawn again.
    const std::uint64_t unfair = (0 - limit) % limit;
    // The value of unfair is 2^64 modulo the limit. For a limit of 10 it is 6: draws of 0 to 5 are
    // repeated, and the remaining values, a multiple of 10 in number, give each digit equally
    // often.
    std::uint64_t value = 0;
    do fill_randomly(&value, sizeof value);
    while (value < unfair);
    return value % limit;
}

std::string random_uuid() {
    std::string data = random_bytes(16);
    // The version goes into the upper half of byte 6, the variant into the top two bits of byte 8:
    // 0xC7 becomes 0x47 in the one and 0x87 in the other.
    data[6] = static_cast<char>((data[6] & 0x0f) | 0x40);
    data[8] = static_cast<char>((data[8] & 0x3f) | 0x80);
    std::string text = to_hex(data);
    // From the back, so that no hyphen shifts the places still to come.
    for (std::size_t place : {20, 16, 12, 8}) text.insert(place, 1, '-');
    return text;
}

}
