/*
 * Finds a Windows program's version by following its headers to the section table, from there to
 * the resources, and through their directories to the version block. Each step reads a few numbers
 * at a computed place and gives up with an empty result when one can't be read or doesn't fit. The
 * steps depend on their order: place_of() needs the section fields, and find_entry() needs the
 * start of the resources.
 */
#include "platform/system/file_version.hpp"
#include <cstring>
#include "base/core/file_streams.hpp"

namespace tarnivel {

namespace {

// Both limits bound the work that a damaged file can cause.
constexpr std::size_t largest_version = 1 << 20, most_entries = 4096;
constexpr std::uint32_t version_resource = 16, fixed_info_signature = 0xFEEF04BD;

// The parts of a program file that lead to its resources. Every place is checked against the file's end by the reader.
class ProgramFile {
public:
    explicit ProgramFile(FileReader file) : file_(std::move(file)) {}

    std::optional<std::string> version() {
        const auto header = number<std::uint32_t>(0x3c);
        // A number that can't be read is an empty optional and so differs from the expected value,
        // which makes a file that is too short fail here too.
        if (!header || number<std::uint16_t>(0) != 0x5a4d || number<std::uint32_t>(*header) != 0x4550) return {};
        const std::uint64_t optional_header = *header + 24;
        const bool is_64_bit = number<std::uint16_t>(optional_header) == 0x20b;
        // A count that can't be read becomes 0, and place_of() then finds nothing.
        sections_at_ = optional_header + number<std::uint16_t>(*header + 20).value_or(0);
        sections_ = number<std::uint16_t>(*header + 6).value_or(0);
        // The address wanted is in the third entry of a table with 8 bytes each, so it lies 128
        // bytes into this header for 64-bit programs and 112 for others.
        const auto address = number<std::uint32_t>(optional_header + (is_64_bit ? 112 : 96) + 2 * 8);
        const auto resources = address ? place_of(*address) : std::nullopt;
        if (!resources) return {};
        resources_ = *resources;

        // Type, name and language; whichever comes first of the latter two
        auto entry = find_entry(0, version_resource);
        // The mask takes off the bit that marks a directory. The number of levels is fixed, so a
        // directory that leads back to itself can't keep the loop going.
        for (int level = 0; entry && level < 2; ++level) entry = find_entry(*entry & 0x7fffffff, {});
        return entry ? fixed_version(resources_ + *entry) : std::nullopt;
    }

private:
    template <class T>
    std::optional<T> number(std::uint64_t place) {
        // The bytes are taken over as they are, which relies on a little-endian machine like the
        // file's format.
        T value = 0;
        if (!file_.skip_to(place) || file_.read(reinterpret_cast<char*>(&value), sizeof value) != sizeof value)
            return {};
        return value;
    }

    // Turns an address in the loaded program into a place in the file. With a section that begins
    // at 0x1000, has 0x200 bytes and lies at 0x400 in the file, 0x1010 gives 0x410 and 0x1200
    // gives nothing.
    std::optional<std::uint64_t> place_of(std::uint32_t address) {
        for (std::uint16_t i = 0; i < sections_; ++i) {
            const std::uint64_t section = sections_at_ + 40u * i;
            const auto begin = number<std::uint32_t>(section + 12), size = number<std::uint32_t>(section + 16);
            const auto place = number<std::uint32_t>(section + 20);
            if (begin && size && place && address >= *begin && address - *begin < *size)
                return std::uint64_t(*place) + (address - *begin);
        }
        return {};
    }

    // Where the entry of a directory leads: to another one with the highest bit set, else to data.
    std::optional<std::uint32_t> find_entry(std::uint32_t directory, std::optional<std::uint32_t> id) {
        const std::uint64_t begin = resources_ + directory;
        const auto named = number<std::uint16_t>(begin + 12), numbered = number<std::uint16_t>(begin + 14);
        if (!named || !numbered) return {};
        const std::size_t count = std::min<std::size_t>(*named + *numbered, most_entries);
        for (std::size_t i = 0; i < count; ++i) {
            const std::uint64_t entry = begin + 16 + 8 * i;
            // Without an id the first entry will do.
            if (!id || number<std::uint32_t>(entry) == id) return number<std::uint32_t>(entry + 4);
        }
        return {};
    }

    std::optional<std::string> fixed_version(std::uint64_t data_entry) {
        // Unlike the directories' offsets, which count from resources_, this is an address and has
        // to go through place_of().
        const auto address = number<std::uint32_t>(data_entry), size = number<std::uint32_t>(data_entry + 4);
        const auto place = address ? place_of(*address) : std::nullopt;
        if (!place || !size || *size > largest_version) return {};
        // A length, a kind and the words "VS_VERSION_INFO" come first.
        constexpr std::size_t fixed_info = 40, needed = fixed_info + 52;
        if (*size < needed || number<std::uint32_t>(*place + fixed_info) != fixed_info_signature) return {};
        const auto high = number<std::uint32_t>(*place + fixed_info + 8);
        const auto low = number<std::uint32_t>(*place + fixed_info + 12);
        if (!high || !low) return {};
        // Each number holds two parts of 16 bits: 0x0010000F and 0x0281143A give "16.15.641.5178".
        return fmt::format("{}.{}.{}.{}", *high >> 16, *high & 0xffff, *low >> 16, *low & 0xffff);
    }

    FileReader file_;
    std::uint64_t sections_at_ = 0, resources_ = 0;
    std::uint16_t sections_ = 0;
};

}

std::optional<std::string> windows_file_version(const std::filesystem::path& path) {
    auto file = FileReader::open(path);
    if (!file || !file->size()) return {};
    return ProgramFile(*std::move(file)).version();
}

}
