import { play, volume } from "../shared/sound";
import { voiceControl } from "../shared/speaker";
import { captureSound } from "./capture";
import type { ReminderSound } from "./contract";

const notes: Record<string, number[]> = { ding: [1047], dingdong: [1047, 784], alert: [880, 880, 880] }; // Hz
const noteSec = 0.18;
const fadeSec = 0.5;

/** The notes, struck one after the other like those of a bell. */
const bells = (pitches: number[]) => async ({ sampleRate }: BaseAudioContext) => {
    const seconds = noteSec * (pitches.length - 1) + fadeSec;
    const mix = new OfflineAudioContext(1, Math.ceil(seconds * sampleRate), sampleRate);
    pitches.forEach((frequency, index) => {
        const at = index * noteSec;
        const tone = new OscillatorNode(mix, { frequency });
        const loudness = new GainNode(mix, { gain: 0 });
        loudness.gain.setValueAtTime(0, at);
        loudness.gain.linearRampToValueAtTime(0.5, at + 0.01);
        loudness.gain.exponentialRampToValueAtTime(0.001, at + fadeSec);
        tone.connect(loudness).connect(mix.destination);
        tone.start(at);
        tone.stop(at + fadeSec);
    });
    return mix.startRendering();
};

export const playReminderSound = async ({ gameId, sound, fireId, ruleId, capture }: ReminderSound) => {
    const pitches = notes[sound];
    if (!pitches) return;
    const ring = async () => {
        const playing = await play(bells(pitches));
        if (capture && fireId && ruleId) captureSound({ gameId, fireId, ruleId }, playing, false).catch(reportError);
        await playing.end;
    };
    const status = volume ? await ring().then(() => "played", () => "failed") : "muted";
    await voiceControl("reminder_sound_receipt", {
        receipt: { schemaVersion: "coach_reminder_sound_v1", gameId, sound, fireId, ruleId, status },
    });
};
