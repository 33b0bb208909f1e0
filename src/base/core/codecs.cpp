/*
 * Turns bytes into hexadecimal, Base64 and compressed formats, and back. The decompressors share
 * one loop, unpack, which owns the output, its growth and the size limit, while a lambda for each
 * library feeds in the data and reports its progress. The zlib formats go through deflate_with and
 * inflate_with, which tell them apart by the window number. Bad input comes back as a failed
 * Result, whereas a compressor that fails throws std::runtime_error.
 */
#include "base/core/codecs.hpp"
#include <brotli/decode.h>
#include <brotli/encode.h>
#include <sodium.h>
#include <zlib.h>
#include <zstd.h>
#include <algorithm>
#include <limits>
#include <memory>
#include <stdexcept>

namespace tarnivel {

namespace {

const unsigned char* bytes(std::string_view text) { return reinterpret_cast<const unsigned char*>(text.data()); }
unsigned char* bytes(char* text) { return reinterpret_cast<unsigned char*>(text); }

// libsodium takes alphabet and padding as one number. The length of a text and its encoding must
// be asked for with the same one.
int variant(Base64 alphabet, bool padded) {
    if (alphabet == Base64::standard)
        return padded ? sodium_base64_VARIANT_ORIGINAL : sodium_base64_VARIANT_ORIGINAL_NO_PADDING;
    return padded ? sodium_base64_VARIANT_URLSAFE : sodium_base64_VARIANT_URLSAFE_NO_PADDING;
}

bool is_ascii_space(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

// What one decoder step tells unpack. With "finished" the input must be used up as well, and
// "corrupt" includes data that ends too early.
enum class Progress { more, finished, corrupt };

// Grows the output while the decoder fills it, and stops as soon as it crosses the limit, so that a small text that
// unpacks to terabytes costs no more than the limit.
template <class Decode>
Result<std::string> unpack(std::size_t input_size, std::size_t limit, Decode decode) {
    // One byte more than allowed tells a full output from one that is too large.
    const std::size_t most = limit == std::numeric_limits<std::size_t>::max() ? limit : limit + 1;
    std::string output;
    std::size_t used = 0;
    for (;;) {
        // Grows only when full. An input of 10000 bytes with a limit of 50000 gets a buffer of
        // 30000 first, then of 50001 instead of 60000.
        if (used == output.size()) {
            if (used == most) return fail("too_large");
            output.resize(std::min(most, std::max({used * 2, input_size * 3, std::size_t{4096}})));
        }
        std::size_t produced = 0;
        Progress progress = decode(output.data() + used, output.size() - used, produced);
        used += produced;
        if (progress == Progress::corrupt) return fail("corrupt");
        // Tested before "finished", since a stream may end with the very byte that crosses the
        // limit.
        if (used > limit) return fail("too_large");
        if (progress == Progress::finished) break;
    }
    output.resize(used);
    output.shrink_to_fit();
    return output;
}

// zlib counts the room and the input of a call in uInt. Larger sizes go over in pieces, and the
// callers keep the full position in size_t.
uInt chunk(std::size_t size) {
    return static_cast<uInt>(std::min<std::size_t>(size, std::numeric_limits<uInt>::max()));
}

// zlib reads the wrapping from this number: 16 more selects gzip, a negative one means neither
// header nor checksum.
constexpr int zlib_window = 15, gzip_window = 15 + 16, raw_window = -15;

std::string deflate_with(int window, std::string_view data, int level) {
    z_stream stream{};
    if (deflateInit2(&stream, level, Z_DEFLATED, window, 8, Z_DEFAULT_STRATEGY) != Z_OK)
        throw std::runtime_error("compression could not start");
    // Frees zlib's state on every way out, the exceptions below included.
    std::unique_ptr<z_stream, int (*)(z_stream*)> guard(&stream, deflateEnd);

    std::string output;
    output.resize_and_overwrite(deflateBound(&stream, data.size()), [](char*, std::size_t all) { return all; });
    std::size_t read = 0, written = 0;
    int state = Z_OK;
    while (state != Z_STREAM_END) {
        // deflateBound promises enough room for a single finishing call. Input that goes over in
        // several chunks may still fill the buffer, and deflate can't go on without room.
        if (written == output.size()) output.resize(output.size() * 2);
        const uInt in = chunk(data.size() - read), out = chunk(output.size() - written);
        stream.next_in = const_cast<unsigned char*>(bytes(data)) + read;
        stream.avail_in = in;
        stream.next_out = bytes(output.data()) + written;
        stream.avail_out = out;
        // Z_FINISH as soon as the rest fits into this chunk, and in each call after that, as zlib
        // demands. Empty data finishes at once and gives a valid empty stream.
        state = ::deflate(&stream, read + in == data.size() ? Z_FINISH : Z_NO_FLUSH);
        // Z_BUF_ERROR is no failure here: it asks for more room, which the next round makes.
        if (state == Z_STREAM_ERROR) throw std::runtime_error("compression failed");
        read += in - stream.avail_in;
        written += out - stream.avail_out;
    }
    output.resize(written);
    return output;
}

Result<std::string> inflate_with(int window, std::string_view data, std::size_t limit) {
    z_stream stream{};
    if (inflateInit2(&stream, window) != Z_OK) throw std::runtime_error("decompression could not start");
    std::unique_ptr<z_stream, int (*)(z_stream*)> guard(&stream, inflateEnd);

    // Kept outside the lambda, like the stream, so that each call goes on where the last one
    // stopped.
    std::size_t read = 0;
    return unpack(data.size(), limit, [&](char* output, std::size_t room, std::size_t& produced) {
        const uInt in = chunk(data.size() - read), out = chunk(room);
        stream.next_in = const_cast<unsigned char*>(bytes(data)) + read;
        stream.avail_in = in;
        stream.next_out = bytes(output);
        stream.avail_out = out;
        const int state = ::inflate(&stream, Z_NO_FLUSH);
        const uInt taken = in - stream.avail_in;
        read += taken;
        produced = out - stream.avail_out;
        // The end of a stream counts only at the end of the data. Bytes after it make zlib and raw
        // data corrupt; in gzip they must form another whole part.
        if (state == Z_STREAM_END) {
            if (read == data.size()) return Progress::finished;
            // A gzip file may consist of several parts in a row.
            return window == gzip_window && inflateReset(&stream) == Z_OK ? Progress::more : Progress::corrupt;
        }
        // Without progress the data is cut.
        if (state != Z_OK || (taken == 0 && produced == 0)) return Progress::corrupt;
        return Progress::more;
    });
}

}

std::string to_hex(std::string_view data) {
    // One byte more than the digits, for the zero that libsodium writes at the end; pop_back takes
    // it off again.
    std::string text(data.size() * 2 + 1, '\0');
    sodium_bin2hex(text.data(), text.size(), bytes(data), data.size());
    text.pop_back();
    return text;
}

// Takes digits in either case. An odd length fails before decoding, and with a null end pointer
// libsodium refuses text that it can't read to its end.
Result<std::string> from_hex(std::string_view text) {
    std::string data(text.size() / 2, '\0');
    std::size_t size = 0;
    if (text.size() % 2 != 0 ||
        sodium_hex2bin(bytes(data.data()), data.size(), text.data(), text.size(), nullptr, &size, nullptr) != 0 ||
        size != data.size())
        return fail("not hexadecimal");
    return data;
}

bool is_hex(std::string_view text, std::size_t length) { return text.size() == length && from_hex(text); }
bool is_lower_hex(std::string_view text, std::size_t length) {
    return text.size() == length && text.find_first_not_of("0123456789abcdef") == text.npos;
}

std::string to_base64(std::string_view data, Base64 alphabet, bool padded) {
    // The length from libsodium counts the closing zero, which is removed below.
    std::string text(sodium_base64_encoded_len(data.size(), variant(alphabet, padded)), '\0');
    sodium_bin2base64(text.data(), text.size(), bytes(data), data.size(), variant(alphabet, padded));
    text.pop_back();
    return text;
}

Result<std::string> from_base64(std::string_view text, Base64 alphabet, bool padded) {
    // Room for three bytes from each four characters, and three more for an incomplete group: 6
    // characters without padding get 6 bytes of room and need 4.
    std::string data(text.size() / 4 * 3 + 3, '\0');
    std::size_t size = 0;
    const char* end = nullptr;
    // Given an end pointer, libsodium stops at the first foreign character without failing, so the
    // comparison with the text's end is what refuses it.
    if (sodium_base642bin(bytes(data.data()), data.size(), text.data(), text.size(), nullptr, &size, &end,
                          variant(alphabet, padded)) != 0 ||
        end != text.data() + text.size())
        return fail("not Base64");
    data.resize(size);
    return data;
}

// Brings the text into the URL-safe form without padding, then decodes strictly: "+/8=" becomes
// "-_8" and gives the bytes FB FF.
Result<std::string> from_any_base64(std::string_view text) {
    std::string plain;
    plain.reserve(text.size());
    for (char c : text)
        if (!is_ascii_space(c)) plain += c == '+' ? '-' : c == '/' ? '_' : c;
    // Base64 needs two at most. A third stays and makes the strict decoder fail.
    for (int i = 0; i < 2 && plain.ends_with('='); ++i) plain.pop_back();
    return from_base64(plain, Base64::url_safe, false);
}

std::string gzip(std::string_view data, int level) { return deflate_with(gzip_window, data, level); }
Result<std::string> gunzip(std::string_view data, std::size_t limit) { return inflate_with(gzip_window, data, limit); }
// Shares its name with zlib's function, so deflate_with must write ::deflate to reach the library;
// the same holds for inflate.
std::string deflate(std::string_view data, int level) { return deflate_with(zlib_window, data, level); }
Result<std::string> inflate(std::string_view data, std::size_t limit) { return inflate_with(zlib_window, data, limit); }
Result<std::string> inflate_raw(std::string_view data, std::size_t limit) {
    return inflate_with(raw_window, data, limit);
}

// With a checksum: what a disk has damaged may still unpack, to something else.
std::string zstd(std::string_view data, int level) {
    const std::unique_ptr<ZSTD_CCtx, std::size_t (*)(ZSTD_CCtx*)> context(ZSTD_createCCtx(), ZSTD_freeCCtx);
    ZSTD_CCtx_setParameter(context.get(), ZSTD_c_compressionLevel, level);
    // ZSTD_compress2 takes its settings from the context. unzstd needs none: the frame says that
    // it has a checksum, and a mismatch arrives there as an error.
    ZSTD_CCtx_setParameter(context.get(), ZSTD_c_checksumFlag, 1);
    std::string output(ZSTD_compressBound(data.size()), '\0');
    const std::size_t size = ZSTD_compress2(context.get(), output.data(), output.size(), data.data(), data.size());
    if (ZSTD_isError(size)) throw std::runtime_error("compression failed");
    output.resize(size);
    return output;
}

Result<std::string> unzstd(std::string_view data, std::size_t limit) {
    std::unique_ptr<ZSTD_DStream, std::size_t (*)(ZSTD_DStream*)> stream(ZSTD_createDStream(), ZSTD_freeDStream);
    // The library moves input.pos forward, which carries the position from one call to the next.
    ZSTD_inBuffer input{data.data(), data.size(), 0};
    return unpack(data.size(), limit, [&](char* output, std::size_t room, std::size_t& produced) {
        ZSTD_outBuffer target{output, room, 0};
        const std::size_t before = input.pos;
        const std::size_t left = ZSTD_decompressStream(stream.get(), &target, &input);
        produced = target.pos;
        if (ZSTD_isError(left)) return Progress::corrupt;
        // Zero means that a frame is complete and written out. If input remains, the next call
        // begins another frame, so several in a row unpack to one text.
        if (left == 0 && input.pos == input.size) return Progress::finished;
        return produced == 0 && input.pos == before ? Progress::corrupt : Progress::more;
    });
}

std::string brotli(std::string_view data, int quality) {
    std::string output(BrotliEncoderMaxCompressedSize(data.size()), '\0');
    // Holds the room on the way in and the length written on the way out.
    std::size_t size = output.size();
    if (!BrotliEncoderCompress(quality, BROTLI_DEFAULT_WINDOW, BROTLI_MODE_GENERIC, data.size(), bytes(data), &size,
                               bytes(output.data())))
        throw std::runtime_error("compression failed");
    output.resize(size);
    return output;
}

Result<std::string> unbrotli(std::string_view data, std::size_t limit) {
    std::unique_ptr<BrotliDecoderState, void (*)(BrotliDecoderState*)> decoder(
        BrotliDecoderCreateInstance(nullptr, nullptr, nullptr), BrotliDecoderDestroyInstance);
    // The decoder moves next_in and left_in itself, so they must outlive the single calls.
    const unsigned char* next_in = bytes(data);
    std::size_t left_in = data.size();
    return unpack(data.size(), limit, [&](char* output, std::size_t room, std::size_t& produced) {
        unsigned char* next_out = bytes(output);
        std::size_t left_out = room;
        const auto state =
            BrotliDecoderDecompressStream(decoder.get(), &left_in, &next_in, &left_out, &next_out, nullptr);
        produced = room - left_out;
        if (state == BROTLI_DECODER_RESULT_NEEDS_MORE_OUTPUT) return Progress::more;
        // All the remaining input is offered each time, so a wish for more means that the data is
        // cut. Bytes after the end are refused too.
        return state == BROTLI_DECODER_RESULT_SUCCESS && left_in == 0 ? Progress::finished : Progress::corrupt;
    });
}

}
