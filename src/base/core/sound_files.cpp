#include "base/core/sound_files.hpp"
#include <algorithm>
#include <bit>
#include <cstring>
#include <optional>

namespace tarnivel {

namespace {

template <class T>
void append_number(std::string& bytes, T value) {
    static_assert(std::endian::native == std::endian::little);
    bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
}

template <class T>
T number_at(std::string_view bytes, std::size_t at) {
    T value;
    std::memcpy(&value, bytes.substr(at, sizeof value).data(), sizeof value);
    return value;
}

std::optional<WavFile> read_format(std::string_view chunk) {
    constexpr std::size_t plain = 16, with_kind = 26;
    constexpr std::uint16_t extensible = 0xFFFE;  // what it is then stands further on
    if (chunk.size() < plain) return {};
    WavFile file{.encoding = number_at<std::uint16_t>(chunk, 0),
                 .channels = number_at<std::uint16_t>(chunk, 2),
                 .sample_bits = number_at<std::uint16_t>(chunk, 14),
                 .samples_a_second = number_at<std::uint32_t>(chunk, 4)};
    if (file.encoding == extensible && chunk.size() >= with_kind) file.encoding = number_at<std::uint16_t>(chunk, 24);
    return file;
}

}

std::string mono_wav(std::span<const std::int16_t> samples, std::uint32_t samples_a_second) {
    constexpr std::uint16_t uncompressed = 1, channels = 1, sample_size = 2;
    const auto size = static_cast<std::uint32_t>(samples.size_bytes());
    std::string wav;
    wav.reserve(size + 44);
    wav += "RIFF";
    append_number(wav, size + 36);
    wav += "WAVEfmt ";
    append_number(wav, std::uint32_t{16});
    append_number(wav, uncompressed);
    append_number(wav, channels);
    append_number(wav, samples_a_second);
    append_number(wav, samples_a_second * channels * sample_size);
    append_number(wav, std::uint16_t{channels * sample_size});
    append_number(wav, std::uint16_t{sample_size * 8});
    wav += "data";
    append_number(wav, size);
    return wav.append(reinterpret_cast<const char*>(samples.data()), size);
}

Result<WavFile> read_wav(std::string_view bytes) {
    constexpr std::size_t file_head = 12, chunk_head = 8;
    if (bytes.size() < file_head || !bytes.starts_with("RIFF") || bytes.substr(8, 4) != "WAVE") return fail("corrupt");
    bytes.remove_prefix(file_head);
    std::optional<WavFile> file;
    while (bytes.size() >= chunk_head) {
        const std::string_view name = bytes.substr(0, 4);
        const std::size_t size = number_at<std::uint32_t>(bytes, 4);
        bytes.remove_prefix(chunk_head);
        const std::string_view chunk = bytes.substr(0, size);
        if (name == "fmt ") {
            file = read_format(chunk);
        } else if (name == "data" && file) {
            file->samples = chunk;
            file->is_cut = chunk.size() < size;
            return *file;
        }
        bytes.remove_prefix(std::min(size + size % 2, bytes.size()));
    }
    return fail("corrupt");
}

}
