#pragma once
#include <array>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"
#include "services/companion/record_change.hpp"

namespace tarnivel::companion {

enum class Panel { input, reply, menu };

// In which form one of the companion's panels is shown, how high it is, and on which side of the figure it stands.
class PanelLayout {
public:
    PanelLayout(Panel panel, Change change);

    // The forms that the panel has, by their names; nothing for an unknown one.
    static std::optional<std::string_view> parse_mode(Panel panel, std::string_view text);

    // What the panel gets of a height that was asked for
    static double fit_height(Panel panel, double height);

    struct Size {
        std::string_view mode;                    // as parse_mode() gives it
        double requested_height, applied_height;  // what is no number is the least height
    };
    void resize(const Size& size, Change change);
    void place(std::string_view side, Change change);  // "left" or "right" for typing, "above" or "below" for replies

    double applied_height() const { return applied_height_; }
    Json to_json() const;

private:
    Panel panel_;
    std::string_view mode_;
    std::string side_;
    double requested_height_, applied_height_;
    LastChange last_change_;
};

}
