/*
 * Turns a fetched detail and timeline into a payload, makes sure that it belongs to the account
 * playing now, and wraps it in an official, a settlement or a full answer. Each step adds to the
 * shared payload_, which is moved into the answer at the very end, so whatever reads it must come
 * before that. account_ stays empty until the payload has been built, and what is stored or read
 * under an account waits for it. The full answer also depends on its order: evidence is derived
 * first, then stored, then read back as an overview and referred to from the payload.
 */
#include "commands/postgame/payload/payload_preparation.hpp"
#include <algorithm>
#include "base/core/json_conversions.hpp"
#include "base/core/json_spellings.hpp"
#include "base/core/log.hpp"
#include "base/game/match_fields.hpp"
#include "coach/speech/teaching_archive.hpp"
#include "commands/postgame/clips/scene_clips.hpp"
#include "commands/postgame/payload/key_events.hpp"
#include "commands/postgame/payload/native_build.hpp"
#include "commands/postgame/payload/payload_checks.hpp"
#include "commands/postgame/payload/postgame_payload.hpp"
#include "commands/postgame/payload/recording_supplements.hpp"
#include "commands/postgame/payload/review_labels.hpp"
#include "commands/postgame/records/client_records.hpp"
#include "commands/postgame/records/life_events.hpp"
#include "commands/postgame/records/respawns.hpp"
#include "commands/postgame/records/timeline_records.hpp"
#include "commands/postgame/review_access.hpp"
#include "commands/postgame/scenes/scene_manifest.hpp"
#include "platform/web_view/application.hpp"
#include "services/match_history/local_history.hpp"
#include "services/match_store/match_index.hpp"
#include "services/match_store/match_overview.hpp"
#include "services/match_store/replay_clips.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/lookup/match_artifacts.hpp"
#include "services/recording/lookup/recorded_samples.hpp"
#include "services/recording/minimap/review_track.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/client_locale.hpp"
#include "services/telemetry/growth/growth_sync.hpp"

namespace tarnivel::commands {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::postgame"};

bool is_yes(const Json& value) { return value.as_bool() == true; }

// One preparation, from the official documents to the answer
class Preparation {
public:
    // The detail, the timeline and both source names are kept as references and views, not as
    // copies, so the match has to outlive this object. A timeline without an array of frames is
    // replaced by the shared null one, which lets later code test for null alone.
    Preparation(const bridge::ServiceContext& context, const FetchedMatch& match)
        : context_(context),
          match_(match),
          detail_(first_present_key(match.detail, {"data", "game"})),
          timeline_(match.timeline["data"]["frames"].is_array() ? match.timeline["data"] : no_timeline),
          detail_source_(json_trimmed_string(match.detail["source"])),
          timeline_source_(json_trimmed_string(match.timeline["source"])),
          is_settlement_(is_yes(match.detail["settlementOnly"])) {}

    // Can be called once for each object, since the answers move payload_ out. A failed build is
    // told as an answer with its reason and both sources, not as an error of the call.
    Json run() {
        if (!detail_.is_object()) return Json::object({{"success", false}, {"error", "match_detail_invalid"}});
        auto payload = build();
        if (!payload)
            return Json::object({{"success", false},
                                 {"error", "postgame_payload_build_failed"},
                                 {"reason", payload.error().text()},
                                 {"detailSource", match_.detail["source"]},
                                 {"timelineSource", match_.timeline["source"]}});
        payload_ = *std::move(payload);
        // This leaves before any recorded evidence is attached. official_answer therefore has to
        // make the account check itself.
        if (match_.wishes.official_only) return official_answer();
        // account_ is still empty here, so recorded() looks up the samples under the account for
        // which the match was fetched. A settlement skips this step, and samples_ stays empty for
        // it.
        if (!is_settlement_) attach_live_evidence();
        // The account is asked for after the build, because the player may have switched since the
        // fetch. Comparing it with the puuid inside the payload keeps one player's review from
        // being given out under another's account.
        account_ = review_account(context_, match_.account);
        if (!is_payload_of(payload_, account_)) return account_binding_changed_result();
        attach_teaching();
        return is_settlement_ ? settlement_answer() : full_answer();
    }

private:
    static inline const Json no_timeline;

    Result<Json> build() const {
        // The payload gets a word in place of an empty source name. The answer's own detailSource
        // and timelineSource keep the name as it came, even when it's empty.
        const OfficialMatch official{.game_id = match_.game_id,
                                     .detail = detail_,
                                     .timeline = timeline_,
                                     .detail_source = detail_source_.empty() ? "unknown" : detail_source_,
                                     .timeline_source = timeline_source_.empty() ? "unavailable" : timeline_source_};
        return postgame_payload(official, match_.detail["matchContext"], known_statistics());
    }

    // The player's own list may lack a match that another one still has, such as one of an earlier release. That one
    // may tell of somebody else who played it.
    Json known_statistics() const {
        // A failed read is flattened to "not found", so a database error also leads on to the
        // second lookup instead of ending the preparation.
        auto listed = match_store::read_match_summary(match_.account, match_.game_id).value_or(std::nullopt);
        if (!listed) listed = match_history::find_stored_match_record(match_.game_id);
        if (!listed) return {};
        const Json& record = *listed;
        const std::int64_t told = lenient_i64(record["participantId"]),
                           reviewed = lenient_i64(match_.detail["matchContext"]["focus"]["participantId"]);
        // The statistics are dropped only when both ids are known and differ. With 3 in the record
        // and 7 under review the result is null; with 0 in the record nothing can be compared, and
        // they are kept.
        return told > 0 && reviewed > 0 && told != reviewed ? Json() : record["challengeStats"];
    }

    // Before account_ is set this falls back to the account of the fetch. The scope key is read
    // afresh at each call, so two calls can differ when the user changes in between.
    recording::RecordedMatch recorded() const {
        return {match_.game_id, account_.empty() ? match_.account : account_, settings::current_user_scope_key()};
    }

    void attach_live_evidence() {
        // The samples are kept in the member because the coordinates here and later the win trend,
        // scenes, decision context, life events and respawns all work from this one set.
        samples_ = recording::find_live_client_samples(recorded(), most_live_samples);
        attach_coach_context(payload_, context_.bridge);
        attach_coordinate_evidence(payload_, match_.game_id, samples_);
        const auto* growth = context_.application.managed().find<telemetry::GrowthSync>();
        Json measured = growth ? growth->observations_of(match_.game_id, detail_, timeline_) : Json();
        // Without the growth service, or with nothing measured, the key is left out of the payload
        // instead of being set to null.
        if (!measured.is_null()) payload_.set("growth_role_observations_v2", std::move(measured));
    }

    void attach_teaching() {
        // The archive is looked up by the key of the current scope, not by account_. Of its
        // supplement just the status and the errors are passed on.
        const Json archive = coach::read_teaching_archive({match_.game_id, settings::current_scope_account_key()});
        if (archive.is_null()) return;
        payload_.set("mainline_teaching",
                     Json::object({{"gameId", match_.game_id},
                                   {"events", archive["events"]},
                                   {"supplement", Json::object({{"status", archive["supplement"]["status"]},
                                                                {"errors", archive["supplement"]["errors"]}})}}));
    }

    Json timeline_summary() const {
        const Json& told = match_.timeline;
        // A timeline that failed to load carries an "error" and no "warning", so its error comes
        // out as the warning here.
        return Json::object({{"success", present_or(told, {"success"}, false)},
                             {"source", told["source"]},
                             {"cached", present_or(told, {"cached"}, false)},
                             {"warning", present_or(told, {"warning", "error"}, {})}});
    }

    // What every kind of answer has
    Json answer(std::string_view source) {
        // The payload is checked as it stands now, so this must run before payload_ is moved into
        // a result. "success" repeats the verdict "ok": an answer can bring a payload and still
        // say that it didn't succeed.
        Json validation = validate_payload(payload_);
        Json result = Json::object({{"success", std::as_const(validation)["ok"]},
                                    {"accountKey", account_},
                                    {"source", source},
                                    {"detailSource", detail_source_},
                                    {"timelineSource", timeline_source_},
                                    {"timeline", timeline_summary()}});
        result.set("validation", std::move(validation));
        return result;
    }

    // Writes the account both at the top of the payload and inside its identity binding, so the
    // two places agree. It comes after the account check, since account_ has to be the verified
    // one.
    void bind_payload() {
        payload_.set("accountKey", account_);
        payload_.member("focusIdentityBindingV1").set("accountKey", account_);
    }

    Json official_answer() {
        account_ = review_account(context_, match_.account);
        if (!is_payload_of(payload_, account_)) return account_binding_changed_result();
        // An official answer needs a real detail and a timeline. If either is lacking, the payload
        // is withheld and the page is told that it may try again. When both are lacking, the
        // settlement is the error that gets named.
        if (is_settlement_ || timeline_.is_null())
            return Json::object(
                {{"success", false},
                 {"error", is_settlement_ ? "official_detail_settlement_only" : "official_timeline_unavailable"},
                 {"retryable", true},
                 {"settlementOnly", is_settlement_},
                 {"accountKey", account_},
                 {"source", review_labels::official_on_demand},
                 {"detailSource", detail_source_},
                 {"timelineSource", timeline_source_},
                 {"timeline", timeline_summary()}});
        bind_payload();
        // The answer is made before the payload is moved out two lines on, since it validates
        // payload_.
        Json result = answer(review_labels::official_on_demand);
        result.set("path", nullptr);
        result.set("payload", std::move(payload_));
        return result;
    }

    // Built from the end-of-game screen alone, so it says outright that there are no scenes, video
    // or coach notes. The quality marks go into the payload before answer() looks at it, and the
    // timeline fields that answer() fills in are then replaced by "unavailable".
    Json settlement_answer() {
        Json& quality = payload_.member("core").member("quality");
        quality.set("settlement_only", true);
        quality.set("participant_ids_source", "settlement_team_order");
        Json result = answer(review_labels::on_demand);
        result.set("timelineSource", "unavailable");
        result.set("timeline", Json::object({{"success", false}, {"source", "unavailable"}}));
        result.set("settlementOnly", true);
        result.set("sceneIndexReady", false);
        result.set("sceneCount", 0);
        result.set("videoReady", false);
        result.set("coachNotesReady", false);
        result.set("payload", std::move(payload_));
        return result;
    }

    // The track of an account that has gone meanwhile is dropped.
    Json minimap_track(std::span<const Json> recordings) const {
        if (!match_.wishes.with_minimap_track) return {};
        // The account and scope are noted before the track is built, and both are asked for again
        // afterwards. Reading them only at the end would hide a switch that happened during the
        // build.
        const recording::RecordedMatch match = recorded();
        Json track = recording::build_review_minimap_track(static_cast<std::uint64_t>(match.game_id), recordings);
        const bool is_same = review_account(context_, match_.account) == match.account &&
                             settings::current_user_scope_key() == match.user_scope;
        return is_same ? track : Json();
    }

    // Takes the full manifest, not the form reduced for the service that stands in the payload.
    // decision_context_v1 and postgame_evidence_bundle_v1 must have been attached before, or they
    // would be passed over as null.
    void store_products(const Json& manifest) const {
        const Json& authority = std::as_const(payload_)["postgame_authority"];
        // The entries hold references into payload_ and the manifest, so neither may change during
        // the loop. The challenge summary is stored on its own as well as within the authority
        // that contains it.
        const std::tuple<const char*, const char*, const Json&> products[] = {
            {"postgame_authority", "postgame_authority_v1", authority},
            {"challenge_summary", "challenge_summary_v1", authority["challenge_summary_v1"]},
            {"scene_manifest", "postgame_scene_manifest_v1", manifest},
            {"decision_context", "decision_context_v1", std::as_const(payload_)["decision_context_v1"]},
            {"postgame_evidence_bundle", "postgame_evidence_bundle_v1",
             std::as_const(payload_)["postgame_evidence_bundle_v1"]},
        };
        for (const auto& [consumer, schema, document] : products) {
            if (document.is_null()) continue;
            // A failed write is logged and the loop goes on, so one product that can't be stored
            // costs neither the others nor the answer.
            const auto stored = match_store::store_derived_product(
                account_, match_.game_id, match_store::product_of_itself(consumer, schema, document));
            if (!stored)
                log::warn(target, "match data hub derived-product write failed",
                          {{"game_id", match_.game_id}, {"consumer", consumer}, {"err", stored.error().text()}});
        }
    }

    // What was derived from the match stands in the payload itself, so it isn't brought along a second time.
    Json products_by_reference(const Json& products) const {
        // Pairs a product's stored name with its place in the payload, as a JSON pointer. The
        // names are the consumers used in store_products, so a product renamed in one place must
        // be renamed in the other.
        constexpr std::pair<std::string_view, const char*> places[] = {
            {"scene_manifest", "/postgame_scene_manifest_v1"},
            {"decision_context", "/decision_context_v1"},
            {"challenge_summary", "/postgame_authority/challenge_summary_v1"},
            {"postgame_authority", "/postgame_authority"},
            {"postgame_evidence_bundle", "/postgame_evidence_bundle_v1"},
        };
        if (!products.is_object()) return products;
        Json referring = Json::object();
        for (const auto& [name, product] : products.members()) {
            const auto* place = std::ranges::find(places, name, &std::pair<std::string_view, const char*>::first);
            // A product is kept whole if it has no known place, has no data, or the payload has
            // nothing at that place. Otherwise the page would get a reference that leads nowhere.
            if (place == std::end(places) || !product.contains("data") ||
                payload_.at_pointer(place->second).is_null()) {
                referring.set(name, product);
                continue;
            }
            // A decision_context with "data" and "version" becomes {"dataRef":
            // "/decision_context_v1", "version": ...}: the other keys stay, and only the data is
            // replaced by its address.
            Json& entry = referring.set(name, Json::object({{"dataRef", place->second}}));
            for (const auto& [key, value] : product.members())
                if (key != "data") entry.set(key, value);
        }
        return referring;
    }

    // Has to be called after the scenes, decision context and evidence bundle are in payload_,
    // since the references are checked against it. A null overview still gives a valid document,
    // with empty lists for sources, conflicts and artifacts.
    Json evidence_projection(const Json& overview) const {
        return Json::object({
            {"schemaVersion", "match_evidence_projection_v1"},
            {"accountKey", account_},
            {"gameId", match_.game_id},
            {"primarySource", overview["primarySource"]},
            {"sources", present_or(overview, {"sources"}, Json::array())},
            {"coverage", overview["coverage"]},
            {"conflicts", present_or(overview, {"conflicts"}, Json::array())},
            {"cachedAt", overview["cachedAt"]},
            {"derivedProducts", products_by_reference(overview["data"]["derivedProducts"])},
            {"artifacts", present_or(overview["data"], {"artifacts"}, Json::array())},
        });
    }

    Json life_events(std::span<const Json> recordings) const {
        // Joins two kinds of recorded evidence, the life samples from the minimap and the live
        // client samples gathered earlier, with the official timeline. The teams come from the
        // payload's own match context.
        const auto lives = recording::load_minimap_life_samples(static_cast<std::uint64_t>(match_.game_id), recordings);
        return postgame_life_events({.game_id = match_.game_id,
                                     .teams = payload_["match_info"]["matchContext"]["teams"],
                                     .samples = samples_,
                                     .lives = lives,
                                     .timeline = timeline_});
    }

    // The two additions don't depend on each other. Client records need the deep wish, while the
    // backfills follow are_positions_wanted alone and can be there without it.
    void attach_deep_evidence(std::span<const Json> recordings) {
        if (match_.wishes.is_deep) attach_client_records(payload_, MatchRecordings(match_.game_id));
        if (are_positions_wanted()) payload_.set(minimap_backfills_key, minimap_backfills(match_.game_id, recordings));
    }

    Json full_answer() {
        // Read before the scenes are built, because the manifest takes the known clips into
        // account. A failed read counts as having no clips.
        const auto clips =
            match_store::read_derived_product(account_, match_.game_id, match_store::clip_manifest_consumer);
        const Json bundle = recording::recorded_match_artifacts(recorded());
        // The index is loaded once and shared by the track, the life events and the backfills, so
        // all three work from the same list of recordings.
        const std::vector<Json> recordings =
            recording::load_recording_source_index(recorded(), recording::recording_root_directories());
        // Set before the manifest is built, so that build_scene_manifest sees the win trend in the
        // payload.
        payload_.set("postgame_win_trend", win_trend(samples_));
        Json manifest =
            build_scene_manifest({.game_id = match_.game_id,
                                  .payload = payload_,
                                  .recording = bundle,
                                  .clips = clips && *clips ? **clips : Json(),
                                  .in_english = settings::client_locale_from_settings(context_.settings) == "en-US"});
        // Gets the manifest as it was built, before any reduction for the service or any video
        // addresses.
        attach_decision_context(payload_, match_.game_id, manifest, samples_);
        Json track = minimap_track(recordings);
        Json lives = life_events(recordings);
        // Comes after the decision context and before store_products, which takes the bundle out
        // of the payload.
        attach_evidence_bundle(payload_, match_.game_id, manifest);
        payload_.set("postgame_scene_manifest_v1", scenes_for_service(manifest));
        store_products(manifest);
        // Since they were read, the player may have kept one of the clips, or made another.
        if (clips && *clips) static_cast<void>(refresh_scene_clips(account_, match_.game_id));
        // Read only after store_products, so that the overview can tell of what has just been
        // derived. If it can't be read, it stays null and the answer goes on without it.
        const auto read = match_store::read_match_overview(account_, match_.game_id);
        Json overview = read && *read ? **read : Json();
        bind_payload();
        payload_.set("matchEvidenceProjectionV1", evidence_projection(overview));
        attach_deep_evidence(recordings);
        // The stamp goes on after the last addition to the payload. What follows only validates
        // payload_ and moves it out.
        stamp_native_build(
            payload_, {.game_id = match_.game_id, .account = account_, .now_ms = context_.tasks.clock().unix_ms()});

        Json result = answer(review_labels::on_demand);
        // The addresses are added just to the manifest that goes back with the answer. The stored
        // manifest and the one in the payload were taken before and don't have them.
        manifest = with_video_addresses(std::move(manifest));
        const Json& scenes = std::as_const(manifest)["scenes"];
        // The larger count wins: 3 scenes in the manifest and 5 told by the recording give 5, and
        // a recording that tells no count gives 3.
        result.set("sceneCount", std::max<std::int64_t>(static_cast<std::int64_t>(scenes.size()),
                                                        json_i64_rounded(bundle["sceneCount"]).value_or(0)));
        result.set("videoReady", is_yes(std::as_const(manifest)["sourceCoverage"]["video"]));
        result.set("path", nullptr);
        result.set("sceneIndexReady", is_yes(bundle["sceneIndexReady"]));
        for (const char* key : {"sceneIndexPath", "sceneIndex", "coachNotesPath"}) result.set(key, bundle[key]);
        for (const char* key : {"segments", "coverageGaps"}) result.set(key, present_or(bundle, {key}, Json::array()));
        for (const char* key : {"coachNotesReady", "runtimeDecisionEventsReady"})
            result.set(key, present_or(bundle, {key}, false));
        result.set("runtimeDecisionEventCount", present_or(bundle, {"runtimeDecisionEventCount"}, 0));
        // From here on the reference to the scenes is no longer used, so the manifest can be moved
        // away.
        result.set("postgameSceneManifest", std::move(manifest));
        result.set("matchEvidenceBundle", std::move(overview));
        result.set("payload", std::move(payload_));
        // Optional parts are left out when null, so a page finds the key missing instead of a null
        // value.
        const auto add = [&](const char* key, Json value) {
            if (!value.is_null()) result.set(key, std::move(value));
        };
        // Respawns are tested for being empty, not for null, so an empty list brings no key
        // either.
        if (Json respawns = postgame_respawns(match_.game_id, samples_); !respawns.empty())
            result.set("minimapRespawns", std::move(respawns));
        add("minimapEvents", std::move(lives));
        add("minimapTrack", std::move(track));
        // The context comes from the live bridge, so it's added only while the account for which
        // the match was fetched is still the current one.
        if (review_account(context_, match_.account) == match_.account)
            add("pregameContext", pregame_power_context(context_.bridge, match_.game_id));
        return result;
    }

    const bridge::ServiceContext& context_;
    const FetchedMatch& match_;
    const Json& detail_;
    const Json& timeline_;
    const std::string_view detail_source_, timeline_source_;
    const bool is_settlement_;
    std::string account_;  // who plays now
    std::vector<Json> samples_;
    // Filled by build() and moved out by the answers, after which it must not be read again.
    Json payload_;
};

}

Json prepare_postgame_payload(const bridge::ServiceContext& context, const FetchedMatch& match) {
    // The object lives for this one call, so the references it keeps into the match and context
    // can't outlast them.
    return Preparation(context, match).run();
}

}
