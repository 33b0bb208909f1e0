#include "services/updates/component_updater/signature.hpp"
#include "base/core/codecs.hpp"
#include "base/core/file_streams.hpp"
#include "base/core/text.hpp"

namespace tarnivel::updates {

namespace {

constexpr std::string_view key_line_start = "RW";  // the Base64 form of the algorithm's name
constexpr std::size_t block_size = 256 * 1024;

bool is_one_line(std::string_view text) { return text.find('\n') == text.npos; }

}

Result<MinisignKey> decode_component_public_key(std::string_view text) {
    std::string key(trim(text));
    if (is_one_line(key) && !key.starts_with(key_line_start)) {
        const std::string unwrapped = TRY(in("component public-key wrapper is not valid Base64", from_base64(key)));
        if (!is_utf8(unwrapped)) return fail("component public-key wrapper is not UTF-8");
        key = trim(unwrapped);
    }
    return in("decode minisign public key",
              is_one_line(key) ? decode_minisign_key_line(key) : decode_minisign_key_file(key));
}

Result<> verify_component_manifest_signature(std::string_view public_key, std::string_view signature,
                                             std::string_view manifest) {
    const MinisignKey key = TRY(decode_component_public_key(public_key));
    const MinisignSignature decoded = TRY(in("decode minisign signature", decode_minisign_signature(signature)));
    MinisignStream stream = TRY(in("minisign verification failed", MinisignStream::start(key, decoded)));
    stream.add(manifest);
    return in("minisign verification failed", stream.finish());
}

Result<> verify_component_archive_signature(std::string_view public_key, std::string_view signature,
                                            const std::filesystem::path& archive) {
    const MinisignKey key = TRY(decode_component_public_key(public_key));
    const MinisignSignature decoded = TRY(in("decode minisign signature", decode_minisign_signature(signature)));
    MinisignStream stream = TRY(in("create streaming minisign verifier", MinisignStream::start(key, decoded)));
    FileReader file = TRY(in("open signed component file", FileReader::open(archive)));
    std::string block(block_size, '\0');
    while (const std::size_t count = TRY(in("read signed component file", file.read(block.data(), block.size()))))
        stream.add({block.data(), count});
    return in("streaming minisign verification failed", stream.finish());
}

}
