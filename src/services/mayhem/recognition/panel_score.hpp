#pragma once
#include <optional>
#include "services/mayhem/recognition/card_layout.hpp"

// Whether a picture shows an offer at all: its cards have a light frame around a dark inside.
namespace tarnivel::mayhem {

struct PanelCardScore {
    float score = 0, contrast = 0, bright_ratio = 0, dark_ratio = 0;

    bool is_visible() const { return score >= 110; }
    Json to_json() const;
};
PanelCardScore card_panel_score(const OfferPicture& picture, const Bounds& card);

struct PanelMeasurement {
    std::vector<PanelCardScore> cards;
    Offset offset;  // from where the cards should lie

    std::size_t visible() const;
    float score() const;
};
PanelMeasurement score_panel_at_offset(const OfferPicture& picture, const CardLayout& layout, Offset offset);

// Also looks a little beside the cards' place, and first where they were found before.
std::optional<PanelMeasurement> observe_panel(const OfferPicture& picture, const CardLayout& layout,
                                              std::optional<Offset> known);

}
