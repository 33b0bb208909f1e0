/*
 * Turns a picture of the chat into lines of text. One model finds the boxes that hold text, the
 * other reads them one by one, and the pieces are joined into lines by where they lie. The models
 * are loaded for the first picture worth reading and then kept, so `has_models` has to say yes
 * before `models_` is used.
 */
#include "services/overlays/scoreboard/chat_reader.hpp"
#include <algorithm>
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "platform/ocr/text_reader.hpp"

namespace tarnivel::overlays {

namespace {

constexpr log::Target target{"tarnivel_app_lib::overlays::scoreboard_flash_worker"};

struct Piece {
    Bounds place;
    std::string text;
};
int middle_of(const Bounds& place) { return place.y + place.height / 2; }

// With a margin, so that no letter is cut off
Bounds crop_of(const Bounds& box, const BgrFrame& chat) {
    return common_part({box.x - 3, box.y - 2, box.width + 6, box.height + 4}, {0, 0, chat.width, chat.height});
}

std::vector<std::string> lines_of(const std::vector<Piece>& pieces) {
    std::vector<std::vector<const Piece*>> lines;  // each by the piece that began it
    for (const Piece& piece : pieces) {
        const auto line = std::ranges::find_if(lines, [&](const auto& each) {
            const Bounds& first = each.front()->place;
            // Compared with the piece that began the line, so that a slanting row can't drift into
            // the next one. Heights of 14 and 18 allow the middles to be 18 / 2 + 4 = 13 pixels
            // apart.
            return std::abs(middle_of(piece.place) - middle_of(first)) <=
                   std::max(first.height, piece.place.height) / 2 + 4;
        });
        if (line == lines.end())
            lines.push_back({&piece});
        else
            line->push_back(&piece);
    }
    std::ranges::stable_sort(lines, {}, [](const auto& line) { return middle_of(line.front()->place); });
    std::vector<std::string> texts;
    for (auto& line : lines) {
        std::ranges::stable_sort(line, {}, [](const Piece* piece) { return piece->place.x; });
        std::string text;
        for (const Piece* piece : line) text += (text.empty() ? "" : " ") + piece->text;
        texts.push_back(std::move(text));
    }
    return texts;
}

}

std::optional<std::vector<std::string>> ChatReader::read_scoreboard_chat_lines(const BgrFrame& chat) {
    constexpr int least_size = 17, least_width = 8, least_height = 6;
    constexpr std::size_t most_pieces = 28;
    constexpr double least_confidence = 0.35;
    // The models are asked for last, so that a tiny or black picture doesn't load them.
    if (chat.width < least_size || chat.height < least_size || is_black_frame(chat) || !has_models()) return {};
    auto found = models_->detector->detect_text_boxes(chat);
    if (!found) return {};
    auto& boxes = found->boxes;
    // Sorted before the cut, so that the lowest boxes are what the limit drops.
    std::ranges::sort(boxes, {}, [](const TextBox& box) { return std::pair(box.place.y, box.place.x); });
    if (boxes.size() > most_pieces) boxes.resize(most_pieces);

    std::vector<Piece> pieces;
    for (const TextBox& box : boxes) {
        const Bounds place = crop_of(box.place, chat);
        if (place.width < least_width || place.height < least_height) continue;
        const auto read = models_->recognizer->recognize_text(crop_frame(chat, place));
        // A piece that can't be read, or only with doubt, is left out, and the rest of the chat
        // still counts.
        if (!read || trim(read->text).empty() || read->confidence < least_confidence) continue;
        pieces.push_back({place, std::string(trim(read->text))});
    }
    return lines_of(pieces);
}

bool ChatReader::has_models() {
    if (models_) return true;
    // After a failed load the next try waits a minute; otherwise each picture would go through the
    // files again.
    if (asked_at_ && clock_.now() - *asked_at_ < 60s) return false;
    asked_at_ = clock_.now();
    models_ = load_();
    return models_.has_value();
}

std::optional<ChatReader::Models> ChatReader::load_models() {
    const std::filesystem::path folder = locate_ocr_models_dir();
    const auto [finding, reading, characters] = text_models_in(folder);
    // With an error code `exists` doesn't throw, and a file that can't be looked up counts as
    // absent.
    std::error_code ignored;
    for (const auto& file : {finding, reading, characters})
        if (!std::filesystem::exists(file, ignored)) {
            log::debug(target, "scoreboard flash OCR models unavailable", {{"dir", folder.string()}});
            return {};
        }
    auto detector = create_text_detector(finding);
    auto recognizer = create_text_recognizer(reading, characters);
    if (detector && recognizer) return Models{*std::move(detector), *std::move(recognizer)};
    // When both fail, the detector's error is the one logged.
    log::warn(target, "scoreboard flash OCR model load failed",
              {{"err", (detector ? recognizer.error() : detector.error()).text()}});
    return {};
}

}
