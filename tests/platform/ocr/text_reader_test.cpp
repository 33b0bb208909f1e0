/*
 * Runs the real text models on pictures drawn by the test and compares what they read with what
 * was drawn. The detector finds the places of text in a whole picture, the strips are cropped
 * there, and the recognizer reads one strip at a time. The last test sets up folders with missing
 * or broken model files and checks the message for each.
 */
#include "platform/ocr/text_reader.hpp"
#include <gmock/gmock.h>
#include "support/drawn_text/drawn_text.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

template <class T>
std::string error_of(const Result<T>& result) {
    // Empty for a success, so it can both explain a failed assertion and be compared with an
    // expected message.
    return result ? "" : result.error().text();
}

TEST(TextReader, ReadsNamesAboveHeads) {
    auto recognizer = open_text_recognizer();
    ASSERT_TRUE(recognizer) << error_of(recognizer);
    // The last name makes sure that the character list goes beyond Latin letters.
    for (const char* name : {"Hide on bush", "Ruler King", "xX Teemo 99", "旅行者"}) {
        const auto read =
            (*recognizer)->recognize_text(test::draw_text({.text = name, .width = 120, .height = 20, .x = 3, .y = 0}));
        ASSERT_TRUE(read) << error_of(read);
        EXPECT_EQ(read->text, name);
        EXPECT_GT(read->confidence, 0.88) << name;
    }
    // A small grey one, and none at all
    const auto small = (*recognizer)
                           ->recognize_text(test::draw_text(
                               {.text = "Ruler King", .width = 90, .height = 14, .x = 2, .y = 0, .size = 11}));
    EXPECT_EQ(small->text, "Ruler King");
    // A strip without text is a success with confidence 0, not an error.
    const auto nothing = (*recognizer)->recognize_text(test::draw_text({.text = ""}));
    EXPECT_EQ(nothing->text, "");
    EXPECT_EQ(nothing->confidence, 0);

    EXPECT_EQ(error_of((*recognizer)->recognize_text({})),
              "Invalid text strip input: width and height must both be positive");
    // Three bytes for each pixel: 2 × 2 × 3 is 12, and one is missing.
    EXPECT_EQ(error_of((*recognizer)->recognize_text({2, 2, std::vector<std::uint8_t>(11)})),
              "Invalid text strip input: expected 12 bytes for 2x2, received 11");
}

TEST(TextReader, FindsTheLinesOfAChat) {
    // Every byte is 30, which is 0x1E, the background of the drawn lines. Their edges therefore
    // don't show in the chat and can't be taken for something to read.
    BgrFrame chat{645, 344, std::vector<std::uint8_t>(std::size_t{645 * 344 * 3}, 30)};
    const std::vector<std::string> lines = {"Faker (Ahri): Garen Flash", "Keria (Thresh): Vi no Flash"};
    for (std::size_t i = 0; i < lines.size(); ++i)
        test::put_picture(chat, test::draw_text({.text = lines[i], .width = 300, .background = 0x1E1E1E}), 20,
                          100 + 60 * static_cast<int>(i));
    auto detector = open_text_detector();
    auto recognizer = open_text_recognizer();
    ASSERT_TRUE(detector && recognizer) << error_of(detector) << error_of(recognizer);

    const auto found = (*detector)->detect_text_boxes(chat);
    ASSERT_TRUE(found) << error_of(found);
    std::vector<std::string> read;
    // The boxes come from top to bottom, as the comparison with `lines` depends on their order.
    for (const TextBox& box : found->boxes) {
        EXPECT_GT(box.score, 0.35);
        read.push_back((*recognizer)->recognize_text(crop_frame(chat, box.place))->text);
    }
    EXPECT_EQ(read, lines);

    const auto again = (*detector)->detect_text_boxes(chat);
    EXPECT_EQ(again->boxes.size(), lines.size());
    // The boxes are those of the first call, and a time of 0 marks an answer for which the network
    // did not run.
    EXPECT_EQ(again->inference_ms, 0) << "the same picture isn't looked at twice";
    EXPECT_THAT(
        (*detector)->detect_text_boxes({40, 40, std::vector<std::uint8_t>(std::size_t{40 * 40 * 3}, 90)})->boxes,
        IsEmpty());
}

TEST(TextReader, TellsWhyThereIsNone) {
    const test::TemporaryFolder folder;
    const TextModels models = text_models_in(folder.path());
    EXPECT_EQ(error_of(create_text_detector(models.detector)), "Missing recognizer asset: " + models.detector.string());
    // The character list is missing from the empty folder too, but the model is looked for first.
    EXPECT_EQ(error_of(create_text_recognizer(models.recognizer, models.characters)),
              "Missing recognizer asset: " + models.recognizer.string());
    // The name has to be the one that text_models_in() gives the detector, or the file would still
    // count as missing.
    folder.write("ch_PP-OCRv4_det_infer.onnx", "no model");
    EXPECT_EQ(error_of(create_text_detector(models.detector)), "Invalid model: Failed to load model from memory");
    // Replaces the text written before. An empty file has a message of its own and doesn't reach
    // the parser.
    folder.write("ch_PP-OCRv4_det_infer.onnx", "");
    EXPECT_EQ(error_of(create_text_detector(models.detector)), "Invalid model: Model data is empty");
}

}
}
