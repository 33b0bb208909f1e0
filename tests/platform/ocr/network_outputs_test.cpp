/*
 * Feeds hand-made numbers to the steps around the text networks, so no model is needed.
 * Probability maps become boxes in picture coordinates, class scores become text with a
 * confidence, and pictures become input tensors. A small cache of results by picture is tested
 * beside them. The expected values can be worked out by hand, and messages for malformed output
 * are compared word for word.
 */
#include <gmock/gmock.h>
#include "platform/ocr/resample.hpp"
#include "platform/ocr/result_cache.hpp"
#include "platform/ocr/text_boxes.hpp"
#include "platform/ocr/text_decoding.hpp"

namespace tarnivel {
namespace {

using testing::ElementsAre;
using testing::FloatNear;
using testing::IsEmpty;

// A map of 100 × 40 over a picture four times that size, with some places that are text.
struct Mark {
    Bounds place;
    float probability = 0.9F;
};
Tensor map_with(const std::vector<Mark>& marks) {
    // One value for each pixel, row after row: 40 rows of 100 are 4000, all 0 where nothing is
    // marked.
    Tensor map{{1, 1, 40, 100}, std::vector<float>(4000)};
    for (const auto& [place, probability] : marks)
        for (int y = place.y; y < place.y + place.height; ++y)
            for (int x = place.x; x < place.x + place.width; ++x)
                map.values[static_cast<std::size_t>(y * 100 + x)] = probability;
    return map;
}
std::vector<Bounds> boxes_of(const std::vector<Mark>& marks) {
    // The picture is 400 × 160, so a map pixel covers 4 × 4 of its pixels.
    const auto found = find_text_boxes(map_with(marks), 400, 160);
    std::vector<Bounds> places;
    for (const TextBox& box : found.value()) places.push_back(box.place);
    return places;
}

TEST(TextBoxes, AreLinesOfText) {
    EXPECT_THAT(boxes_of({}), IsEmpty());
    // The mark covers 40 to 120 across and 40 to 52 down in the picture. The box adds 8 pixels at
    // either side and 4 above and below, which gives 32 to 128 and 36 to 56.
    EXPECT_THAT(boxes_of({{{10, 10, 20, 3}}}), ElementsAre(Bounds{32, 36, 96, 20})) << "with room for whole letters";
    EXPECT_THAT(boxes_of({{{0, 0, 20, 3}}, {{90, 38, 10, 2}}}),
                ElementsAre(Bounds{0, 0, 88, 16}, Bounds{352, 148, 48, 12}))
        << "no box leaves the picture";
    EXPECT_THAT(boxes_of({{{10, 10, 3, 1}}}), IsEmpty()) << "three pixels are a speck";
    EXPECT_THAT(boxes_of({{{10, 10, 4, 1}}}), ElementsAre(Bounds{32, 36, 32, 12}));
    EXPECT_THAT(boxes_of({{{10, 10, 20, 3}, 0.34F}}), IsEmpty());
    // With their margins the two end at 88 and begin at 112. One map pixel more makes the gap 28,
    // and below they stay two boxes.
    EXPECT_THAT(boxes_of({{{10, 10, 10, 3}}, {{30, 11, 10, 3}}}), ElementsAre(Bounds{32, 36, 136, 24}))
        << "24 pixels apart: words of one line";
    EXPECT_THAT(boxes_of({{{10, 10, 10, 3}}, {{31, 11, 10, 3}}}).size(), 2);

    std::vector<Mark> columns;
    // Seven rows of two marks each, too far apart to be joined. Marks 3 and 8 are the weak ones.
    for (int i = 0; i < 14; ++i) columns.push_back({{i % 2 * 50, i / 2 * 6, 20, 1}, i == 3 || i == 8 ? 0.4F : 0.9F});
    const auto best = boxes_of(columns);
    ASSERT_EQ(best.size(), 12);
    // Without mark 3 the fourth box is mark 4, in the third row: 12 map rows down is 48 in the
    // picture, less the margin of 4.
    EXPECT_EQ(best[3].y, 2 * 24 - 4) << "the weakest two are left out, the others stay in their order";
}

TEST(TextBoxes, TakeMapsOfSeveralShapes) {
    const auto shape = [](std::vector<std::int64_t> dimensions, std::size_t values) {
        const auto found = find_text_boxes({std::move(dimensions), std::vector<float>(values, 1)}, 64, 64);
        return found ? fmt::format("{}", found->size()) : found.error().text();
    };
    // Sixteen values make a map even where the shape gives 0 for its height and width, and the
    // channel may come last as well.
    EXPECT_EQ(shape({1, 1, 0, 0}, 16), "1");
    EXPECT_EQ(shape({1, 4, 4, 1}, 16), "1");
    EXPECT_EQ(shape({}, 15), "Unexpected recognizer model output: unsupported detector output shape [] len 15");
    // The shape has the height first, the message the width: 5 × 4 needs 20 values.
    EXPECT_EQ(shape({1, 1, 4, 5}, 16),
              "Unexpected recognizer model output: detector output length 16 is smaller than map 5x4");
}

TEST(TextDecoding, ReadsWhatTheNetworkSays) {
    const auto characters = character_list("a\r\nb\n\nc\n");
    // Position is the class number, so the empty line in the middle keeps its place. Line ends of
    // both kinds are cut, the blank goes first and a space is added at the end.
    EXPECT_THAT(characters, ElementsAre("blank", "a", "b", "", "c", " "));
    const auto decode = [&](const std::vector<std::size_t>& steps) {
        Tensor scores{{1, static_cast<std::int64_t>(steps.size()), 6}, std::vector<float>(6 * steps.size(), 0.1F)};
        // The wanted class stands out from the 0.1 of the others. The first step is less sure than
        // the rest, so that an average can be told from a maximum.
        for (std::size_t i = 0; i < steps.size(); ++i) scores.values[6 * i + steps[i]] = i == 0 ? 0.5F : 0.75F;
        return decode_text(scores, characters).value();
    };
    // Repeats in a row count once, and a blank between them starts the letter anew: a, a, blank,
    // a, b, b is "aab".
    EXPECT_EQ(decode({0, 1, 1, 0, 1, 2, 2}).text, "aab");
    const RecognizedText padded = decode({5, 4, 5});
    EXPECT_EQ(padded.raw_text, " c ");
    EXPECT_EQ(padded.text, "c");
    // The trimmed spaces still count: (0.5 + 0.75 + 0.75) / 3.
    EXPECT_NEAR(padded.confidence, 2.0 / 3, 1e-6);
    EXPECT_EQ(decode({5, 0, 5}).confidence, 0) << "only spaces";

    const auto failure = [&](std::vector<std::int64_t> shape, std::size_t count) {
        return decode_text({std::move(shape), std::vector<float>(count)}, characters).error().text();
    };
    const std::string unexpected = "Unexpected recognizer model output: ";
    EXPECT_EQ(failure({}, 6), unexpected + "empty output tensor shape");
    EXPECT_EQ(failure({2, 40, 6}, 6), unexpected + "expected batch size 1, received [2, 40, 6]");
    EXPECT_EQ(failure({1, 0}, 6), unexpected + "class dimension must be positive");
    EXPECT_EQ(failure({1, 1, 7}, 7), unexpected + "charset size 6 does not match class count 7");
    EXPECT_EQ(failure({1, 1, 6}, 7), unexpected + "logit buffer length 7 is not divisible by class count 6");
}

TEST(Resample, ScalesAndFills) {
    // Two columns, dark and light; two pixels are asked for in their place, and one beside them.
    const BgrFrame picture{2, 1, {0, 10, 20, 100, 110, 121}};
    Tensor tensor;
    fill_image_tensor(tensor, picture,
                      {.width = 5,
                       .height = 1,
                       .content_width = 4,
                       .fill = 50,
                       .pixel_centre = 0.5F,
                       .whole_samples = true,
                       .mean = {0, 10, 0},
                       .scale = {1, 2, 1}});
    EXPECT_THAT(tensor.shape, ElementsAre(1, 3, 1, 5));
    // The values lie channel by channel. The four samples fall at -0.25, 0.25, 0.75 and 1.25
    // between the two pixels, and the outer ones are held at the edge. In the third channel 45.25
    // and 95.75 are rounded to 45 and 96. The second is shifted and scaled afterwards, its filling
    // too: (50 - 10) × 2 = 80.
    EXPECT_THAT(tensor.values, ElementsAre(0, 25, 75, 100, 50, 0, 50, 150, 200, 80, 20, 45, 96, 121, 50));
}

TEST(ResultCache, ForgetsWhatWasUsedLongestAgo) {
    const auto picture = [](std::uint8_t colour, int width = 1) {
        return BgrFrame{width, 1, std::vector<std::uint8_t>(static_cast<std::size_t>(3 * width), colour)};
    };
    // Room for two results and nine bytes of pictures, where a pixel takes three bytes.
    ResultCache<int> cache(2, 9);
    cache.insert(picture(1), 1);
    cache.insert(picture(2), 2);
    // Finding counts as use, so picture 2 is now the oldest and goes when 3 comes.
    EXPECT_EQ(cache.find(picture(1)), 1);
    cache.insert(picture(3), 3);
    EXPECT_EQ(cache.find(picture(2)), std::nullopt);
    EXPECT_EQ(cache.find(picture(1)), 1);
    cache.insert(picture(4, 3), 4);
    EXPECT_EQ(cache.find(picture(1)), std::nullopt) << "no room beside the large one";
    // Twelve bytes can't fit even in an empty cache. It is turned away without driving out picture
    // 4.
    cache.insert(picture(5, 4), 5);
    EXPECT_EQ(cache.find(picture(5, 4)), std::nullopt) << "too large itself";
    EXPECT_EQ(cache.find(picture(4, 3)), 4);
}

}
}
