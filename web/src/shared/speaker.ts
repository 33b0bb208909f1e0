import { steadyNow } from "./clock";
import { useEvent } from "./hooks";
import { native } from "./native";
import { setVoice, setVolume, speak } from "./sound";
import { source, useSource } from "./source";
import { visuals } from "./visuals";
import { Voice } from "./voice";

/** What pages ask of the program's voice and tell it. */
export const voiceControl = <T>(op: string, payload: object) =>
    native.invoke<T>("coach_voice_control", { payload: { op, ...payload } });

/** Which voice the coach speaks with. The revision tells whether another window has changed it meanwhile. */
export interface VoiceProfile {
    voiceId: string;
    revision: number;
}
export const voiceProfile = source<VoiceProfile>({
    ask: "coach_voice_control",
    args: { payload: { op: "voice_profile", action: "get" } },
    event: "tarn:coach-voice-profile-changed",
    brings: "value",
    everyones: true,
});

/** This window's voice: only one line speaks at a time, whichever window it is in, and only while the program agrees. */
export const voice = new Voice({
    claim: (token, { decision, priority }) => voiceControl("claim", { token, coachDecision: decision, priority }),
    renew: (token) => voiceControl("renew", { token }),
    release: (token) => voiceControl("release", { token }),
    receipt: ({ gameId, receiptId, semanticKey, text }, phase, leaseToken, reason = "", playbackMode = "audio") =>
        receiptId === undefined
            ? Promise.resolve()
            : voiceControl("receipt", {
                  receipt: {
                      schemaVersion: "coach_voice_receipt_v1",
                      phase, gameId, receiptId, semanticKey, text, reason, leaseToken, playbackMode,
                  },
              }),
    speak,
    now: steadyNow,
    sleep: (ms) => new Promise((resolve) => setTimeout(resolve, ms)),
});

/** Lets the program interrupt the voice, and the player choose which it is and how loud. */
export const useVoice = () => {
    const { value: volume } = useSource(visuals, (settings) => settings?.volume);
    if (volume !== undefined) setVolume(volume);
    const { value: voiceId } = useSource(voiceProfile, (profile) => profile.voiceId);
    if (voiceId) setVoice(voiceId);
    useEvent<{ token?: string }>("tarn:voice-playback-interrupt", ({ token }) => voice.interrupt(token));
};
