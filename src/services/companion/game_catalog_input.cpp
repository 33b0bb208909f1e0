#include "services/companion/game_catalog_input.hpp"
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "services/companion/patch_fields.hpp"

namespace tarnivel::companion {

namespace {

using Names = std::vector<std::string>;
using Rules = std::vector<CompanionGameProcessRule>;

Result<std::string> catalog_text(const Json& value, std::size_t longest, const char* error) {
    const std::string_view text = trim(text_of(value));
    if (text.empty() || text.size() > longest || has_control_character(text)) return fail(error);
    return std::string(text);
}

Result<std::string> catalog_key(const Json& value, std::size_t longest, const char* error) {
    std::string key = ascii_lower(trim(text_of(value)));
    if (!is_plain_key(key, longest)) return fail(error);
    return key;
}

Result<std::string> process_name(const Json& value) {
    constexpr auto error = "companion_game_catalog_process_name_invalid";
    std::string name = TRY(catalog_text(value, 96, error));
    if (!ascii_lower(name).ends_with(".exe") || name.find_first_of("/\\:") != std::string::npos) return fail(error);
    return name;
}

// Without those that differ in letter case alone, and in the order of their lower case.
Result<Names> process_names(const Json& list) {
    if (list.size() > 32) return fail("companion_game_catalog_process_limit_exceeded");
    std::map<std::string, std::string> names;
    for (const Json& item : list.items()) {
        std::string name = TRY(process_name(item));
        names.try_emplace(ascii_lower(name), std::move(name));
    }
    Names sorted;
    for (auto& [lower, name] : names) sorted.push_back(std::move(name));
    return sorted;
}

bool contains_name(const Names& names, std::string_view wanted) {
    return std::ranges::any_of(names, [&](const std::string& name) { return ascii_equal(name, wanted); });
}
bool contains_all(const Names& names, const Names& wanted) {
    return std::ranges::all_of(wanted, [&](const std::string& name) { return contains_name(names, name); });
}
bool same_names(const Names& a, const Names& b) { return a.size() == b.size() && contains_all(b, a); }

// Reads the rules of one profile after another: no process belongs to two.
class RuleReader {
public:
    struct Errors {
        const char *missing, *too_many, *duplicate, *priority;
    };
    RuleReader(std::size_t most, Errors errors) : left_(most), errors_(errors) {}

    Result<Rules> read(const Json& list) {
        if (list.empty()) return fail(errors_.missing);
        if (list.size() > left_) return fail(errors_.too_many);
        left_ -= list.size();
        Rules rules;
        for (const Json& rule : list.items()) rules.push_back(TRY(read_rule(rule)));
        std::ranges::sort(rules, {}, [](const CompanionGameProcessRule& rule) {
            return std::pair(rule.selection_priority, ascii_lower(rule.process_name));
        });
        return rules;
    }

private:
    Result<CompanionGameProcessRule> read_rule(const Json& value) {
        std::string name = TRY(process_name(value["processName"]));
        if (!seen_.insert(ascii_lower(name)).second) return fail(errors_.duplicate);
        std::string role = ascii_lower(trim(text_of(value["role"])));
        if (!one_of(role, {"gameplay", "client", "launcher", "support"}))
            return fail("companion_game_profile_process_role_invalid");
        const std::uint64_t priority = value["selectionPriority"].as_u64().value_or(0);
        if (priority > 10000) return fail(errors_.priority);
        return CompanionGameProcessRule{std::move(name), std::move(role), static_cast<std::uint16_t>(priority)};
    }

    std::size_t left_;
    Errors errors_;
    std::set<std::string> seen_;
};

Result<Names> session_aliases(const Json& list, const std::string& game_key, std::set<std::string>& seen) {
    if (list.empty() || list.size() > 16) return fail("companion_game_profile_alias_limit_invalid");
    Names aliases;
    for (const Json& item : list.items()) {
        aliases.push_back(TRY(catalog_key(item, 64, "companion_game_profile_alias_invalid")));
        if (!seen.insert(aliases.back()).second) return fail("companion_game_profile_alias_duplicate");
    }
    if (!contains_name(aliases, game_key)) return fail("companion_game_profile_game_key_alias_missing");
    return aliases;
}

Result<std::vector<GameProfile>> game_profiles(const Json& list) {
    if (list.empty() || list.size() > 16) return fail("companion_game_catalog_profile_limit_invalid");
    std::set<std::string> keys, aliases;
    RuleReader rules(32, {.missing = "companion_game_profile_process_rules_missing",
                          .too_many = "companion_game_catalog_process_limit_exceeded",
                          .duplicate = "companion_game_profile_process_duplicate",
                          .priority = "companion_game_profile_selection_priority_invalid"});
    std::vector<GameProfile> profiles;
    for (const Json& item : list.items()) {
        if (trim(text_of(item["schemaVersion"])) != game_profile_schema)
            return fail("companion_game_profile_schema_invalid");
        GameProfile& profile = profiles.emplace_back();
        profile.game_key = TRY(catalog_key(item["gameKey"], 64, "companion_game_profile_game_key_invalid"));
        if (!keys.insert(profile.game_key).second) return fail("companion_game_profile_game_key_duplicate");
        profile.display_name =
            TRY(catalog_text(item["displayName"], 80, "companion_game_profile_display_name_invalid"));
        profile.family = TRY(catalog_key(item["family"], 64, "companion_game_profile_family_invalid"));
        profile.visual_profile_id =
            TRY(catalog_key(item["visualProfileId"], 96, "companion_game_profile_visual_profile_invalid"));
        profile.session_aliases = TRY(session_aliases(item["sessionAliases"], profile.game_key, aliases));
        profile.rules = TRY(rules.read(item["processRules"]));
    }
    return profiles;
}

// For a page that only knows the names of processes
std::vector<GameProfile> legacy_game_profile(const Names& processes, const Names& clients) {
    GameProfile profile{.game_key = "legacy_catalog",
                        .display_name = "Legacy catalog",
                        .family = "unknown",
                        .session_aliases = {"legacy_catalog"},
                        .visual_profile_id = "generic_screen_visual_v1"};
    for (const std::string& name : processes) {
        const bool is_game = contains_name(clients, name);
        profile.rules.push_back(is_game ? CompanionGameProcessRule{name, "gameplay", 0}
                                        : CompanionGameProcessRule{name, "support", 100});
    }
    return {std::move(profile)};
}

Result<std::vector<GamePresenceProfile>> presence_profiles(const Json& list) {
    if (list.empty() || list.size() > 1024) return fail("companion_game_presence_profile_limit_invalid");
    std::set<std::string> keys;
    RuleReader rules(2048, {.missing = "companion_game_presence_process_rules_missing",
                            .too_many = "companion_game_presence_process_limit_exceeded",
                            .duplicate = "companion_game_presence_process_duplicate",
                            .priority = "companion_game_presence_selection_priority_invalid"});
    std::vector<GamePresenceProfile> profiles;
    for (const Json& item : list.items()) {
        if (trim(text_of(item["schemaVersion"])) != "tarnivel_companion_game_presence_profile_v1")
            return fail("companion_game_presence_profile_schema_invalid");
        GamePresenceProfile& profile = profiles.emplace_back();
        profile.game_key = TRY(catalog_key(item["gameKey"], 64, "companion_game_presence_game_key_invalid"));
        if (!keys.insert(profile.game_key).second) return fail("companion_game_presence_game_key_duplicate");
        profile.display_name =
            TRY(catalog_text(item["displayName"], 80, "companion_game_presence_display_name_invalid"));
        profile.rules = TRY(rules.read(item["processRules"]));
        profile.visual_supported = item["visualSupported"].as_bool() == true;
    }
    return profiles;
}

// Each whole profile needs the presence profile of the same game, which must say the same.
Result<> check_visual_owners(const GameCatalog& catalog) {
    for (const GameProfile& profile : catalog.profiles) {
        const auto owner =
            std::ranges::find(catalog.presence_profiles, profile.game_key, &GamePresenceProfile::game_key);
        if (owner == catalog.presence_profiles.end()) return fail("companion_game_presence_visual_owner_missing");
        if (!owner->visual_supported || owner->display_name != profile.display_name)
            return fail("companion_game_presence_visual_owner_mismatch");
        for (const CompanionGameProcessRule& rule : profile.rules)
            if (std::ranges::none_of(owner->rules, [&](const CompanionGameProcessRule& other) {
                    return ascii_equal(other.process_name, rule.process_name) && other.role == rule.role &&
                           other.selection_priority == rule.selection_priority;
                }))
                return fail("companion_game_presence_visual_process_mismatch");
    }
    return {};
}

// The lists of names must say the same as the rules.
Result<> check_rules(const GameCatalog& catalog) {
    Names processes, games;
    for (const GameProfile& profile : catalog.profiles) {
        for (const CompanionGameProcessRule& rule : profile.rules) processes.push_back(rule.process_name);
        std::ranges::copy(collect_gameplay_process_names(profile.rules), std::back_inserter(games));
    }
    if (!same_names(catalog.process_names, processes)) return fail("companion_game_catalog_profile_process_mismatch");
    if (!same_names(catalog.game_client_process_names, games))
        return fail("companion_game_catalog_profile_game_client_mismatch");
    return {};
}

}

Result<SharedGameCatalog> build_game_catalog(const Json& input, std::uint64_t now_ms) {
    if (trim(text_of(input["schemaVersion"])) != game_catalog_schema)
        return fail("companion_game_catalog_schema_invalid");
    GameCatalog catalog;
    catalog.source = TRY(catalog_text(input["source"], 64, "companion_game_catalog_source_missing"));
    catalog.revision = TRY(catalog_text(input["revision"], 96, "companion_game_catalog_revision_missing"));
    catalog.process_names = TRY(process_names(input["processNames"]));
    catalog.game_client_process_names = TRY(process_names(input["gameClientProcessNames"]));
    if (catalog.process_names.empty()) return fail("companion_game_catalog_process_names_missing");
    if (catalog.game_client_process_names.empty()) return fail("companion_game_catalog_game_client_missing");
    if (!contains_all(catalog.process_names, catalog.game_client_process_names))
        return fail("companion_game_catalog_game_client_not_tracked");

    catalog.profiles = input["profiles"].empty()
                           ? legacy_game_profile(catalog.process_names, catalog.game_client_process_names)
                           : TRY(game_profiles(input["profiles"]));
    TRY(check_rules(catalog));
    if (input["presenceProfiles"].empty())
        std::ranges::transform(catalog.profiles, std::back_inserter(catalog.presence_profiles), presence_profile_of);
    else
        catalog.presence_profiles = TRY(presence_profiles(input["presenceProfiles"]));
    TRY(check_visual_owners(catalog));
    catalog.updated_at_ms = now_ms;
    return std::make_shared<const GameCatalog>(std::move(catalog));
}

}
