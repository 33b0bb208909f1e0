/*
 * Feeds LocalRecognizerSet with scripted recognizers and checks how it cuts long sound, joins the
 * texts and decides when to ask the English model. The fixture's read() scripts what the first
 * model hears, loads a new set and transcribes; the lists of pieces and loads show which models
 * were used and for how much sound. The cleaning and joining of texts is also tested directly.
 */
#include "services/voice/local_recognizers.hpp"
#include <gmock/gmock.h>

namespace tarnivel::voice {
namespace {

using testing::ElementsAre;

// Reads one text after the other, and says how much sound it was given.
class ScriptedRecognizer : public SpeechRecognizer {
public:
    ScriptedRecognizer(std::vector<std::string> texts, std::vector<std::size_t>& pieces)
        : texts_(std::move(texts)), pieces_(pieces) {}
    Result<std::string> read(SoundSamples samples) override {
        pieces_.push_back(samples.size());
        // Starts over after the last text, so one text serves any number of pieces.
        return texts_.at(next_++ % texts_.size());
    }

private:
    const std::vector<std::string> texts_;
    std::size_t next_ = 0;
    // Belongs to the fixture, so the sizes are still there when the recognizer is gone.
    std::vector<std::size_t>& pieces_;
};

class LocalRecognizersTest : public testing::Test {
protected:
    // Loads a new set each time, so every call starts again with the first of its texts.
    std::string read(std::size_t samples, const std::string& language, std::vector<std::string> texts) {
        heard = std::move(texts);
        auto set = LocalRecognizerSet::load_local_recognizers({.hot_words = "Ahri", .language = language}, loaders);
        const auto transcript =
            set->transcribe_pieces(Scope(), std::vector<float>(samples, 0.5F), loaders, [this] { return has_english; });
        return transcript ? transcript->text + (transcript->whisper_was_used ? " (whisper)" : "")
                          : transcript.error().text();
    }

    // The lists of loads and pieces grow over the calls of a test, and later checks include the
    // earlier entries.
    std::vector<std::string> heard, heard_in_english{"enemy mid no flash"}, english_loads;
    std::vector<std::size_t> pieces, english_pieces;
    bool has_english = true;
    const RecognizerLoaders loaders{
        .funasr = [this](const std::filesystem::path&, const std::string&) -> LoadedRecognizer {
            return std::make_unique<ScriptedRecognizer>(heard, pieces);
        },
        .whisper = [this](const std::filesystem::path&, const std::string& language) -> LoadedRecognizer {
            english_loads.push_back(language);
            // No text to read stands for a model that fails to load.
            if (heard_in_english.empty()) return fail("none");
            return std::make_unique<ScriptedRecognizer>(heard_in_english, english_pieces);
        }};
};

TEST_F(LocalRecognizersTest, ReadLongSpeechInPiecesWithoutSeams) {
    // One sample over 128,000 makes two pieces of nearly equal length. Both texts have "我们该打" at
    // the seam, and it is kept once.
    EXPECT_EQ(read(128'001, "zh", {"我们该打", "我们该打大龙 现在"}), "我们该打 大龙 现在");
    EXPECT_THAT(pieces, ElementsAre(64'001, 64'000));
    EXPECT_EQ(read(128'000, "zh", {"打龙"}), "打龙");
    // Two pieces from before and one new: 128,000 samples still go in one.
    EXPECT_EQ(pieces.size(), 3u);
    // The repeated "should take" is found in spite of the capital letter.
    EXPECT_EQ(clean_transcript(append_piece_text("we should take", "Should take the dragon now")),
              "we should take the dragon now");
}

TEST_F(LocalRecognizersTest, AskTheEnglishModelAboutEnglish) {
    EXPECT_EQ(read(1000, "auto", {"对面中单没闪"}), "对面中单没闪");
    EXPECT_THAT(english_loads, ElementsAre());
    // What the first model made of it is in Latin letters, so the English model is loaded and its
    // text taken. For "auto" it is given no language.
    EXPECT_EQ(read(1000, "auto", {"any me mid no flash"}), "enemy mid no flash (whisper)");
    EXPECT_THAT(english_loads, ElementsAre(""));
    // With "en" the English model is asked even though the first text is Chinese.
    EXPECT_EQ(read(1000, "en", {"对面中单没闪"}), "enemy mid no flash (whisper)");
    EXPECT_THAT(english_loads, ElementsAre("", "en"));
    // Without an English model the first text stands as it is.
    has_english = false;
    EXPECT_EQ(read(1000, "zh", {"enemy mid no flush"}), "enemy mid no flush");
    has_english = true;
    // A model that is there but doesn't start is an error, and the first text is not used in its
    // place.
    heard_in_english.clear();
    EXPECT_EQ(read(1000, "zh", {"enemy mid no flush"}), "本地英语识别启动失败");
}

TEST_F(LocalRecognizersTest, LeaveNoMarksInTheText) {
    EXPECT_EQ(clean_transcript("<|en|> enemy   mid <|nospeech|>no flash"), "enemy mid no flash");
    // A mark that is never closed is left as text, or the words after it would be lost.
    EXPECT_EQ(clean_transcript("mid <|no flash"), "mid <|no flash");
}

}
}
