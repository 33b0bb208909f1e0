/*
 * Checks what is read from a picture's encoded bytes: its points, its scans and whether it is a
 * picture at all. Pictures made by ffmpeg cover the four formats, and GIFs put together byte by
 * byte cover frames and blocks that could make the size come out too small.
 */
#include "commands/companion/pets/pictures.hpp"
#include "support/recording/made_video.hpp"

namespace tarnivel::pets {
namespace {

std::string picture(const char* kind, const char* coder) {
    return test::made_by_ffmpeg(
        {"-f", "lavfi", "-i", "color=red:s=300x170", "-frames:v", "1", "-c:v", coder, "-f", kind, "-"});
}

TEST(Pictures, TellTheirSizeBeforeTheyAreDecoded) {
    const struct {
        const char *kind, *coder;
    } cases[] = {{"image2pipe", "png"}, {"image2pipe", "mjpeg"}, {"gif", "gif"}, {"webp", "libwebp"}};
    for (const auto& [kind, coder] : cases) {
        const std::string made = picture(kind, coder);
        EXPECT_EQ(read_picture(made).value().points, 300u * 170) << coder;
        EXPECT_EQ(read_picture(made).value().scans, 1u) << coder;
        EXPECT_FALSE(read_picture(made.substr(0, 1))) << coder;
    }
}

// Who draws one reads four bytes of each control block, and three of each that tells how often it repeats.
TEST(Pictures, AGifHidesNoFrame) {
    // The lengths are given because the bytes hold zeros, which would end a plain string. This
    // screen is 2x3 and has no colour table.
    const std::string screen("GIF89a\2\0\3\0\0\0\0", 13), control("!\xf9\4\0\0\0\0\0", 8);
    // The second frame starts at 5 across and 512 down (\0\2, low byte first), so it reaches to 5
    // + 2 = 7 and 512 + 3 = 515.
    const std::string frame(",\0\0\0\0\2\0\3\0\0\2\1\0\0", 14), moved(",\5\0\0\2\2\0\3\0\0\2\1\0\0", 14);
    // The flags 0x81 announce four colours of three bytes. They are all commas, the sign that
    // starts a frame, so a reader that doesn't skip these 12 bytes would find frames in them.
    const std::string coloured =
        std::string(",\0\0\0\0\7\0\3\0\x81", 10) + std::string(12, ',') + std::string("\2\0", 2);
    const std::string repeats = "!\xff\vNETSCAPE2.0", once("\3\1\0\0", 4), none(1, '\0');
    const struct {
        const char* name;
        std::string blocks;
        std::uint64_t points;  // none where it is no picture
    } cases[] = {
        {"a frame", control + frame + ";", 2 * 3},
        {"a second one beside the screen", frame + control + moved + ";", 7 * 515},
        {"one with colours of its own", coloured + frame + ";", 7 * 3},
        {"what comes after the end", frame + ";" + moved, 2 * 3},
        {"a comment", "!\xfe\xe" + moved + none + frame + ";", 2 * 3},
        {"a text", "!\1\f" + std::string(12, ',') + "\1," + none + frame + ";", 2 * 3},
        {"one that repeats", repeats + once + none + frame + ";", 2 * 3},
        {"a short control block", std::string("!\xf9\1\0\0", 5) + frame + ";", 0},
        {"two of them", std::string("!\xf9\4\0\0\0\0\1\0\0", 10) + frame + ";", 0},
        {"a short word on repeating", repeats + once + std::string("\1\1\0", 3) + frame + ";", 0},
        {"another", "!\xff\vANIMEXTS1.0" + std::string("\1\1\0", 3) + frame + ";", 0},
        {"something between two frames", frame + none + frame + ";", 0},
        {"one that breaks off", control + frame, 0},
        {"one that breaks off in a frame", frame.substr(0, 12), 0},
    };
    for (const auto& [name, blocks, points] : cases)
        EXPECT_EQ(read_picture(screen + blocks).value_or(Picture()).points, points) << name;
}

}
}
