/*
 * Turns sound samples into one transcript by cutting them into pieces, reading a piece with
 * funasr_ and, where the key asks for English or the text looks like it, with whisper_ as well,
 * and keeping the text that prefer_first_transcript picks. append_piece_text then joins the kept
 * texts. load_local_recognizers has to succeed first, because transcribe_pieces uses funasr_
 * without a check. whisper_ may be loaded in the middle of a recording, and stays for later ones.
 */
#include "services/voice/local_recognizers.hpp"
#include <algorithm>
#include <vector>
#include "base/core/text.hpp"
#include "services/voice/transcript_choice.hpp"
#include "services/voice/voice_texts.hpp"

namespace tarnivel::voice {

namespace {

Result<std::string> decode_piece(SpeechRecognizer& recognizer, SoundSamples piece) {
    const auto text = recognizer.read(piece);
    if (!text) return fail(voice_text("recognition_ended"));
    return std::string(trim(*text));
}

// The letters and digits of a text, and where each of them ends
struct Spoken {
    // ends[i] is the index just past letters[i] in the source text, so that a match among the bare
    // letters can be cut from the text together with the spaces and punctuation inside it.
    std::u32string letters;
    std::vector<std::size_t> ends;

    explicit Spoken(const std::vector<char32_t>& text) {
        for (std::size_t i = 0; i < text.size(); ++i) {
            if (!is_letter_or_digit(text[i])) continue;
            letters += text[i] >= 'A' && text[i] <= 'Z' ? text[i] + ('a' - 'A') : text[i];
            ends.push_back(i + 1);
        }
    }
};

}

Result<LocalRecognizerSet> LocalRecognizerSet::load_local_recognizers(Key key, const RecognizerLoaders& loaders) {
    LocalRecognizerSet set(std::move(key));
    auto funasr = loaders.funasr(set.key_.model_dir, set.key_.hot_words);
    if (!funasr) return fail(voice_text("recognition_not_started"));
    set.funasr_ = *std::move(funasr);
    if (set.is_english_only()) TRY(set.load_whisper(loaders));
    return set;
}

Result<> LocalRecognizerSet::load_whisper(const RecognizerLoaders& loaders) {
    if (whisper_) return {};
    auto whisper = loaders.whisper(key_.model_dir, is_english_only() ? "en" : "");
    if (!whisper) return fail(voice_text("english_not_started"));
    whisper_ = *std::move(whisper);
    return {};
}

Result<LocalRecognizerSet::Transcript> LocalRecognizerSet::transcribe_pieces(const Scope& scope, SoundSamples samples,
                                                                             const RecognizerLoaders& loaders,
                                                                             const std::function<bool()>& has_english) {
    constexpr std::size_t longest_piece = 8 * microphone_sample_rate;
    // Rounds up and then divides evenly, so that no short tail is read by itself: 20 seconds make
    // 3 pieces of about 6.7 seconds, not 8, 8 and 4. Without samples there are 0 pieces, and the
    // test below avoids a division by zero.
    const std::size_t pieces = (samples.size() + longest_piece - 1) / longest_piece;
    const std::size_t length = pieces == 0 ? 0 : (samples.size() + pieces - 1) / pieces;
    Transcript transcript;
    for (; !samples.empty(); samples = samples.subspan(std::min(length, samples.size()))) {
        TRY(scope.check());
        const SoundSamples piece = samples.first(std::min(length, samples.size()));
        std::string text = TRY(decode_piece(*funasr_, piece));
        // The order spares work: has_english is asked just when the first text looks English and
        // Whisper isn't loaded yet.
        if (is_english_only() || (looks_english(text) && (whisper_ || has_english()))) {
            TRY(load_whisper(loaders));
            std::string english = TRY(decode_piece(*whisper_, piece));
            if (!prefer_first_transcript(text, english, key_.hot_words)) {
                text = std::move(english);
                transcript.whisper_was_used = true;
            }
        }
        transcript.text = append_piece_text(std::move(transcript.text), text);
    }
    return transcript;
}

std::string append_piece_text(std::string transcript, std::string_view piece) {
    constexpr std::size_t shortest = 4, longest = 64;
    const std::vector<char32_t> next = characters(piece);
    const Spoken before(characters(transcript)), after(next);
    std::u32string_view rest(next.data(), next.size());
    const std::u32string_view said = before.letters, says = after.letters;
    // Tries the longest overlap first. After "go to mid lane", the piece "Mid lane now" shares the
    // 7 letters "midlane"; ends[6] is 8, so "Mid lane" goes and " now" is left. Fewer than 4
    // shared letters may be chance and are kept.
    for (std::size_t shared = std::min({said.size(), says.size(), longest}); shared >= shortest; --shared)
        if (said.ends_with(says.substr(0, shared))) {
            rest.remove_prefix(after.ends[shared - 1]);
            break;
        }
    if (!transcript.empty() && !rest.empty()) transcript += ' ';
    return transcript + from_characters(rest);
}

std::string clean_transcript(std::string_view text) {
    constexpr std::string_view opening = "<|", closing = "|>";
    std::string kept;
    // Each round drops one mark and keeps what stood before it. An opening without a closing ends
    // the loop and stays in the text. "<|en|> go  mid" becomes "go mid".
    while (true) {
        const std::size_t start = text.find(opening);
        const std::size_t end = start == text.npos ? start : text.find(closing, start + opening.size());
        if (end == text.npos) break;
        kept += text.substr(0, start);
        text.remove_prefix(end + closing.size());
    }
    kept += text;
    return fmt::format("{}", fmt::join(split_white_space(kept), " "));
}

}
