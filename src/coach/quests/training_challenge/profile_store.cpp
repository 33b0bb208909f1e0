/*
 * Stores a player's training profile as a series of changes, applied inside one database update. A
 * caller hands over a function, which joins the changes that an earlier failure left behind for
 * the same owner, and all of them run on the profile just read. If the update fails, the whole
 * batch goes back into memory to wait for the owner's next call, and the caller still gets the
 * changed profile. A legacy file is claimed before the update, so that the update finds its
 * contents.
 */
#include "coach/quests/training_challenge/profile_store.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/log.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/match_store/training_profiles.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach::training_challenge::profile"};

// Changes that the database has refused, the oldest first
struct UnsavedProfileChanges {
    std::map<ProfileOwner, std::vector<ProfileChange>> by_owner;
};

// Time passes first and the changes follow in their order, so each change sees a profile that is
// already in the current week and tier.
TrainingProfile changed_profile(TrainingProfile profile, std::span<const ProfileChange> changes, std::uint64_t now_ms) {
    refresh_training_profile(profile, now_ms);
    for (const ProfileChange& change : changes) change(profile);
    return profile;
}

// The batch was taken out before the update, so whatever is under this owner now came in meanwhile
// and is newer. Hence the insertion at the front, which keeps the oldest first.
void keep_for_later(bridge::BridgeState& state, const ProfileOwner& owner, std::vector<ProfileChange> changes) {
    constexpr std::size_t most_kept = 64;  // far more than anybody chooses or plays before the disk is well again
    if (changes.empty()) return;
    auto unsaved = state.area<UnsavedProfileChanges>().lock();
    auto& kept = unsaved->by_owner[owner];
    kept.insert(kept.begin(), std::make_move_iterator(changes.begin()), std::make_move_iterator(changes.end()));
    // Drops from the old end: of 70 changes the first 6 go and the newest 64 stay.
    if (kept.size() > most_kept) kept.erase(kept.begin(), kept.end() - most_kept);
}

}

ProfileOwner current_profile_owner() {
    return {.user = settings::current_user_scope_key(), .account = settings::current_account_key()};
}

Result<> claim_legacy_profile(const ProfileOwner& owner) {
    const auto folder = app_data_dir();
    if (!folder || owner.account == settings::unbound_account) return {};
    const fs::path file = *folder / "training_challenges" / "profile_v1.json";
    std::error_code ignored;
    // A row that exists wins over the file, which is then not even read.
    if (!fs::exists(file, ignored) || TRY(match_store::load_training_challenge_profile_row(owner.user, owner.account)))
        return {};
    const Json document = TRY(parse_json(TRY(read_file(file)), {.refuse_equal_keys = true}));
    // Reading the document and writing it out again means that the row gets the present form, and
    // that a malformed file is an error here.
    const Json profile = training_profile_json(TRY(read_training_profile(document)));
    TRY(match_store::claim_legacy_training_profile(owner.user, owner.account, profile));
    return {};
}

// A change may run more than once: on the profile returned now and, after a failed save, on the
// one read later. It must therefore own what it captures, as it can outlive the caller's frame.
TrainingProfile change_training_profile(bridge::BridgeState& state, const ProfileOwner& owner, ProfileChange change) {
    const std::uint64_t now_ms = state.clock().unix_ms_u64();
    if (auto claimed = claim_legacy_profile(owner); !claimed)
        log::warn(target, "failed to read training challenge profile", {{"error", claimed.error().text()}});

    std::vector<ProfileChange> changes;
    // The lock lasts only for this declaration, so it isn't held during the database work and
    // keep_for_later can take it again.
    if (auto kept = state.area<UnsavedProfileChanges>().lock()->by_owner.extract(owner))
        changes = std::move(kept.mapped());
    if (change) changes.push_back(std::move(change));

    std::optional<TrainingProfile> profile;
    const auto saved = match_store::update_training_challenge_profile(
        owner.user, owner.account, [&](const std::optional<Json>& stored) -> Result<std::optional<Json>> {
            TrainingProfile before = stored ? TRY(read_training_profile(*stored)) : TrainingProfile();
            profile = changed_profile(std::move(before), changes, now_ms);
            Json document = training_profile_json(*profile);
            // An unchanged document yields nothing to store; without a stored one they differ, so
            // a first profile is written.
            return document == stored ? std::nullopt : std::optional(std::move(document));
        });
    if (!saved) {
        log::warn(
            target,
            profile ? "failed to persist training challenge profile" : "failed to read training challenge profile",
            {{"error", saved.error().text()}});
        // No profile means that reading failed before any change ran. The caller then gets the
        // changes on top of an empty profile, while the stored one is not replaced by it.
        if (!profile) profile = changed_profile({}, changes, now_ms);
        keep_for_later(state, owner, std::move(changes));
    }
    return *std::move(profile);
}

TrainingProfile current_training_profile(bridge::BridgeState& state, const ProfileOwner& owner) {
    return change_training_profile(state, owner, nullptr);
}

}
