/*
 * Reads the training challenges from a JSON resource, checks them, and looks them up by id. The
 * first lookup loads the whole catalogue, which then stays unchanged until the program ends, so
 * the pointers, references and views that the lookups give out remain valid.
 * read_training_catalogue does the checking and returns the first error it meets;
 * training_catalogue turns such an error into a panic. The tier methods work on the order of the
 * tiers in the document.
 */
#include "coach/quests/training_challenge/catalogue.hpp"
#include <fmt/format.h>
#include <algorithm>
#include "base/core/failures.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"

namespace tarnivel::coach {

namespace {

// The document must name this same id as its default, or reading fails. A change here therefore
// needs the same change in the resource.
constexpr std::string_view default_challenge = "gank_opportunity_control";

// The type of the target picks the overload: texts come here, counts go to the one below. The
// target is written only after the check, and a missing field is an error, not a default.
Result<> read_field(const Json& record, std::string_view name, std::string& text) {
    const auto found = record[name].as_text();
    if (!found) return fail(fmt::format("training challenge catalog missing string field {}", name));
    text = *found;
    return {};
}

Result<> read_field(const Json& record, std::string_view name, std::uint64_t& number) {
    const auto found = record[name].as_u64();
    if (!found) return fail(fmt::format("training challenge catalog missing number field {}", name));
    number = *found;
    return {};
}

Result<ChallengeTier> read_challenge_tier(const Json& record) {
    ChallengeTier tier;
    TRY(read_field(record, "tier", tier.tier));
    TRY(read_field(record, "label", tier.label));
    TRY(read_field(record, "successTarget", tier.success_target));
    TRY(read_field(record, "streakTarget", tier.streak_target));
    return tier;
}

Result<TrainingChallenge> read_training_challenge(const Json& record) {
    TrainingChallenge read;
    // tier_or_first relies on this check, since it takes the front of the list when a name is
    // unknown.
    if (record["tiers"].empty()) return fail("training challenge must contain tiers[]");
    for (const Json& tier : record["tiers"].items()) read.tiers.push_back(TRY(read_challenge_tier(tier)));
    if (!record["rules"].is_array()) return fail("training challenge must contain rules[]");
    for (const Json& rule : record["rules"].items()) {
        if (!rule.is_text()) return fail("training challenge rule must be a string");
        read.rules.emplace_back(text_of(rule));
    }
    // Pairs each key with a reference into the result, so the loop below fills the members
    // directly. A new text member needs a row here, or it stays empty without an error.
    const std::pair<std::string_view, std::string&> texts[] = {
        {"id", read.id},
        {"title", read.title},
        {"role", read.role},
        {"kind", read.kind},
        {"category", read.category},
        {"championKey", read.champion_key},
        {"matchWindow", read.match_window},
        {"progressNoun", read.progress_noun},
        {"successVerb", read.success_verb},
        {"summary", read.summary},
        {"action", read.action},
        {"validation", read.validation},
    };
    for (const auto& [name, text] : texts) TRY(read_field(record, name, text));
    TRY(read_field(record, "attemptLimit", read.attempt_limit));
    return read;
}

// Loaded once, on the first call. The data belongs to the program, so a catalogue that can't be
// read ends it with the reader's message; callers have no error to handle.
const std::vector<TrainingChallenge>& training_catalogue() {
    static const std::vector<TrainingChallenge> catalogue = [] {
        auto read = read_training_catalogue(json_resource("training/catalog.json"));
        if (!read) panic(read.error().text());
        return *std::move(read);
    }();
    return catalogue;
}

}

Result<std::vector<TrainingChallenge>> read_training_catalogue(const Json& document) {
    if (document["schemaVersion"] != "training_challenge_catalog_v1")
        return fail("training challenge shared catalog schema mismatch");
    if (document["defaultChallengeId"] != default_challenge)
        return fail("training challenge shared catalog default challenge mismatch");
    if (!document["challenges"].is_array()) return fail("training challenge shared catalog must contain challenges[]");
    std::vector<TrainingChallenge> challenges;
    for (const Json& record : document["challenges"].items()) {
        TrainingChallenge read = TRY(read_training_challenge(record));
        // Lookups stop at the first match, so a second challenge with the same id could never be
        // found.
        if (std::ranges::find(challenges, read.id, &TrainingChallenge::id) != challenges.end())
            return fail("duplicate training challenge catalog id " + read.id);
        challenges.push_back(std::move(read));
    }
    return challenges;
}

const ChallengeTier* TrainingChallenge::find_tier(std::string_view name) const {
    const auto found = std::ranges::find(tiers, name, &ChallengeTier::tier);
    return found == tiers.end() ? nullptr : &*found;
}

// An unknown name falls back to the first tier, which makes a stored name that no longer exists
// harmless to the caller. The reference points into this challenge and lives as long as it does.
const ChallengeTier& TrainingChallenge::tier_or_first(std::string_view name) const {
    const ChallengeTier* found = find_tier(name);
    return found ? *found : tiers.front();
}

// Tiers lie side by side in the vector, so the next one is a step of the pointer. With three
// tiers, the second leads to the third; the third is the back of the list and leads to null.
const ChallengeTier* TrainingChallenge::tier_after(std::string_view name) const {
    const ChallengeTier* found = find_tier(name);
    return found && found != &tiers.back() ? found + 1 : nullptr;
}

// Blanks are cut from the id asked for, not from those in the catalogue, which are compared as
// they were read.
const TrainingChallenge* find_training_challenge(std::string_view id) {
    const auto& all = training_catalogue();
    const auto found = std::ranges::find(all, trim(id), &TrainingChallenge::id);
    return found == all.end() ? nullptr : &*found;
}

const TrainingChallenge& training_challenge_or_default(std::string_view id) {
    const TrainingChallenge* found = find_training_challenge(id);
    return found ? *found : *find_training_challenge(default_challenge);
}

// The views point to the ids inside the catalogue, and the list is built once. Both last as long
// as the program, so the span may be kept. The order is that of the document.
std::span<const std::string_view> training_challenge_ids() {
    static const std::vector<std::string_view> ids = [] {
        std::vector<std::string_view> all;
        for (const TrainingChallenge& challenge : training_catalogue()) all.push_back(challenge.id);
        return all;
    }();
    return ids;
}

}
