/*
 * Turns a document of formulas into a ValueModel and works out one of them for a given minute.
 * Reading is all or nothing: an unsound term spoils its form, and an unsound form spoils the
 * model. That is why evaluation can index the weights of a model that was read without checking
 * their number again. The minute is placed among the model's moments, the weights on both sides of
 * it are blended, and the terms are added to the intercept.
 */
#include "coach/facts/value_model.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"

namespace tarnivel::coach {

namespace {

// What has no finite number reads as one that isn't, so that the checks find it.
double number_of(const Json& value) { return value.as_f64().value_or(NAN); }

std::vector<double> numbers_of(const Json& list) {
    std::vector<double> numbers;
    for (const Json& item : list.items()) numbers.push_back(number_of(item));
    return numbers;
}

bool all_finite(const std::vector<double>& numbers) {
    return std::ranges::all_of(numbers, [](double number) { return std::isfinite(number); });
}

std::optional<ValueModel::Term> read_term(const Json& term, std::size_t moments) {
    ValueModel::Term read{.feature = std::string(text_of(term["feature"])),
                          .group = std::string(text_of(term["group"])),
                          .divisor = number_of(term["divisor"]),
                          .weights = numbers_of(term["coef"])};
    // A missing number has become NaN by now, so the finite checks catch it too. There must be one
    // weight per moment, since Place indexes the weights by moment.
    const bool is_sound = !read.feature.empty() && !read.group.empty() && std::isfinite(read.divisor) &&
                          read.divisor != 0 && read.weights.size() == moments && all_finite(read.weights);
    return is_sound ? std::optional(std::move(read)) : std::nullopt;
}

std::optional<ValueModel::Form> read_form(const Json& form, std::size_t moments) {
    const std::string_view kind = text_of(form["kind"]);
    ValueModel::Form read{.kind = kind == "logit" ? ValueModel::Kind::chances : ValueModel::Kind::linear,
                          .intercept = number_of(form["intercept"])};
    // An unknown kind was read as linear above and is refused here.
    if (!one_of(kind, {"logit", "linear"}) || !std::isfinite(read.intercept) || !form["terms"].is_array()) return {};
    for (const Json& term : form["terms"].items()) {
        auto sound = read_term(term, moments);
        if (!sound) return {};
        read.terms.push_back(*std::move(sound));
    }
    return read;
}

// Between which moments a minute lies, and how far on
struct Place {
    std::size_t before = 0, after = 0;
    double part = 0;
    double of(const std::vector<double>& weights) const {
        return weights[before] + (weights[after] - weights[before]) * part;
    }
};
// Takes rising, non-empty moments; with none, next - 1 would wrap around. Among 0, 10 and 20,
// minute 14 gives {1, 2, 0.4}, so weights of 2 and 4 blend to 2.8. Before the first moment and
// after the last, the weight at that end holds.
Place place_among(const std::vector<double>& minutes, double minute) {
    const auto next = static_cast<std::size_t>(std::ranges::lower_bound(minutes, minute) - minutes.begin());
    if (next == minutes.size()) return {next - 1, next - 1};
    if (next == 0 || minutes[next] == minute) return {next, next};
    return {next - 1, next, (minute - minutes[next - 1]) / (minutes[next] - minutes[next - 1])};
}

}

std::optional<ValueModel> ValueModel::read(std::string_view document) {
    const auto parsed = parse_json(document);
    if (!parsed) return {};
    const Json& source = *parsed;
    ValueModel model{.version = std::string(text_of(source["model_version"])),
                     .minutes = numbers_of(source["time_knots_min"]),
                     .largest_sum = number_of(source["logit_clip"]),
                     .tables = source["tables"]};
    // Finds a neighbour that is equal or smaller. Equal moments are refused as well, which keeps
    // the search valid and the gap that place_among divides by above zero.
    const bool rises = std::ranges::adjacent_find(model.minutes, std::greater_equal()) == model.minutes.end();
    if (model.version.empty() || model.minutes.empty() || !all_finite(model.minutes) || !rises) return {};
    if (!std::isfinite(model.largest_sum) || model.largest_sum <= 0 || source["forms"].empty()) return {};
    for (const auto& [name, form] : source["forms"].members()) {
        auto sound = read_form(form, model.minutes.size());
        if (!sound) return {};
        model.forms.emplace(name, *std::move(sound));
    }
    return model;
}

const ValueModel* ValueModel::embedded() {
    // Read at the first call and kept until the program ends, so the pointer stays valid. A failed
    // read is kept too and gives null each time.
    static const auto model = read(resource("game/match_state_value.json"));
    return model ? &*model : nullptr;
}

std::optional<ValueModel::Result> ValueModel::evaluate(std::string_view name, const ValueFeatures& features,
                                                       double minute) const {
    const auto form = forms.find(name);
    if (!std::isfinite(minute) || form == forms.end()) return {};
    const Place place = place_among(minutes, minute);
    Result result{.sum = form->second.intercept};
    for (const Term& term : form->second.terms) {
        const auto feature = features.find(term.feature);
        // A difference of 3000 with divisor 1000 and weight 0.2 adds 0.6. An absent feature still
        // gives its group an entry, of 0.
        const double part = feature == features.end() ? 0 : feature->second / term.divisor * place.of(term.weights);
        if (!std::isfinite(part)) return {};
        result.sum += part;
        result.groups[term.group] += part;
    }
    if (!std::isfinite(result.sum)) return {};
    // A sum of 0 gives 0.5; with a largest sum of 4, chances stay between about 0.018 and 0.982.
    // The sum in the result isn't clamped.
    if (form->second.kind == Kind::chances)
        result.probability = 1 / (1 + std::exp(-std::clamp(result.sum, -largest_sum, largest_sum)));
    return result;
}

double ValueModel::champion_value(std::string_view table, std::string_view champion) const {
    return tables[table][champion].as_f64().value_or(0);
}

}
