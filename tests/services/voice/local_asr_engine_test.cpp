/*
 * Installs small published speech models from a scripted server into a temporary folder and reads
 * test tones with LocalAsrEngine. A low tone stands for a Chinese sentence and a high one for an
 * English sentence, and the wording of the result tells which model has read it. The engine goes
 * from missing through downloading to ready or failed, and damage to its files takes it back to
 * missing. The last test uses the real list of models, without fetching anything.
 */
#include "services/voice/local_asr_engine.hpp"
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/sound_files.hpp"
#include "support/speech_model.hpp"

namespace tarnivel::voice {
namespace {

CapturedSpeech said(int hertz) { return captured_speech(test::tone(hertz)); }

class LocalAsrEngineTest : public testing::Test {
protected:
    // Gives the state after the install, or the text of the error where it failed, so both can be
    // compared in one line.
    std::string install(const std::string& language = "zh") {
        const auto status = engine.install(Scope(), *http, language);
        return status ? std::string((*status)["state"].as_text().value()) : status.error().text();
    }
    std::string state(std::string_view language = "zh") {
        return std::string(engine.local_asr_status(language).value()["state"].as_text().value());
    }
    // The expected words are the same in every call, so reading twice gives no reason to load the
    // model again.
    std::string read(CapturedSpeech speech, const std::string& language = "zh") {
        const auto result = engine.transcribe_local_speech(
            Scope(), {.speech = std::move(speech), .words_to_expect = "Ahri", .language = language});
        return result ? std::string((*result)["text"].as_text().value()) : result.error().text();
    }

    test::TemporaryFolder folder;
    test::ScriptedServer server;
    std::unique_ptr<HttpClient> http = make_http_client();
    ManualClock clock;
    const test::PublishedSpeechModel model{server};
    LocalAsrEngine engine{folder.path(), asr_file_manifest(Json::object({{"recognition", model.manifest()}})), clock};
};

TEST_F(LocalAsrEngineTest, ReadsSpeechOnceTheModelsAreThere) {
    EXPECT_EQ(state(), "missing");
    EXPECT_EQ(read(said(test::low_tone)), "本地语音组件尚未安装");
    EXPECT_EQ(install(), "ready");
    EXPECT_EQ(read(said(test::low_tone)), "对面中单没闪");
    EXPECT_EQ(read(said(test::high_tone)), "enemy mid no flash") << "the model for English isn't there";
    EXPECT_EQ(state("en"), "missing");
    EXPECT_EQ(state(), "ready");
    // An install that finds everything in place sends no request, which the unchanged count shows.
    const int requests = static_cast<int>(server.seen().size());
    EXPECT_EQ(install(), "ready");
    EXPECT_EQ(server.seen().size(), requests);
}

TEST_F(LocalAsrEngineTest, HasTwoModelsForWhoSpeaksEnglish) {
    // "auto" brings the Chinese and the English model, and so "zh" is ready as well.
    ASSERT_EQ(install("auto"), "ready");
    EXPECT_EQ(state("zh"), "ready") << "it serves any language";
    EXPECT_EQ(read(said(test::low_tone), "auto"), "对面中单没闪");
    // The English model writes capitals and a full stop. The same tone read by the Chinese model
    // gives "enemy mid no flash".
    EXPECT_EQ(read(said(test::high_tone), "auto"), "Enemy mid has no Flash.");
    EXPECT_EQ(read(said(test::high_tone), "en"), "Enemy mid has no Flash.");

    // The engine would end the program over it.
    const fs::path tokens = folder.path() / "companion" / "asr" /
                            "tarnivel-bilingual-asr-v2-6f16bd378457-2ca6ff69fc87" / "english" / "turbo-tokens.txt";
    // The size stays the same, so only a look at the content can find the damage. Chinese doesn't
    // need this file and goes on working, while "auto" is refused.
    replace_file(tokens, std::string(fs::file_size(tokens), 'x')).value();
    EXPECT_EQ(read(said(test::high_tone), "zh"), "enemy mid no flash");
    EXPECT_EQ(read(said(test::high_tone), "auto"), "本地语音组件尚未安装");
}

TEST_F(LocalAsrEngineTest, TakesADamagedModelForNone) {
    ASSERT_EQ(install(), "ready");
    const fs::path vocabulary =
        folder.path() / "companion" / "asr" / "tarnivel-asr-zh-v2-6f16bd378457" / "Qwen3-0.6B" / "vocab.json";
    std::string content = read_file(vocabulary).value();
    // One changed byte is enough. The damage is found on reading, the state falls back to missing,
    // and another install repairs it.
    content.front() = 'x';
    replace_file(vocabulary, content).value();
    EXPECT_EQ(read(said(test::low_tone)), "本地语音组件尚未安装");
    EXPECT_EQ(state(), "missing");
    EXPECT_EQ(install(), "ready");
    EXPECT_EQ(read(said(test::low_tone)), "对面中单没闪");
}

TEST_F(LocalAsrEngineTest, LoadsAModelAgainOnlyForOtherWords) {
    ASSERT_EQ(install(), "ready");
    std::vector<std::string> loaded;
    RecognizerLoaders loaders;
    // Notes the words and passes on to the real loader, so the list has one entry for each load.
    loaders.funasr = [&](const fs::path& files, const std::string& words) {
        loaded.push_back(words);
        return load_funasr_recognizer(files, words);
    };
    LocalAsrEngine counted(folder.path(), asr_file_manifest(Json::object({{"recognition", model.manifest()}})), clock,
                           loaders);
    // Empty words are content with the model that is loaded, so the third call finds "Ahri" still
    // there. Of the four calls only the first and the last load anything.
    for (const char* words : {"Ahri", "", "Ahri", "Vi"}) ASSERT_TRUE(counted.prepare(words, "zh")) << words;
    EXPECT_THAT(loaded, testing::ElementsAre("Ahri", "Vi"));
}

TEST_F(LocalAsrEngineTest, RefusesWhatIsNoSpeech) {
    // Makes a recording that is sound in itself, so a case can be wrong in just its length, rate
    // or loudness.
    const auto wav = [](std::size_t samples, std::uint32_t rate, std::int16_t loudness = 1000) {
        return CapturedSpeech{.audio_base64 = to_base64(mono_wav(std::vector<std::int16_t>(samples, loudness), rate))};
    };
    // This text is no WAV file either, yet the answer is about its length, so the length is judged
    // before the format.
    EXPECT_EQ(read({.audio_base64 = std::string(2'800'001, 'A')}), "录音超过本地识别的时长限制");
    EXPECT_EQ(read({.audio_base64 = "?"}), "录音格式无法识别");
    EXPECT_EQ(read({.audio_base64 = to_base64("RIFF")}), "录音格式无法识别");
    EXPECT_EQ(read(wav(1000, 44'100)), "录音格式不符合本地识别要求");
    // One sample more than 30 s at 16,000 a second.
    EXPECT_EQ(read(wav(480'001, 16'000)), "录音超过本地识别的时长限制");
    EXPECT_EQ(read(wav(16'000, 16'000, 0)), "没有听到清晰的话，请再说一次");
    std::string cut = mono_wav(std::vector<std::int16_t>(1000, 1000), 16'000);
    // 1,000 samples take 2,000 bytes, so the header now promises more sound than follows it.
    cut.resize(1000);
    EXPECT_EQ(read({.audio_base64 = to_base64(cut)}), "录音内容无法读取");
}

TEST_F(LocalAsrEngineTest, FetchesFromTheOtherAddressWhatTheFirstDoesNotHave) {
    // Both addresses give a file of the wrong size, so the install has nowhere left to go and the
    // state keeps the message.
    server.answer("GET /home/llm.int8.onnx", {.status = 200, .body = std::string(1'000'000, 'x')});
    server.answer("GET /abroad/llm.int8.onnx", {.status = 200, .body = std::string(1'000'000, 'x')});
    EXPECT_EQ(install(), "本地语音组件大小异常，已停止下载");
    const Json failed = engine.local_asr_status("zh").value();
    EXPECT_EQ(failed["state"], Json("failed"));
    EXPECT_EQ(failed["message"], Json("本地语音组件大小异常，已停止下载"));
    EXPECT_EQ(failed["canInstall"], Json(true));

    // The first address is still wrong, and success means that the second one was asked after it.
    server.answer("GET /abroad/llm.int8.onnx", {.status = 200, .body = model.file("llm.int8.onnx")});
    EXPECT_EQ(install(), "ready");
    // The failed install keeps the files it had finished, and the next one doesn't fetch them
    // again.
    EXPECT_EQ(server.times_seen("GET /home/embedding.int8.onnx"), 1) << "it was there already";
    EXPECT_EQ(engine.local_asr_status("zh").value()["downloadedBytes"],
              engine.local_asr_status("zh").value()["totalBytes"]);
}

TEST_F(LocalAsrEngineTest, TellsOfOneLanguageWhileAnotherIsOnItsWay) {
    // Holds the install in the middle of its work, so that the states can be asked for from this
    // thread meanwhile.
    server.hold("GET /home/llm.int8.onnx");
    TaskPool tasks;
    const Task installing =
        tasks.start("install", [this](const Scope& scope) { static_cast<void>(engine.install(scope, *http, "zh")); });
    ASSERT_TRUE(server.wait_for("GET /home/llm.int8.onnx"));
    EXPECT_EQ(state("en"), "missing");
    EXPECT_EQ(state("zh"), "downloading");
    EXPECT_GT(engine.local_asr_status("zh").value()["downloadedBytes"].as_u64().value(), 0u);
}

TEST(LocalAsrManifest, NamesTheModelsThatAreFetched) {
    ManualClock clock;
    const test::TemporaryFolder folder;
    LocalAsrEngine engine(folder.path(), asr_file_manifest(speech_models()), clock);
    const Json chinese = engine.local_asr_status("zh").value(), any = engine.local_asr_status("auto").value();
    // Counts the Chinese model alone. "auto" needs both, and the English one adds 1,036,613,791
    // bytes to it.
    EXPECT_EQ(chinese["totalBytes"].as_u64(), 1'009'605'061u);
    EXPECT_EQ(chinese["message"], Json("下载约 1GB 的本地中文识别，不消耗积分、次数不限"));
    EXPECT_EQ(any["totalBytes"].as_u64(), 2'046'218'852u);
    // The LocalAsrEngineTest case that damages the English tokens spells out this name as a
    // folder, so a new name has to be changed there too.
    EXPECT_EQ(any["modelName"], Json("tarnivel-bilingual-asr-v2-6f16bd378457-2ca6ff69fc87"));
}

}
}
