#pragma once
#include <cstdint>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>
#include "services/match_store/derived_products.hpp"

// What the latest matches of an account tell of ganks, and which of them still have to be read for that
namespace tarnivel::match_store {

DerivedProduct gank_profile_product(std::string_view cache_key, const Json& profile);

struct ProfiledMatch {
    std::int64_t participant_id;  // the account's player
    Json profile;                 // its figures for each player
};
// As it is stored: the timelines of many matches would fill the memory.
struct UnprofiledMatch {
    std::int64_t game_id;
    std::string cache_key;
    std::string match, timeline;
};
struct CanonicalMatchBundles {
    std::vector<ProfiledMatch> profiled;
    std::vector<UnprofiledMatch> pending;  // at most 50, and none unless they are asked for
};

// Matches by their id and the documents that they had when no profile could be made of them
using GankProfileFailures = std::set<std::pair<std::int64_t, std::string>>;

Result<CanonicalMatchBundles> list_canonical_match_bundles(std::string_view account_key, bool with_pending,
                                                           const GankProfileFailures& failures);

}
