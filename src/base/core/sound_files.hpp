#pragma once
#include <cstdint>
#include <span>
#include <string>

namespace tarnivel {

// A WAV file of one channel, 16 bits a sample
std::string mono_wav(std::span<const std::int16_t> samples, std::uint32_t samples_a_second);

}
