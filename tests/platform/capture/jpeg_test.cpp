#include "platform/capture/jpeg.hpp"
#include <gtest/gtest.h>
#include <cstdio>
// After the header that it needs
#include <jpeglib.h>

namespace tarnivel {
namespace {

struct Decoded {
    unsigned width = 0, height = 0;
    int colour_detail = 0;  // 1: as sharp as brightness
    std::vector<std::uint8_t> first_point;
};

Decoded decode(const std::string& jpeg) {
    jpeg_decompress_struct state{};
    jpeg_error_mgr errors{};
    state.err = ::jpeg_std_error(&errors);
    ::jpeg_create_decompress(&state);
    ::jpeg_mem_src(&state, reinterpret_cast<const unsigned char*>(jpeg.data()), jpeg.size());
    ::jpeg_read_header(&state, true);
    const int detail = state.comp_info[0].h_samp_factor;
    ::jpeg_start_decompress(&state);
    std::vector<std::uint8_t> row(std::size_t{3} * state.output_width);
    JSAMPROW rows = row.data();
    ::jpeg_read_scanlines(&state, &rows, 1);
    Decoded decoded{state.output_width, state.output_height, detail, {row.begin(), row.begin() + 3}};
    ::jpeg_destroy_decompress(&state);
    return decoded;
}

TEST(Jpeg, KeepsSizeAndColours) {
    BgrFrame frame{33, 17, {}};
    for (int i = 0; i < 33 * 17; ++i) frame.pixels.insert(frame.pixels.end(), {0x9f, 0x4f, 0x1f});
    for (const auto& [quality, detail] : {std::pair(-1, 2), std::pair(89, 2), std::pair(90, 1), std::pair(255, 1)}) {
        const Decoded seen = decode(encode_jpeg(frame, quality).value());
        EXPECT_EQ(std::pair(seen.width, seen.height), std::pair(33u, 17u));
        EXPECT_EQ(seen.colour_detail, detail) << quality;
        if (quality < 50) continue;
        EXPECT_NEAR(seen.first_point[0], 0x1f, 3);
        EXPECT_NEAR(seen.first_point[2], 0x9f, 3);
    }
}

TEST(Jpeg, RefusesWhatIsNoPicture) {
    EXPECT_FALSE(encode_jpeg({}, 80));
    EXPECT_FALSE(encode_jpeg({10, 10, std::vector<std::uint8_t>(299)}, 80));
    EXPECT_FALSE(encode_jpeg({70'000, 1, std::vector<std::uint8_t>(210'000)}, 80)) << "longer than the format allows";
}

}
}
