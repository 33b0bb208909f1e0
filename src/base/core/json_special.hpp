#pragma once
#include <bit>
#include <cstdint>
#include <cstring>

namespace tarnivel {

// Tests eight bytes at once for what a JSON text can't hold as it is: quotation marks, backslashes and control
// characters. The lowest bit that is set lies in the first such byte; the bits above it mean nothing.
inline std::uint64_t special_marks(const char* at) {
    static_assert(std::endian::native == std::endian::little);
    constexpr std::uint64_t each = 0x0101010101010101;
    std::uint64_t bytes;
    std::memcpy(&bytes, at, 8);
    // Taking 1 from a byte sets its highest bit if it was 0, or above 0x80, which the "and not" rules out. A borrow
    // marks only bytes behind a true one.
    const std::uint64_t quotes = bytes ^ (each * '"');
    const std::uint64_t backslashes = bytes ^ (each * '\\');
    const std::uint64_t found =
        ((quotes - each) & ~quotes) | ((backslashes - each) & ~backslashes) | ((bytes - each * ' ') & ~bytes);
    return found & (each * 0x80);
}

// The first byte that a JSON text can't hold as it is, else the end.
inline const char* find_special(const char* begin, const char* end) {
    const char* at = begin;
    for (; end - at >= 8; at += 8)
        if (const std::uint64_t marks = special_marks(at)) return at + std::countr_zero(marks) / 8;
    if (at == end) return end;
    if (end - begin >= 8) {
        // The last eight bytes once more; those seen before had none.
        const std::uint64_t marks = special_marks(end - 8);
        return marks ? end - 8 + std::countr_zero(marks) / 8 : end;
    }
    while (at != end && static_cast<unsigned char>(*at) >= ' ' && *at != '"' && *at != '\\') ++at;
    return at;
}

}
