/*
 * Keeps the list of running League clients steady from one discovery to the next and settles which
 * of them is used. Each discovery goes through choose_client_connection, which holds the
 * selection's lock while it merges the connections into the known candidates and writes the chosen
 * one into the result. A choice is stored as a candidate's id, so it lasts as long as the merge
 * recognises that client. When the chosen client disappears, the selection expires, and no other
 * client takes its place until the player chooses again, the choice is forgotten or no client
 * process is left.
 */
#include "services/lcu/candidate_selection.hpp"
#include <algorithm>
#include <array>
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"
#include "services/settings/settings.hpp"

namespace tarnivel::lcu {

namespace {

// Limits what can be chosen as well as what is shown, since select accepts only ids that choices
// returns.
constexpr std::size_t shown_choices = 16;

// Its pid changes when it closes its window: another of its processes is found then.
bool is_same_client(const LcuConnection& a, const LcuConnection& b) {
    return a.port == b.port && a.password == b.password;
}

// Many players let the client close its window during a match. What goes on running has only its lockfile to be found
// by, and that doesn't name the server.
void keep_server(LcuConnection& now, const LcuConnection& before) {
    // When either field is filled, neither is copied, so old and new values don't mix in one
    // connection.
    if (!now.region.empty() || !now.rsoPlatformId.empty()) return;
    now.region = before.region;
    now.rsoPlatformId = before.rsoPlatformId;
}

// Points into the candidate list, so the result is good only until that list changes. Without a
// selected id nothing matches, because an empty optional equals no string.
const LcuConnection* chosen_by_player(const ClientSelectionState& selection) {
    const auto found = std::ranges::find_if(
        selection.candidates, [&](const ClientCandidate& candidate) { return candidate.id == selection.selected_id; });
    return found == selection.candidates.end() ? nullptr : &found->connection;
}

std::optional<std::string_view> region_code(std::string_view text) {
    struct Region {
        std::string_view code;
        std::array<std::string_view, 3> texts;
    };
    constexpr std::array<Region, 19> regions{{
        {"CN", {"CN", "TENCENT"}},
        {"PBE", {"PBE"}},
        {"JP", {"JP", "JP1"}},
        {"TW", {"TW", "TW1", "TW2"}},
        {"KR", {"KR"}},
        {"NA", {"NA", "NA1"}},
        {"EUW", {"EUW", "EUW1"}},
        {"EUNE", {"EUN", "EUNE", "EUN1"}},
        {"BR", {"BR", "BR1"}},
        {"LA1", {"LA1"}},
        {"LA2", {"LA2"}},
        {"OC", {"OC", "OCE", "OC1"}},
        {"PH", {"PH", "PH1", "PH2"}},
        {"SG", {"SG", "SG1", "SG2"}},
        {"TH", {"TH", "TH1", "TH2"}},
        {"VN", {"VN", "VN1", "VN2"}},
        {"TR", {"TR", "TR1"}},
        {"RU", {"RU", "RU1"}},
        {"ME", {"ME", "ME1"}},
    }};
    const std::string wanted = ascii_upper(trim(text));
    // Rows with fewer than three texts are filled up with empty ones. An empty input would match
    // the first such row and come out as "CN".
    if (wanted.empty()) return {};
    for (const Region& region : regions)
        if (std::ranges::find(region.texts, wanted) != region.texts.end()) return region.code;
    return {};
}

}

std::string_view client_region_code(std::string_view region, std::string_view platform_id) {
    // The platform counts only when the region isn't recognised: an unknown region with platform
    // "euw1" gives "EUW".
    if (const auto code = region_code(region)) return *code;
    return region_code(platform_id).value_or("UNKNOWN");
}

Json ClientChoice::to_json() const { return Json::object({{"id", id}, {"region", region}, {"selected", selected}}); }

std::vector<ClientChoice> ClientSelectionState::choices() const {
    std::vector<ClientChoice> shown;
    for (const ClientCandidate& candidate : candidates) {
        if (shown.size() == shown_choices) break;
        shown.push_back(
            {candidate.id,
             std::string(client_region_code(candidate.connection.region, candidate.connection.rsoPlatformId)),
             candidate.id == selected_id});
    }
    return shown;
}

bool ClientSelectionState::select(std::string_view id) {
    if (std::ranges::none_of(choices(), [&](const ClientChoice& choice) { return choice.id == id; })) return false;
    selected_id = id;
    selection_expired = false;
    return true;
}

bool ClientSelectionState::update_client_candidates(std::vector<LcuConnection> discovered) {
    const auto before = choices();
    std::vector<ClientCandidate> known;
    // The old list is set aside so that the new one can be built in the old order, from those
    // clients that are still found.
    known.swap(candidates);
    for (ClientCandidate& candidate : known) {
        const auto found = std::ranges::find_if(discovered, [&](const LcuConnection& connection) {
            return is_same_client(connection, candidate.connection);
        });
        if (found == discovered.end()) continue;
        keep_server(*found, candidate.connection);
        candidates.push_back({std::move(candidate.id), std::move(*found)});
        // A matched connection is taken out, so no second candidate can claim it, and what is left
        // after the loop is new and gets a fresh id.
        discovered.erase(found);
    }
    for (LcuConnection& connection : discovered) candidates.push_back({random_uuid(), std::move(connection)});

    // The flag is needed besides the empty id, which alone couldn't tell a lost choice from one
    // that was never made.
    if (selected_id && !chosen_by_player(*this)) {
        selected_id.reset();
        selection_expired = true;
    }
    // Compares only what choices shows, so a client that returns with another pid is no change.
    return choices() != before;
}

bool choose_client_connection(DiscoveryResult& result, Guarded<ClientSelectionState>& selection) {
    auto state = selection.lock();
    const bool changed = state->update_client_candidates(result.candidates);
    result.selectionExpired = false;
    // While client processes run without a usable connection, an expired selection stays expired.
    // Once none runs the flag is dropped, and dropping it counts as a change too.
    if (result.candidates.empty()) {
        const bool nothing_runs = result.processCount == 0;
        return (nothing_runs && std::exchange(state->selection_expired, false)) || changed;
    }

    result.selected.reset();
    // Comes before the case of a single client: if the player chose B and B closes, A may be the
    // only one left, but it isn't taken in silence.
    if (state->selection_expired) {
        result.selectionExpired = true;
    } else if (result.candidates.size() == 1) {
        // Taken from the state and not from the result's own list, because only the state's copies
        // had their server filled in by keep_server.
        result.selected = state->candidates.front().connection;
    } else if (const LcuConnection* chosen = chosen_by_player(*state)) {
        result.selected = *chosen;
    }
    return changed;
}

std::string manual_install_path_text(const settings::Settings& settings) {
    const auto region_mode = settings.read_setting_value("lcuRegionMode");
    // A path in the region mode wins unless it is blank. Otherwise the separate override is
    // returned as stored, without trimming.
    if (const auto path = trim(region_mode["pathOverride"].as_text().value_or("")); !path.empty())
        return std::string(path);
    const auto path = settings.read_setting_value("lcuInstallPathOverride");
    return std::string(path->as_text().value_or(""));
}

}
