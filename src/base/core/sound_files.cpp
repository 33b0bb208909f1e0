#include "base/core/sound_files.hpp"
#include <bit>

namespace tarnivel {

namespace {

template <class T>
void append_number(std::string& bytes, T value) {
    static_assert(std::endian::native == std::endian::little);
    bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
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

}
