/*
 * Reads a linear model from a JSON resource of the program, checks that it fits this code, and
 * keeps one copy for all callers. read_frozen_model does the parsing and refuses a document whose
 * names, sizes or scales don't fit. frozen_model runs it once and turns a failure into null, which
 * callers must expect. The number helpers note faults in a RecordReader instead of returning them,
 * so a value is good only once the reader's result has been checked.
 */
#include "base/game/match_impact/frozen_model.hpp"
#include <algorithm>
#include <cmath>
#include <map>
#include "base/core/record_reader.hpp"
#include "base/core/resources.hpp"

namespace tarnivel::match_impact {

namespace {

constexpr std::string_view model_path = "game/match_impact_model.json";

std::vector<double> numbers(RecordReader& read, std::string_view name) {
    std::vector<double> found;
    const Json& list = read.value(name);
    if (!list.is_array()) read.refuse(name);
    for (const Json& item : list.items()) {
        // A wrong item is refused but still adds an entry, so the length stays that of the list.
        if (!item.is_number()) read.refuse(name);
        found.push_back(item.as_f64().value_or(0));
    }
    return found;
}

double number(RecordReader& read, std::string_view name) {
    const auto found = read.value(name).as_f64();
    if (!found) read.refuse(name);
    return found.value_or(0);
}

using Statistics = std::map<std::string, Standardization, std::less<>>;  // by role name

Result<Statistics> read_statistics(const Json& roles) {
    TRY(RecordReader(roles).result());
    Statistics statistics;
    for (const auto& [role, record] : roles.members()) {
        RecordReader read(record);
        Standardization values{numbers(read, "center"), numbers(read, "scale")};
        TRY(read.result());
        statistics.emplace(role, std::move(values));
    }
    return statistics;
}

bool is_valid(const Standardization& statistics, std::size_t size) {
    // The size test is needed beside the other, since all_of is true for an empty list. NaN,
    // infinity, 0 and negative scales fail.
    return statistics.center.size() == size && statistics.scale.size() == size &&
           std::ranges::all_of(statistics.scale, [](double scale) { return std::isfinite(scale) && scale > 0; });
}

}

Result<FrozenModel> read_frozen_model(std::string_view text) {
    const auto parsing = []<class T>(Result<T> result) {
        return in("parse embedded Match Impact model", std::move(result));
    };
    const Json document = TRY(parsing(parse_json(text)));
    RecordReader read(document);
    // Only collected here. A field that can't be read is reported through read.result() below as a
    // parse error, and a readable one with another value later as a contract mismatch.
    const bool known[] = {
        read.text("schemaVersion") == "match_impact_linear_pairwise_model_v1",
        read.text("scoreVersion") == score_version,
        read.text("featureSet") == "sgp_champion_primary",
        read.u64("featureCount") == feature_count,
        read.u64("championVectorSize") == champion_slots,
        std::ranges::equal(read.texts("roles"), role_names),
    };
    FrozenModel model;
    model.revision = read.text("modelRevision");
    model.coefficients = numbers(read, "coefficients");
    model.intercept = number(read, "intercept");
    const Json &base_by_role = read.value("roleStandardization"), &ranking = read.value("ranking");
    const Json& primary_by_role = read.value("primaryRoleStandardization");
    TRY(parsing(read.result()));
    RecordReader read_ranking(ranking);
    const bool known_strategy = read_ranking.text("strategy") == "selectiveLowerRerank";
    model.lower_rerank_threshold = number(read_ranking, "lowerRerankConfidenceThreshold");
    TRY(parsing(read_ranking.result()));
    const Statistics base = TRY(parsing(read_statistics(base_by_role)));
    const Statistics primary = TRY(parsing(read_statistics(primary_by_role)));

    if (std::ranges::count(known, false) || !known_strategy || model.coefficients.size() != feature_count ||
        std::abs(model.intercept) > 1e-12)
        return fail("embedded Match Impact model contract mismatch");
    // The document keys its statistics by role name, the model by role number. Names beyond the
    // known roles are ignored, a missing one is an error.
    for (std::size_t role = 0; role < role_count; ++role) {
        const std::string name(role_names[role]);
        const auto its_base = base.find(name), its_primary = primary.find(name);
        if (its_base == base.end()) return fail("missing role statistics for " + name);
        if (its_primary == primary.end()) return fail("missing primary statistics for " + name);
        if (!is_valid(its_base->second, base_feature_count) || !is_valid(its_primary->second, primary_fact_count))
            return fail("invalid normalization statistics for " + name);
        model.base[role] = its_base->second;
        model.primary[role] = its_primary->second;
    }
    if (model.lower_rerank_threshold < 0) return fail("embedded Match Impact model contains invalid values");
    return model;
}

const FrozenModel* frozen_model() {
    // Read on the first call and kept until the program ends, so the pointer stays valid and a
    // failure isn't tried again. The language makes this initialization thread-safe.
    static const std::optional<FrozenModel> model = []() -> std::optional<FrozenModel> {
        if (resources_under(model_path).empty()) return {};
        auto found = read_frozen_model(resource(model_path));
        return found ? std::optional(*std::move(found)) : std::nullopt;
    }();
    return model ? &*model : nullptr;
}

// The view points into the model and mustn't outlive it. The fixed text also enters the input
// hash, which sets scorecards made without a model apart from those made with one.
std::string_view frozen_model_revision(const FrozenModel* model) {
    return model ? std::string_view(model->revision) : "frozen_model_unavailable";
}

}
