/*
 * Builds the bundle in a fixed order: samples from the runtime events or the fallback, episodes
 * from all the samples, a choice among the episodes, a catalog bounded with that choice in view,
 * and last the removal of references that the catalog doesn't hold. The order matters, as the
 * catalog has to know the chosen episodes and the episodes can only be pruned once the catalog is
 * fixed. A second step copies the evidence of scene episodes onto the scenes of a payload, matched
 * by scene id.
 */
#include "services/recording/evidence_bundle/evidence_bundle.hpp"
#include <map>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "services/recording/evidence_bundle/episode_selection.hpp"
#include "services/recording/evidence_bundle/episodes.hpp"
#include "services/recording/evidence_bundle/evidence_catalog.hpp"
#include "services/recording/evidence_bundle/runtime_samples.hpp"

namespace tarnivel::recording {

namespace {

using Ids = std::set<std::string, std::less<>>;

// Moves the elements out of the second list, which is a copy or a temporary of the caller's.
void append(Json::Items& to, Json::Items more) { std::ranges::move(more, std::back_inserter(to)); }

// Looks at all samples, before the catalog is cut down, so an episode's bounds and counts don't
// depend on what the catalog keeps.
Json::Items all_episodes(const EvidenceSources& sources, std::span<const Json> samples) {
    Ids contexts;
    for (const Json& context : sources.decision_context["contexts"].items())
        if (const std::string_view id = trim(text_of(context["context_id"])); !id.empty()) contexts.emplace(id);
    Json::Items episodes = resource_decision_sequences(samples);
    append(episodes, teamfight_sequences(samples));
    append(episodes, scene_context_windows(sources.scene_manifest["scenes"], samples, contexts));
    return episodes;
}

// What an episode refers to must be there.
void prune_references(Json& episode, const Ids& known) {
    // The list is taken out of the episode and set again at the end, so that references can be
    // moved and not copied.
    Json::Items references = episode.member("evidence_refs").take_items(), kept;
    std::size_t texts = 0;
    std::set<std::string> seen;
    for (Json& reference : references) {
        // Counts each text, repeated ones too, so the omitted count covers duplicates as well as
        // ids that the catalog lacks. From a, b, b, c without c in the catalog come 4 original, 2
        // kept and 2 omitted.
        texts += reference.is_text();
        const std::string_view id = text_of(reference);
        if (known.contains(id) && seen.emplace(id).second) kept.push_back(std::move(reference));
    }
    episode.set("evidence_ref_count_original", texts);
    // The counts must be written before the list is moved into the episode.
    episode.set("evidence_ref_count_in_catalog", kept.size());
    episode.set("omitted_evidence_ref_count", texts - kept.size());
    episode.set("evidence_refs", std::move(kept));
}

void prune_transitions(Json& episode, const Ids& known) {
    // Episodes without transitions, such as fights and scenes, get none of the three counts.
    if (std::as_const(episode)["state_transitions"].items().empty()) return;
    Json::Items transitions = episode.member("state_transitions").take_items();
    const std::size_t before = transitions.size();
    // Transitions without an id go too, since the known ids are never empty. Unlike references,
    // several transitions with the same id all stay, as each is a step of its own.
    std::erase_if(transitions,
                  [&](const Json& transition) { return !known.contains(trim(text_of(transition["evidence_ref"]))); });
    episode.set("state_transition_count_original", before);
    episode.set("state_transition_count_in_catalog", transitions.size());
    episode.set("omitted_state_transition_count", before - transitions.size());
    episode.set("state_transitions", std::move(transitions));
}

// Called after pruning, so it counts only what the catalog can answer.
std::size_t count_references(const Json::Items& episodes) {
    std::size_t count = 0;
    for (const Json& episode : episodes) count += episode["evidence_refs"].items().size();
    return count;
}

}

Json build_evidence_bundle(const EvidenceSources& sources) {
    // Must be equal to the limit in evidence_catalog.cpp, because omittedEventCount is worked out
    // from this one: 500 samples built give 180 omitted.
    constexpr std::size_t most_samples = 320;
    RuntimeSamples runtime = runtime_samples(sources.runtime_events, sources.fallback_summary);
    // Taken now, as the samples are moved into the catalog below.
    const std::size_t built = runtime.samples.size();
    const Json::Items candidates = all_episodes(sources, runtime.samples);
    Json::Items episodes = select_evidence_episodes(candidates);
    Json::Items catalog = bound_evidence_catalog(std::move(runtime.samples), episodes);
    Ids known;
    for (const Json& sample : catalog)
        if (const std::string_view id = evidence_id_of(sample); !id.empty()) known.emplace(id);
    // This is what makes episodeReferencesResolveInCatalog true; without it, an episode could name
    // a sample that was cut.
    for (Json& episode : episodes) {
        prune_references(episode, known);
        prune_transitions(episode, known);
    }

    const bool has_log = !sources.runtime_events.empty();
    Json bundle = json_resource("recording/evidence_bundle.json");  // what holds of each
    bundle.set("available", !catalog.empty() || !episodes.empty());
    bundle.set("gameId", sources.game_id);
    // Null as soon as one sample was built, from either source.
    bundle.set("reason", built ? Json() : Json("no_runtime_decision_or_sampled_authority_evidence"));
    // Has to come before the catalog and the episodes are moved into the bundle, since it reads
    // their sizes.
    bundle.set("coverage",
               Json::object({{"runtimeEventCountLocal", sources.runtime_events.size()},
                             {"fallbackEventCount", runtime.is_fallback ? built : 0},
                             {"catalogEventCount", catalog.size()},
                             {"originalEpisodeCount", candidates.size()},
                             {"selectedEpisodeCount", episodes.size()},
                             {"omittedEpisodeCount", candidates.size() - episodes.size()},
                             {"episodeReferenceCount", count_references(episodes)},
                             {"episodeReferencesResolveInCatalog", true},
                             {"eventLogAvailable", has_log},
                             {"fallbackUsed", runtime.is_fallback},
                             {"localArchiveComplete", has_log},
                             {"cloudProjectionBounded", true},
                             {"omittedEventCount", built > most_samples ? built - most_samples : 0},
                             {"decisionContextAvailable", sources.decision_context["available"].as_bool() == true}}));
    bundle.set("evidenceCatalog", std::move(catalog));
    bundle.set("episodes", std::move(episodes));
    return bundle;
}

// Scenes whose episode was not selected stay as they are, without any of the four fields.
void postgame_evidence_episodes(Json& payload, const Json& bundle) {
    std::map<std::string_view, const Json*> by_scene;
    // Only scene episodes carry a scene_id, so calls and fights are passed over. If an id occurs
    // twice, the later episode counts.
    for (const Json& episode : bundle["episodes"].items())
        if (const std::string_view id = trim(text_of(episode["scene_id"])); !id.empty()) by_scene[id] = &episode;
    if (!std::as_const(payload)["scenes"].is_array()) return;
    for (Json& scene : payload.member("scenes").items()) {
        // A scene without an id finds nothing here, even if its episode was given a name by rank.
        const auto found = by_scene.find(trim(text_of(first_present_key(scene, {"scene_id", "sceneId"}))));
        if (found == by_scene.end() || !scene.is_object()) continue;
        const Json& episode = *found->second;
        const Json* references = episode.find("evidence_refs");
        Json evidence = references ? *references : Json::array();
        // A decision context alone is enough, even if no reference was left after pruning. Read
        // before the list is moved into the scene.
        const bool has_evidence =
            !std::as_const(evidence).items().empty() || !episode["decision_context_ref"].is_null();
        scene.set("evidence_episode_id", episode["episode_id"]);
        scene.set("runtime_decision_evidence_refs", std::move(evidence));
        scene.set("decision_evidence_available", has_evidence);
        scene.set("decision_evidence_scope", Json::object({{"systemDecisionAndRecordedContextOnly", true},
                                                           {"provesUserAction", false},
                                                           {"provesUserAttention", false},
                                                           {"positionsArePlayerObservedOnly", true}}));
    }
}

}
