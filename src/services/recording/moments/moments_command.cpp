/*
 * Answers one request of a page about the current owner's moments. moments_command() takes the
 * lock and settles who the owner is, then MomentsRequest picks the work by `action` once the
 * page's scope fits. The owner is compared again just before anything is changed or handed out,
 * since the login can change while the lock is held. Deleting, enabling, showing in the folder and
 * copying all answer with a newly read list.
 */
#include "services/recording/moments/moments_command.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "platform/system/clipboard.hpp"
#include "platform/system/shell.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/moments/clips.hpp"
#include "services/recording/moments/moment_store.hpp"
#include "services/recording/moments/moments_owner.hpp"
#include "services/recording/session/collection.hpp"
#include "services/recording/session/recorder.hpp"

namespace tarnivel::recording {

namespace {

// Turns a condition into something that TRY can leave the method with, so checks read as a list in
// which the first that fails gives the code.
Result<> require(bool holds, const char* code) {
    if (!holds) return fail(code);
    return {};
}

// The code that pages know in the place of the system's words
Result<> named(const Result<>& done, const char* code) { return require(done.has_value(), code); }

// Lives for one request and refers to the caller's objects. `owner_` stays as it was at the start,
// which is what check_owner() compares with.
class MomentsRequest {
public:
    MomentsRequest(const Recorder& recorder, const Json& request, const Scope& scope, std::string owner)
        : recorder_(recorder), request_(request), scope_(scope), owner_(std::move(owner)) {}

    Result<Json> run() {
        const std::string_view action = text_of(request_["action"]);
        // These actions and "intro" come before the scope check, so a page can send them without a
        // scope.
        if (one_of(action, {"next", "current", "finish"}))
            return run_moment_export_action(recorder_, roots_, owner_, action, request_);
        if (action == "intro") return introduce();
        const bool knows_owner = request_["scope"].as_text() == owner_;
        // A "list" without a scope passes, but one with another owner's scope fails, and so does a
        // "delete" without any.
        TRY(require(knows_owner || (action == "list" && !request_.contains("scope")), "moments_scope"));
        if (action == "list") return list();
        if (action == "enable") return enable();
        if (one_of(action, {"delete", "folder", "copy", "share"})) return use_moment(action);
        return fail("moments_action");
    }

private:
    Result<> check_owner() const {
        return require(moments_owner_key(settings()) == owner_, "moments_scope");  // another player may sit here now
    }

    Result<Json> list() const {
        Json items = Json::array();
        for (const StoredMoment& stored : list_stored_moments(roots_, owner_)) items.push(moment_item(stored, owner_));
        // Comes after the files are read: if the player has changed meanwhile, the former owner's
        // items aren't handed out.
        TRY(check_owner());
        return Json::object({{"scope", owner_},
                             {"enabled", moments_consent_since(settings(), owner_).enabled},
                             {"recording", should_record_video(settings())},
                             {"limit", most_stored_moments},
                             {"items", std::move(items)}});
    }

    // Once for each owner, and never to one who has already decided
    Result<Json> introduce() const {
        const std::string introduced = moments_intro_setting(owner_);
        // Null means that nothing was ever decided. Turning moments off stores 0, which isn't null
        // and so counts as a decision.
        const auto decision = settings().read_setting_value(moments_consent_setting(owner_));
        const auto was_told = settings().read_setting_value(introduced);
        const bool is_time = decision->is_null() && was_told->as_bool() != true && should_record_video(settings());
        // A null answer tells the page that there is nothing to introduce; it isn't an error, even
        // when the owner has changed.
        if (!is_time || !check_owner()) return Json();
        // Stored before the page is told. If this fails, the page gets the error in place of the
        // introduction, which can then come another time.
        TRY(named(settings().commit_setting_value(introduced, true), "moments_write"));
        return Json::object({{"scope", owner_}});
    }

    Result<Json> enable() const {
        const auto wanted = request_["enabled"].as_bool();
        TRY(require(wanted.has_value(), "moments_action"));
        // This check and the next apply to turning on. Turning off needs neither the consent to
        // tracks nor running recording.
        TRY(require(!*wanted || request_["withTracks"].as_bool() == true, "moments_consent"));
        TRY(require(!*wanted || should_record_video(settings()), "moments_recording"));
        TRY(check_owner());
        // The time matters, not just the yes: agreeing at 5,000 covers a match that started at
        // 5,000 but not one from 4,000. Agreeing again moves the time on, which also ends a
        // moments job that began under the earlier one.
        const std::uint64_t since = *wanted ? recorder_.now_ms() : 0;
        TRY(named(settings().commit_setting_value(moments_consent_setting(owner_), since), "moments_write"));
        return list();
    }

    Result<Json> use_moment(std::string_view action) const {
        constexpr const char* missing_moment = "moments_missing";
        // Must stay alive to the end of the method, because `stored` points into it.
        const auto moments = list_stored_moments(roots_, owner_);
        const StoredMoment* stored = find_stored_moment(moments, request_);
        TRY(require(stored != nullptr, missing_moment));
        TRY(check_owner());
        // Comes before the check for a clip, so that a moment without one can still be deleted.
        if (action == "delete") {
            TRY(named(remove_moment(*stored), "moments_write"));
            return list();
        }
        TRY(require(has_moment_clip(*stored), missing_moment));
        if (action == "share") return share(stored->moment);
        const fs::path clip = moment_clip_path(stored->folder, stored->moment);
        TRY(action == "folder" ? named(show_file(clip), "moments_open")
                               : named(copy_file(scope_, clip), "moments_clipboard"));
        return list();
    }

    // What was stored must still be what the rule in it gives, or somebody has changed the file.
    Result<Json> share(const Moment& moment) const {
        const Json& rules = moment.share["rules"];
        const RulePacker pack_rule = recorder_.rule_packer.copy();
        // Settled before the packer is called, as an empty one can't be. There must be exactly one
        // rule, because rules[0] is all that gets packed again for the comparison.
        const bool has_all = moment.outcome && moment.tracks != 0 && rules.items().size() == 1 && pack_rule;
        TRY(require(has_all && pack_rule(rules[0]) == moment.share, "moments_missing"));
        return Json::object({{"item", moment.share}, {"scope", owner_}});
    }

    settings::Settings& settings() const { return recorder_.context.settings; }

    const Recorder& recorder_;
    const Json& request_;
    const Scope& scope_;
    const std::string owner_;
    const std::vector<fs::path> roots_ = recording_root_directories();
};

}

Result<Json> moments_command(const Recorder& recorder, const Json& request, const Scope& scope) {
    // Held until the answer is complete, so the list that a change is based on can't be altered by
    // the moments job in between. Nothing called from here may take this lock again.
    const std::lock_guard one_at_a_time(moments_lock());
    auto owner = moments_owner_key(recorder.context.settings);
    TRY(require(owner.has_value(), "moments_login"));
    TRY(require(request["action"].is_text(), "moments_action"));
    return MomentsRequest(recorder, request, scope, std::move(*owner)).run();
}

}
