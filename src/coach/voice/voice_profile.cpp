#include "coach/voice/voice_profile.hpp"
#include <limits>
#include <mutex>
#include "base/core/json_fields.hpp"
#include "services/overlays/assets/spoken_lines.hpp"
#include "services/settings/settings.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view setting = "coachVoiceProfileV1";

Json stored_profile(const VoiceCall& call) {
    const auto stored = call.context.settings.read_setting_value(setting);
    return stored ? *stored : Json();
}

Result<VoiceProfile> with_voice(const VoiceProfile& profile, std::string_view voice_id) {
    if (profile.revision == std::numeric_limits<std::uint64_t>::max()) return fail("voice_profile_exhausted");
    return VoiceProfile{.voice_id = std::string(voice_id), .revision = profile.revision + 1};
}

Result<Json> store_profile(const VoiceCall& call, const VoiceProfile& profile) {
    Json document = profile.to_json();
    TRY(call.context.settings.commit_setting_value(setting, document));
    call.windows.tell_all("coach-voice-profile-changed", document);
    return document;
}

Result<Json> choose_voice(const VoiceCall& call, const VoiceProfile& profile) {
    const std::string_view voice_id = text_of(call.payload["voiceId"]);
    if (call.payload["expectedRevision"].as_u64() != profile.revision) return fail("voice_profile_changed");
    if (!is_profile_voice_id(voice_id)) return fail("invalid_voice_profile");
    if (voice_id == profile.voice_id) return profile.to_json();
    return store_profile(call, TRY(with_voice(profile, voice_id)));
}

}

Json VoiceProfile::to_json() const { return Json::object({{"voiceId", voice_id}, {"revision", revision}}); }

bool is_profile_voice_id(std::string_view id) { return overlays::speaker_of_voice(id).has_value(); }

Result<VoiceProfile> normalize_voice_profile(const Json& stored) {
    if (stored.is_null()) return VoiceProfile();
    const auto revision = stored["revision"].as_u64();
    const auto voice_id = stored["voiceId"].as_text();
    if (!revision || !voice_id) return fail("invalid_voice_profile");
    const VoiceProfile profile{.voice_id = std::string(*voice_id), .revision = *revision};
    return is_profile_voice_id(*voice_id) ? profile : with_voice(profile, VoiceProfile().voice_id);
}

Result<Json> run_voice_profile_operation(const VoiceCall& call) {
    const std::string_view action = text_of(call.payload["action"]);
    if (call.window == "companion-pet" && action == "get") {
        const VoiceProfile profile = TRY(normalize_voice_profile(stored_profile(call)));
        return profile.to_json();
    }
    if (!call.is_from_main() && !call.is_from_overlay()) return fail("voice_surface_unavailable");

    static std::mutex changing;  // one window after the other
    const std::lock_guard lock(changing);
    const Json stored = stored_profile(call);
    const VoiceProfile profile = TRY(normalize_voice_profile(stored));
    if (!stored.is_null() && stored != profile.to_json()) TRY(store_profile(call, profile));
    if (action == "get") return profile.to_json();
    return action == "set" ? choose_voice(call, profile) : fail("invalid_voice_profile_action");
}

}
