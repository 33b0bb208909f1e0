#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include "base/core/result.hpp"

namespace tarnivel {

// A WAV file of one channel, 16 bits a sample
std::string mono_wav(std::span<const std::int16_t> samples, std::uint32_t samples_a_second);

struct WavFile {
    static constexpr std::uint16_t whole_numbers = 1;
    std::uint16_t encoding = 0, channels = 0, sample_bits = 0;
    std::uint32_t samples_a_second = 0;
    std::string_view samples;  // part of what was read
    bool is_cut = false;       // fewer are there than the file says
};
Result<WavFile> read_wav(std::string_view bytes);  // fails with "corrupt"

}
