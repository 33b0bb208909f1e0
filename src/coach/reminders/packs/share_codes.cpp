/*
 * Turns a checked pack document into one line of text and back. Encoding writes the document as
 * JSON, deflates it, puts it into URL-safe base64 and adds the start of its SHA-256. Decoding
 * undoes these steps, compares the digest and ends in check_pack_document, so a pasted code and a
 * plain item meet the same rules.
 */
#include "coach/reminders/packs/share_codes.hpp"
#include <stdexcept>
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"
#include "coach/reminders/packs/pack_document.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::size_t longest_code = 16'384, largest_document = 131'072, check_length = 8;
constexpr std::string_view magic = "TVR1.";

std::string check_of(std::string_view document_text) { return sha256_hex(document_text).substr(0, check_length); }

std::string deflate_raw(std::string_view data) {
    constexpr std::size_t header = 2, checksum = 4;  // what zlib puts around the stream
    const std::string wrapped = deflate(data);
    return wrapped.substr(header, wrapped.size() - header - checksum);
}

}

Result<Json> decode_pack_code(const Json& request) {
    const auto given = request["code"].as_text();
    if (!given) return check_pack_document(request["item"]);

    const std::string_view code = trim(*given);
    if (code.size() > longest_code) return fail("pack_code_too_large");
    // Further full stops end up in the payload, whose alphabet has none.
    const std::size_t last_stop = code.rfind('.');
    // "TVR1." is five characters long, so "TVR1.abc" has its last full stop at 4, before a payload
    // could begin, and is refused. Exactly eight characters must follow the last stop.
    if (!code.starts_with(magic) || last_stop < magic.size() || last_stop + 1 + check_length != code.size())
        return fail("invalid_pack_code");

    const auto packed = from_base64(code.substr(magic.size(), last_stop - magic.size()), Base64::url_safe, false);
    if (!packed) return fail("invalid_pack_code");
    // The limit of 131,072 holds for the unpacked text, as a short code can unfold into a very
    // long one.
    const auto text = inflate_raw(*packed, largest_document);
    if (!text) return fail(text.error().cause() == "too_large" ? "pack_too_large" : "invalid_pack_code");
    const auto document = parse_json(*text);
    if (!document) return fail("invalid_pack_code");
    // Taken over the document, not its bytes: blanks and the order of members don't count.
    if (check_of(document->to_text()) != code.substr(last_stop + 1)) return fail("pack_checksum_mismatch");
    return check_pack_document(*document);
}

Result<std::string> encode_pack_code(const Json& checked_document) {
    const std::string text = checked_document.to_text();
    std::string packed;
    try {
        packed = deflate_raw(text);
    } catch (const std::runtime_error&) {
        return fail("pack_encode_failed");
    }
    std::string code = std::string(magic) + to_base64(packed, Base64::url_safe, false) + "." + check_of(text);
    // The same limit as in decoding, so no code is handed out that would be refused there for its
    // length.
    if (code.size() > longest_code) return fail("pack_code_too_large");
    return code;
}

}
