#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// Formulas over what sets the two teams apart, whose weights change with the game's clock.
namespace tarnivel::coach {

using ValueFeatures = std::map<std::string, double, std::less<>>;  // ORDER's part less CHAOS's

struct ValueModel {
    struct Term {
        std::string feature, group;
        double divisor = 1;
        std::vector<double> weights;  // one for each of the model's moments
    };
    enum class Kind : std::uint8_t { linear, chances };
    struct Form {
        Kind kind = Kind::linear;
        double intercept = 0;
        std::vector<Term> terms;
    };

    std::string version;
    std::vector<double> minutes;  // the moments for which there are weights
    double largest_sum = 0;       // beyond which chances don't change any more
    std::map<std::string, Form, std::less<>> forms;
    Json tables;

    // None for a document that isn't sound in every part.
    static std::optional<ValueModel> read(std::string_view document);
    static const ValueModel* embedded();

    struct Result {
        std::optional<double> probability;  // of a form for chances
        double sum = 0;
        std::map<std::string, double, std::less<>> groups;
    };
    // A feature that isn't there counts as 0. Nothing without the form, or when something isn't finite.
    std::optional<Result> evaluate(std::string_view form, const ValueFeatures& features, double minute) const;
    double champion_value(std::string_view table, std::string_view champion) const;  // 0 for one that isn't known
};

}
