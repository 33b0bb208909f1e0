/*
 * Measures how much the places where cards are expected look like cards, from the brightness of
 * sampled points alone. Each place gets a score from its light border, dark inside and the
 * contrast between them. The whole layout is scored at a handful of small shifts, and the best
 * shift is handed on together with its scores, so that the caller can move the card places by it.
 */
#include "services/mayhem/recognition/panel_score.hpp"
#include <algorithm>
#include <cmath>

namespace tarnivel::mayhem {

namespace {

struct Samples {
    double sum = 0;
    int count = 0;

    void add(float luma) {
        sum += luma;
        ++count;
    }
    // Needs at least one sample, which card_panel_score() checks before it asks.
    float mean() const { return float(sum / count); }
};

}

Json PanelCardScore::to_json() const {
    return Json::object(
        {{"score", score}, {"contrast", contrast}, {"brightRatio", bright_ratio}, {"darkRatio", dark_ratio}});
}

PanelCardScore card_panel_score(const OfferPicture& picture, const Bounds& card) {
    const Bounds area = common_part(picture.in_frame(card), {0, 0, picture.frame.width, picture.frame.height});
    const int w = area.width, h = area.height;
    const int border_x = std::max(w / 25, 2), border_y = std::max(h / 25, 2);
    Samples all, border, inner;
    int bright = 0, dark = 0;
    // Large cards are sampled in steps: one 384 wide and 512 high is read at every fourth pixel
    // both ways. Small ones are read in full.
    for (int y = 0; y < h; y += std::max(h / 128, 1))
        for (int x = 0; x < w; x += std::max(w / 96, 1)) {
            const float luma = picture.luma(area.x + x, area.y + y);
            all.add(luma);
            bright += luma > 130;
            dark += luma < 95;
            if (x < border_x || x >= w - border_x || y < border_y || y >= h - border_y) border.add(luma);
            // The inside is the middle three fifths each way. Points between it and the border
            // count only for the ratios, so a frame that lies a little off doesn't blur the
            // contrast.
            if (x >= w / 5 && x < w - w / 5 && y >= h / 5 && y < h - h / 5) inner.add(luma);
        }
    // A place outside the frame has no samples and gets a score of 0, which is not visible.
    if (!all.count || !border.count || !inner.count) return {};
    PanelCardScore score{.contrast = border.mean() - inner.mean(),
                         .bright_ratio = float(bright) / float(all.count),
                         .dark_ratio = float(dark) / float(all.count)};
    // With a bright share of 0.25, a dark share of 0.6 and a contrast of 75 this gives 20 + 75 +
    // 18 = 113, just above the 110 for a visible card. Without contrast the shares reach 80 at
    // most, so an evenly lit place never passes.
    score.score = 80 * score.bright_ratio + std::max(score.contrast, 0.0F) + 30 * score.dark_ratio;
    return score;
}

std::size_t PanelMeasurement::visible() const {
    return std::size_t(std::ranges::count_if(cards, &PanelCardScore::is_visible));
}

float PanelMeasurement::score() const {
    float sum = 0;
    for (const PanelCardScore& card : cards) sum += card.score;
    return sum;
}

PanelMeasurement score_panel_at_offset(const OfferPicture& picture, const CardLayout& layout, Offset offset) {
    PanelMeasurement measured{.offset = offset};
    for (const OfferCard& card : moved_layout(layout, offset, picture.size()))
        measured.cards.push_back(card_panel_score(picture, card.card));
    return measured;
}

std::optional<PanelMeasurement> observe_panel(const OfferPicture& picture, const CardLayout& layout,
                                              std::optional<Offset> known) {
    const float scale = std::max(float(picture.client.height) / 1440, 0.25F);
    // A client height of 1080 gives a scale of 0.75 and steps of 24 down and 18 across. At 360 and
    // below they stay at 8 and 6.
    const int down = std::max(int(std::round(32 * scale)), 8), across = std::max(int(std::round(24 * scale)), 6);
    std::vector<Offset> offsets{known.value_or(Offset())};
    for (const Offset offset : {Offset{0, 0}, {0, -down}, {0, down}, {-across, 0}, {across, 0}})
        if (std::ranges::find(offsets, offset) == offsets.end()) offsets.push_back(offset);
    if (layout.empty()) return {};

    std::optional<PanelMeasurement> best;
    // The number of visible cards goes before the sum of scores, so one very bright card can't
    // outweigh two that pass.
    const auto rank = [](const PanelMeasurement& each) { return std::pair(each.visible(), each.score()); };
    for (const Offset offset : offsets) {
        PanelMeasurement measured = score_panel_at_offset(picture, layout, offset);
        if (!best || rank(*best) <= rank(measured)) best = std::move(measured);
    }
    return best;
}

}
