/*
 * Finds the framed band low on a card by following its bright lines, and writes its rectangle into
 * the cards' records. The search first fixes the sides, then the bottom line between them, and
 * last climbs from there to the top; a step that fails or gives odd proportions ends it without a
 * result. Records hold screen coordinates while pixels are read relative to the captured part, so
 * rectangles are shifted before the search and back after it.
 */
#include "services/mayhem/recognition/rating_region.hpp"
#include <algorithm>
#include <map>

namespace tarnivel::mayhem {

namespace {

constexpr float light = 65, very_light = 157;

// Where lines of the frame are, in a card at this place of the picture
class FrameSearch {
public:
    FrameSearch(const OfferPicture& picture, const Bounds& card) : picture_(picture), card_(card) {}

    std::optional<Bounds> find() const {
        const auto [x, y, w, h] = card_;
        const int middle = x + w / 2;
        const auto left = edge(middle, -1), right = edge(middle, 1);
        if (!left || !right) return {};
        const int span = *right - *left;
        // For a card 300 wide the sides must be 219 to 288 apart. The last test compares twice the
        // shift of their centre with 50, so the centre may lie 25 pixels off the card's.
        if (span < w * 73 / 100 || span > w * 96 / 100 || std::abs(*right + *left - 2 * middle) > w / 6) return {};

        const auto bottom = bottom_edge((*right + *left) / 2);
        // The search for the bottom starts at 87 % of the height, but a line above 91 % is
        // refused: the first line found decides, and no further one is looked for.
        if (!bottom || *bottom < y + h * 91 / 100) return {};
        const int pad = h / 100 < 4 ? 3 : h / 100;
        const int top = top_edge(*left + pad, *right - pad, *bottom, pad);
        // On a card at y 0 that is 500 high, pad is 5. With the bottom at 480 and a very light row
        // at 400, the top becomes 405 and the height 70, above the least of 50.
        const int height = *bottom - pad - top;
        if (height < h / 10) return {};
        return Bounds{*left + 2, top, span - 4, height};
    }

private:
    bool is_bright(int x, int y) const { return picture_.luma(x, y) > light; }

    bool bright_column(int x) const {
        int bright = 0;
        // Three of five points are enough, so a line that is broken or covered in places still
        // counts.
        for (const int part : {74, 77, 80, 83, 86}) bright += is_bright(x, card_.y + card_.height * part / 100);
        return bright >= 3;
    }
    bool bright_row(int middle, int y) const {
        int bright = 0;
        for (const int part : {-26, -19, 0, 19, 26}) bright += is_bright(middle + card_.width * part / 100, y);
        return bright >= 3;
    }

    // The first of two bright columns side by side, from the middle outwards
    std::optional<int> edge(int middle, int direction) const {
        bool before = false;
        // Starts well away from the middle, so that bright things inside the band aren't taken for
        // its side: 90 to 162 pixels out on a card 300 wide.
        for (int d = card_.width * 30 / 100; d <= card_.width * 54 / 100; ++d) {
            const bool bright = bright_column(middle + direction * d);
            if (bright && before) return middle + direction * (d - 1);
            before = bright;
        }
        return {};
    }
    std::optional<int> bottom_edge(int middle) const {
        bool before = false;
        for (int k = card_.height * 87 / 100; k <= card_.height * 104 / 100; ++k) {
            const bool bright = bright_row(middle, card_.y + k);
            if (bright && before) return card_.y + k;
            before = bright;
        }
        return {};
    }
    int top_edge(int left, int right, int bottom, int pad) const {
        const int highest = card_.y + card_.height * 70 / 100;
        // Starts above the bottom line so that this isn't found again. If no very light row turns
        // up, the top is set at 70 % of the card's height.
        for (int row = bottom - 2 * pad - 1; row >= highest - pad; --row) {
            int bright = 0;
            for (int x = left; x < right; x += 2) bright += picture_.luma(x, row) > very_light;
            if (bright >= 3) return row + pad;
        }
        return highest;
    }

    const OfferPicture& picture_;
    const Bounds card_;
};

std::optional<Bounds> rect_of(const Json& value) {
    const auto x = value["x"].as_i64(), y = value["y"].as_i64();
    const auto width = value["width"].as_i64(), height = value["height"].as_i64();
    if (!x || !y || !width || !height) return {};
    return Bounds{int(*x), int(*y), int(*width), int(*height)};
}

}

std::optional<Bounds> find_rating_region(const OfferPicture& picture, const Bounds& card) {
    const Offset origin{picture.client.x + picture.captured.x, picture.client.y + picture.captured.y};
    // The height is raised to at least 1 because the division comes before the check that refuses
    // flat cards.
    const float ratio = float(card.width) / float(std::max(card.height, 1));
    if (card.width < 100 || card.height < 180 || card.width > picture.frame.width ||
        card.height > picture.frame.height || ratio < 0.5F || ratio > 0.72F)
        return {};
    auto band = FrameSearch(picture, {card.x - origin.x, card.y - origin.y, card.width, card.height}).find();
    if (band) {
        band->x += origin.x;
        band->y += origin.y;
    }
    return band;
}

void locate_rating_regions(const OfferPicture& picture, std::initializer_list<SlotRecords*> lists) {
    std::map<std::tuple<int, int, int, int>, std::optional<Bounds>> known;  // most cards stand in both lists
    for (SlotRecords* records : lists)
        for (Json& record : *records) {
            const auto card = rect_of(std::as_const(record)["absoluteRect"]);
            if (!card) continue;
            const auto [entry, is_new] = known.try_emplace({card->x, card->y, card->width, card->height});
            // A failed search is remembered as well, as an empty entry, so the same rectangle is
            // never searched twice in one call.
            if (is_new) entry->second = find_rating_region(picture, *card);
            if (entry->second) record.set("ratingRect", rect_json(*entry->second));
        }
}

}
