#pragma once
#include <string>
#include "base/core/result.hpp"
#include "base/game/match_impact/players.hpp"

// A linear model, trained once on pairs of team mates, that puts the players of a team in order. The program works
// without one.
namespace tarnivel::match_impact {

inline constexpr std::string_view score_version = "tarnivel_match_impact_v1";
inline constexpr std::size_t base_feature_count = 45, leader_fact_count = 6, primary_fact_count = 11;
inline constexpr std::size_t champion_slots = 1024;

// Where the kinds of features lie among the coefficients
inline constexpr std::size_t standardized_at = base_feature_count;
inline constexpr std::size_t leaders_at = standardized_at + base_feature_count;
inline constexpr std::size_t primary_at = leaders_at + 3 * leader_fact_count;
inline constexpr std::size_t champions_at = primary_at + primary_fact_count;
inline constexpr std::size_t roles_at = champions_at + champion_slots;
inline constexpr std::size_t feature_count = roles_at + role_count;

struct Standardization {
    std::vector<double> center, scale;
};

struct FrozenModel {
    std::string revision;
    std::array<Standardization, role_count> base, primary;  // by role
    std::vector<double> coefficients;
    double intercept = 0;
    double lower_rerank_threshold = 0;  // below it the model doesn't tell the last three players apart
};

Result<FrozenModel> read_frozen_model(std::string_view text);
const FrozenModel* frozen_model();  // the one that the program was built with; none without
std::string_view frozen_model_revision(const FrozenModel* model);

}
