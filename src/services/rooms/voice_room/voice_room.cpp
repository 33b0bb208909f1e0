/*
 * Keeps one room on the service in which friends read what the player says while he holds a key.
 * `start` opens it and leaves `run` behind as a task that sends heartbeats; a key press makes a
 * `Line` whose task records, recognises and sends. These tasks and the window's requests share
 * `state_`, and since a room may be left while one of them waits, its `generation` tells them
 * whether their result still counts. `reset` raises that number, which makes results for the old
 * room stale.
 */
#include "services/rooms/voice_room/voice_room.hpp"
#include <algorithm>
#include <array>
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "platform/system/drive_paths.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/install_candidates.hpp"
#include "services/rooms/voice_room/game_bindings.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/setting_readers.hpp"
#include "services/settings/shortcut_settings.hpp"
#include "services/settings/ugc_text_rules.hpp"
#include "services/voice/voice_input.hpp"

namespace tarnivel::rooms {

namespace {

constexpr std::string_view room_key_action = "voiceRoomPushToTalk", first_room_key = "X";
constexpr std::size_t longest_line = 60;
constexpr Duration voice_heartbeat = 10s;
constexpr std::array<Duration, 5> heartbeat_retries{1s, 2s, 5s, 10s, 30s};

// Fields absent from the answer keep their old value, so an answer may name just what has changed.
void take_link(VoiceRoomState& room, const Json& told) {
    for (const auto& [name, text] : {std::pair{"share_url", &room.share_url}, {"share_code", &room.share_code}})
        if (const auto value = told[name].as_text()) *text = *value;
    if (!told["expires_at"].is_null()) room.expires_at = told["expires_at"];
    room.viewer_count = told["viewer_count"].as_u64().value_or(room.viewer_count);
}

}

// What the player says while he holds the key once
struct VoiceRoom::Line {
    explicit Line(std::uint64_t of_room) : generation(of_room) {}

    // One id serves the capture, `recorded_line` and the message sent, so each can be matched to
    // this line.
    const std::string id = "vr-" + random_uuid();
    // Taken at the key press, so that words spoken for one room don't end up in the next.
    const std::uint64_t generation;
    Signal released;
    Task task;
};

VoiceRoom::VoiceRoom(const bridge::ServiceContext& context, backend::Service& service, voice::VoiceInput& voice)
    : context_(context), service_(service), requests_(service), voice_(voice) {}

std::string VoiceRoom::text(std::string_view key) const {
    return std::string(native_text(settings::client_locale_from_settings(context_.settings), key));
}

std::string VoiceRoom::error_text(const Error& error) const {
    return voice_room_error(settings::client_locale_from_settings(context_.settings), error.cause());
}

// `enabled` depends on the room's id, so it is false while the room is being created. The state is
// locked here, so callers mustn't hold that lock.
Json VoiceRoom::state() const {
    const Json shortcuts = settings::read_shortcut_settings(context_.settings);
    const auto room = state_.lock();
    return Json::object({{"enabled", !room->key.id.empty()},
                         {"status", room->status.empty() ? "idle" : room->status},
                         {"room", room->key.id},
                         {"shareUrl", room->share_url},
                         {"shareCode", room->share_code},
                         {"expiresAt", room->expires_at},
                         {"viewerCount", room->viewer_count},
                         {"shortcut", shortcuts[room_key_action].as_text().value_or(first_room_key)},
                         {"recording", !room->recorded_line.empty()},
                         {"lastError", room->last_error},
                         {"blockedTermsVersion", room->blocked_terms_version}});
}

void VoiceRoom::tell() const { bridge::emit_if_open(context_.application, "main", "voice-room-state", state()); }

Json VoiceRoom::answer(Json fields) const {
    fields.set("room", state());
    return fields;
}

Json VoiceRoom::done() const { return answer(Json::object({{"success", true}, {"error", {}}})); }

Json VoiceRoom::refusal(const std::string& sentence) const {
    return answer(Json::object({{"success", false}, {"error", sentence}}));
}

// An empty text clears the last error. A result from a room that has been left since is ignored.
void VoiceRoom::report(std::uint64_t generation, std::string text) {
    state_.change([&](VoiceRoomState& room) {
        if (room.generation == generation) room.last_error = std::move(text);
    });
}

Result<Json> VoiceRoom::start(const Scope& scope, std::string_view name) {
    // Openings and link changes take turns. The test for an open room comes after the wait, so a
    // second click finds the first one's room instead of making another.
    const auto turn = TRY(one_operation_.acquire(scope));
    const std::string token = settings::runtime_auth_token(context_.settings).value_or("");
    if (token.empty()) return fail("auth_required");
    if (is_open()) return answer(Json::object({{"success", true}}));
    const auto bases = service_.bases("");
    std::uint64_t generation = 0;
    // The new number makes leftovers of earlier rooms stale before the service is asked.
    // "creating" also lets `leave` see that a room is on its way.
    state_.change([&](VoiceRoomState& room) {
        generation = ++room.generation;
        room.status = "creating";
        room.last_error.clear();
    });
    const auto told = requests_.create(scope, bases.empty() ? "" : bases.front(), token, name);
    if (!told) {
        report(generation, error_text(told.error()));
        Json refused = refusal(error_text(told.error()));
        if (told.error().cause() == backend::not_offered) refused.set("code", backend::not_offered);
        return refused;
    }
    const RoomKey key{lenient_text((*told)["room_id"]), bases.front(), token, lenient_text((*told)["host_secret"])};
    if (!key.is_complete() || !json_is_present((*told)["share_url"])) {
        report(generation, text("voice.not_opened"));
        return refusal(text("voice.not_opened"));
    }
    bool is_his = false;
    state_.change([&](VoiceRoomState& room) {
        is_his = room.generation == generation;
        if (!is_his) return;
        room.key = key;
        room.status = "active";
        take_link(room, *told);
    });
    // The service has made the room by now, so it must be ended there if the player left or his
    // token changed meanwhile. The state is reset only if it is still this room's, or a newer one
    // would be lost.
    if (!is_his || settings::runtime_auth_token(context_.settings) != token) {
        if (is_his) reset();
        end_room_later(context_.tasks, service_, backend::endpoint::voice_room_end, key);
        return fail("auth_changed");
    }
    context_.tasks.start("voice room", [this, generation](const Scope& own) { run(own, generation); });
    return answer(Json::object({{"success", true}}));
}

Result<Json> VoiceRoom::control(const Scope& scope, std::string_view action) {
    if (!is_open()) return fail("voice_room_missing");
    if (action == "stop") {
        // The player sees at once that nobody reads him any more.
        const RoomKey left = reset();
        const auto ended = requests_.end(scope, left);
        // Without a network the room would stay open on the service, so its end is left to a task.
        // The player still gets the refusal.
        if (!ended && ended.error().cause() == no_network)
            end_room_later(context_.tasks, service_, backend::endpoint::voice_room_end, left);
        return ended ? done() : refusal(error_text(ended.error()));
    }
    if (!one_of(action, {"renew", "rotate"})) return fail("invalid_voice_room_action");
    const auto turn = TRY(one_operation_.acquire(scope));
    const VoiceRoomState before = state_.copy();
    const auto told = requests_.change_link(scope, before.key, action);
    if (!told) return refusal(error_text(told.error()));
    bool is_same = false;
    // The room may have been left during the request; its new link mustn't be written into
    // another.
    state_.change([&](VoiceRoomState& room) {
        is_same = room.is_open(before.generation);
        if (is_same) take_link(room, *told);
    });
    if (!is_same) return fail("voice_room_changed");
    return done();
}

Result<Json> VoiceRoom::set_shortcut(const Json& shortcut) {
    if (!shortcut.is_text()) return fail("invalid_voice_key");
    auto& settings = context_.application.managed().get<settings::ShortcutSettings>();
    bridge::emit_to_all(context_.application, "shortcuts-updated",
                        TRY(settings.save_shortcut_settings(Json::object({{room_key_action, shortcut}}))));
    tell();
    return answer(Json::object({{"success", true}}));
}

Json VoiceRoom::check_shortcut(std::string_view shortcut) const {
    std::optional<std::filesystem::path> install;
    const auto client = bridge::current_lcu_connection(context_.bridge);
    // The connected client's folder goes first. Otherwise the candidates are tried in the order
    // running, selected, first of the list; with none, a valid shortcut is answered with
    // "unavailable".
    if (client && client->lockfilePath) install = client->lockfilePath->parent_path();
    if (!install) {
        const auto known = lcu::scan_lcu_install_candidates(context_.settings, context_.bridge);
        auto found = std::ranges::find_if(known, &lcu::InstallCandidate::running);
        if (found == known.end()) found = std::ranges::find_if(known, &lcu::InstallCandidate::selected);
        if (found == known.end()) found = known.begin();
        if (found != known.end()) install = native_path(found->folder.path);
    }
    return Json::object({{"success", true}, {"gameBindingCheck", check_game_bindings(install, shortcut)}});
}

// The key is handed back because the state forgets it, and the caller needs it to end the room on
// the service. The generation goes up by one, from 4 to 5 say, so whatever still works for 4 finds
// itself out of date.
RoomKey VoiceRoom::reset() {
    RoomKey left;
    state_.change([&](VoiceRoomState& room) {
        left = std::move(room.key);
        // The same player's next room has them from its first line on.
        room = {.blocked_terms = std::move(room.blocked_terms),
                .blocked_terms_version = std::move(room.blocked_terms_version),
                .generation = room.generation + 1};
    });
    // Comes after the new generation, so that whatever the line still reports is ignored.
    drop_line();
    return left;
}

void VoiceRoom::leave(std::string_view token) {
    {
        const auto room = state_.lock();
        // The same player keeps his room. An empty token means signed out and doesn't match, even
        // for a room with no key.
        if (!token.empty() && room->key.token == token) return;
        // `reset` carries the blocked terms over, so one player's must be cleared here before the
        // next one comes.
        room->blocked_terms.clear();
        room->blocked_terms_version.clear();
        // A room still being created has a status too: the reset then makes `start` find another
        // generation and end the room itself.
        if (room->status.empty()) return;
    }
    end_room_later(context_.tasks, service_, backend::endpoint::voice_room_end, reset());
}

void VoiceRoom::run(const Scope& scope, std::uint64_t generation) {
    learn_blocked_terms(scope, generation);
    std::size_t failures = 0;
    // One failure waits 1s, the second 2s, and from the fifth on 30s: with 7, min(7, 5) - 1 = 4 is
    // the last entry. A stop ends the sleep and the loop.
    while (scope.sleep(failures == 0 ? voice_heartbeat
                                     : heartbeat_retries[std::min(failures, heartbeat_retries.size()) - 1])) {
        const VoiceRoomState before = state_.copy();
        if (!before.is_open(generation)) return;
        const auto told = requests_.heartbeat(scope, before.key);
        // A late answer is about a room that has been left.
        if (!state_.lock()->is_open(generation)) return;
        if (!told && ends_voice_room(told.error().cause())) {
            reset();
            return;
        }
        failures = told ? 0 : failures + 1;
        state_.change([&](VoiceRoomState& room) {
            if (!room.is_open(generation)) return;
            room.status = told ? "active" : "reconnecting";
            if (!told) {
                room.last_error = text("voice.reconnecting");
                return;
            }
            room.last_error.clear();
            room.expires_at = (*told)["expires_at"];
            room.viewer_count = (*told)["viewer_count"].as_u64().value_or(room.viewer_count);
        });
    }
}

void VoiceRoom::learn_blocked_terms(const Scope& scope, std::uint64_t generation) {
    const auto told = requests_.blocked_terms(scope, state_.lock()->key);
    // The list is taken whole or not at all; on failure the one carried over from before stays in
    // use.
    if (!told || !(*told)["terms"].is_array() || !std::ranges::all_of((*told)["terms"].items(), &Json::is_text)) return;
    state_.change([&](VoiceRoomState& room) {
        if (!room.is_open(generation)) return;
        room.blocked_terms = texts_of((*told)["terms"]);
        room.blocked_terms_version = text_of((*told)["version"]);
    });
}

void VoiceRoom::hold(const Json& hold) {
    if (hold["down"].as_bool() == true) return begin_line();
    // These reasons finish the line, which is then recognised and sent; any other discards it.
    if (!one_of(hold["reason"], {"released", "tap", "hold_timeout"})) return drop_line();
    // The line stays current after its release, so `drop_line` can still stop recognition or
    // sending.
    if (const auto line = *line_.lock()) line->released.raise();
}

void VoiceRoom::begin_line() {
    if (!is_open()) return;
    drop_line();
    // The task shares ownership, so the line lives on when `line_` lets go of it.
    const auto line = std::make_shared<Line>(state_.lock()->generation);
    // Held until the task is stored, or `drop_line` could find a line whose task isn't there yet
    // to be stopped.
    const auto current = line_.lock();
    *current = line;
    line->task = context_.tasks.start("voice room's line", [this, line](const Scope& scope) { speak(scope, *line); });
}

// Whatever it waits for, recognition and the service included, ends at once.
void VoiceRoom::drop_line() {
    const auto line = std::exchange(*line_.lock(), nullptr);
    if (line) line->task.request_stop();
}

void VoiceRoom::speak(const Scope& scope, Line& line) {
    const auto speech = record(scope, line);
    if (scope.stopping()) return;
    // `record` already fails with sentences for the player, so they are shown as they are.
    if (!speech) return report(line.generation, speech.error().text());
    const RoomKey room = state_.lock()->key;
    const auto said = understand(scope, room, *speech);
    if (scope.stopping()) return;
    if (!said) return report(line.generation, text("voice.not_heard"));
    if (!said->empty()) send(scope, line, *said);
}

// While the overlay or the companion listens, the microphone isn't free.
Result<> VoiceRoom::take_microphone(const Line& line) {
    const auto microphone = voice_.game.acquire_for_room();
    if (!microphone) return fail(text("voice.microphone_busy"));
    if (!voice_.turns.start_voice_capture(line.id, voice::default_device_key)) return fail(text("voice.no_microphone"));
    state_.lock()->recorded_line = line.id;
    return {};
}

void VoiceRoom::release_microphone(const Line& line) {
    voice_.turns.cancel_voice_capture(line.id);
    state_.change([&](VoiceRoomState& room) {
        // A newer line may be recording by now, so only this line's own id is cleared.
        if (room.recorded_line == line.id) room.recorded_line.clear();
    });
}

Result<voice::CapturedSpeech> VoiceRoom::record(const Scope& scope, Line& line) {
    // Set up before the microphone is taken, so that each way out, a failed start included, gives
    // it back.
    const AtExit release([&] { release_microphone(line); });
    TRY(take_microphone(line));
    tell();
    TRY(line.released.wait(scope));
    auto recorded = voice_.turns.complete_voice_capture(line.id);
    if (!recorded) return fail(text("voice.recording_failed"));
    if (!recorded->success()) return fail(text("voice.not_heard"));
    return std::move(recorded->speech);
}

// On this machine, or else by the service; empty when that has heard nobody speak.
Result<std::string> VoiceRoom::understand(const Scope& scope, const RoomKey& room,
                                          const voice::CapturedSpeech& speech) {
    const bool speaks_english = settings::client_locale_from_settings(context_.settings) == "en-US";
    const auto heard = voice_.speech.transcribe_local_speech(scope, {.speech = speech,
                                                                     .words_to_expect = voice_.ports.words_to_expect(),
                                                                     .language = speaks_english ? "en" : "zh"});
    if (heard)
        if (const std::string_view said = trim(text_of((*heard)["text"])); !said.empty()) return std::string(said);
    // A line dropped during local recognition must not be uploaded.
    TRY(scope.check());
    return requests_.transcribe(scope, room, TRY(from_base64(speech.audio_base64)));
}

void VoiceRoom::send(const Scope& scope, const Line& line, const std::string& said) {
    // Recognition takes time, so the room is looked at afresh and must still be the one the line
    // was spoken in.
    const VoiceRoomState room = state_.copy();
    if (!room.is_open(line.generation)) return;
    // The text is tested here first, so a line that fails isn't sent to the room.
    Result<> sent = settings::check_user_text(said, longest_line, room.blocked_terms);
    if (sent)
        if (auto told = requests_.send(scope, room.key, said, line.id); !told) sent = std::unexpected(told.error());
    if (scope.stopping()) return;
    if (sent) return report(line.generation, "");
    // Broken text rules are something the speaker can act on, so they also show in the overlay;
    // other errors stay in the room's state.
    if (breaks_text_rules(sent.error().cause())) return tell_speaker(line.generation, sent.error().cause());
    report(line.generation, error_text(sent.error()));
}

void VoiceRoom::tell_speaker(std::uint64_t generation, std::string_view code) {
    const std::string message = error_text(Error(std::string(code)));
    // `report` tests this itself, but the notice below doesn't.
    if (state_.lock()->generation != generation) return;
    report(generation, message);
    bridge::emit_if_open(context_.application, "overlay-main", "voice-room-notice",
                         Json::object({{"message", message}, {"serial", ++notices_}}));
}

}
