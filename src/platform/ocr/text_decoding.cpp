#include "platform/ocr/text_decoding.hpp"
#include "base/core/text.hpp"

namespace tarnivel {

std::vector<std::string> character_list(std::string_view file) {
    if (file.ends_with('\n')) file.remove_suffix(1);
    std::vector<std::string> characters{"blank"};
    for (std::string_view line : split(file, '\n')) {
        while (line.ends_with('\r')) line.remove_suffix(1);
        characters.emplace_back(line);
    }
    characters.emplace_back(" ");
    return characters;
}

namespace {

Result<std::size_t> class_count(const Tensor& scores, std::size_t characters) {
    const auto unexpected = [](const std::string& what) { return fail("Unexpected recognizer model output: " + what); };
    if (scores.shape.empty()) return unexpected("empty output tensor shape");
    if (scores.shape.front() != 1) return unexpected("expected batch size 1, received " + shape_text(scores.shape));
    const auto classes = static_cast<std::size_t>(std::max<std::int64_t>(scores.shape.back(), 0));
    if (classes == 0) return unexpected("class dimension must be positive");
    if (classes != characters)
        return unexpected(fmt::format("charset size {} does not match class count {}", characters, classes));
    if (scores.values.size() % classes != 0)
        return unexpected(
            fmt::format("logit buffer length {} is not divisible by class count {}", scores.values.size(), classes));
    return classes;
}

}

Result<RecognizedText> decode_text(const Tensor& scores, const std::vector<std::string>& characters) {
    const std::size_t classes = TRY(class_count(scores, characters.size()));
    constexpr std::size_t blank = 0;
    RecognizedText read;
    double sum = 0;
    int count = 0;
    std::size_t last = blank;
    for (auto step = scores.values.begin(); step != scores.values.end(); step += static_cast<std::ptrdiff_t>(classes)) {
        std::size_t best = blank;
        float score = -std::numeric_limits<float>::infinity();
        for (std::size_t i = 0; i < classes; ++i)
            if (step[static_cast<std::ptrdiff_t>(i)] > score) {
                best = i;
                score = step[static_cast<std::ptrdiff_t>(i)];
            }
        // A character lasts for several steps; between two equal ones the network says nothing.
        if (best != blank && best != last) {
            read.raw_text += characters[best];
            sum += score;
            ++count;
        }
        last = best;
    }
    read.text = trim(read.raw_text);
    if (!read.text.empty()) read.confidence = sum / count;
    return read;
}

}
