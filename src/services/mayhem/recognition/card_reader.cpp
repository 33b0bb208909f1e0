/*
 * Turns pieces of a captured picture into readings of augment names, and finds where texts stand
 * in it. The recogniser must be loaded by load() before read() can yield anything, whereas
 * find_texts() opens its detector itself. Failures come back as classified errors or as a flag on
 * the attempt. Once its recovery says so, a failing detector is dropped and opened anew at the
 * next search.
 */
#include "services/mayhem/recognition/card_reader.hpp"
#include <cmath>
#include "base/core/log.hpp"
#include "platform/ocr/text_reader.hpp"
#include "services/mayhem/recognition/augment_names.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr log::Target target{"tarnivel_app_lib::mayhem_ocr"};
constexpr double least_confidence = 0.4;

// Keeps three equal channels, so the picture has the same shape for the recogniser. The weights
// are those of OfferPicture::luma.
BgrFrame without_colours(BgrFrame picture) {
    for (std::size_t i = 0; i + 2 < picture.pixels.size(); i += 3) {
        std::uint8_t* pixel = &picture.pixels[i];
        const float luma = 0.114F * float(pixel[0]) + 0.587F * float(pixel[1]) + 0.299F * float(pixel[2]);
        pixel[0] = pixel[1] = pixel[2] = std::uint8_t(std::min(std::round(luma), 255.0F));
    }
    return picture;
}

}

TextReaders installed_text_readers() { return {open_text_recognizer, open_text_detector}; }

Read<Done> CardReader::load() {
    if (recognizer_) return {};
    auto made = readers_.open_recognizer();
    if (!made) {
        log::warn(target, "mayhem-ocr: recognizer model could not be loaded", {{"err", made.error().text()}});
        return unread("recognizer_model_load_failed");
    }
    // Set only on success, so a failed load is tried again at the next call.
    recognizer_ = *std::move(made);
    log::info(target, "mayhem-ocr: recognizer model loaded");
    return {};
}

CardReader::Attempt CardReader::read(const OfferPicture& picture, const Bounds& crop, const AugmentEntries& entries,
                                     const Way& way) {
    const BgrFrame coloured = picture.cut(crop);
    // This isn't counted as a failure: the recogniser was never asked.
    if (coloured.pixels.empty() || !recognizer_) return {};
    // Holds until one variant is recognised, even if its text is empty or too doubtful to use.
    Attempt attempt{.failed = true};
    for (const bool grey : {true, false}) {
        const std::string_view variant = grey ? way.grey : way.coloured;
        const auto text = recognizer_->recognize_text(grey ? without_colours(coloured) : coloured);
        if (!text) {
            log::debug(target, "mayhem-ocr: recognition failed for slot variant",
                       {{"variant", variant}, {"err", text.error().text()}});
            continue;
        }
        attempt.failed = false;
        // This floor holds for matched texts too, whatever `way` asks of the unmatched.
        if (text->text.empty() || text->confidence < least_confidence) continue;
        CardReading reading{text->text,
                            text->confidence,
                            match_augment_text(text->text, entries),
                            variant,
                            crop,
                            text->preprocess_ms,
                            text->inference_ms,
                            text->decode_ms,
                            text->total_ms};
        const bool sure = text->confidence >= way.least_unmatched;
        // With no catalogue nothing can match, so a sure text has to do.
        const bool final = reading.matched || (entries.empty() && sure);
        // An unmatched grey text is kept while the coloured one is tried, and gives way only to a
        // match. With least_unmatched at 0.6, an unmatched 0.5 is dropped but a matched 0.5 is
        // taken.
        if (final || (!attempt.reading && sure)) attempt.reading = std::move(reading);
        if (final) break;
    }
    return attempt;
}

// Doesn't ask can_find_texts() itself; that is left to the caller.
Read<std::vector<TextBox>> CardReader::find_texts(const BgrFrame& picture, TimePoint now) {
    if (!detector_) {
        auto made = readers_.open_detector();
        if (!made) {
            detector_recovery_.note_failure(now, true);
            return unread("detector_model_load_failed");
        }
        detector_ = *std::move(made);
    }
    auto found = detector_->detect_text_boxes(picture);
    if (!found) {
        if (detector_recovery_.note_failure(now, false)) detector_.reset();
        return unread("detector_inference_failed");
    }
    // A success wipes out earlier failures, so they don't add up over time.
    detector_recovery_.clear();
    return std::move(found->boxes);
}

}
