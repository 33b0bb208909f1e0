import { volume } from "../shared/sound";
import { voiceControl } from "../shared/speaker";
import type { ReminderSound } from "./contract";

const notes: Record<string, number[]> = { ding: [1047], dingdong: [1047, 784], alert: [880, 880, 880] }; // Hz
const noteSec = 0.18;
const fadeSec = 0.5;

/** Strikes the notes like those of a bell. */
const ring = async (pitches: number[]) => {
    const context = new AudioContext(); // one for each sound: it costs time for as long as it is open
    const strike = (frequency: number, at: number) => {
        const tone = new OscillatorNode(context, { frequency });
        const loudness = new GainNode(context, { gain: 0 });
        loudness.gain.setValueAtTime(0, at);
        loudness.gain.linearRampToValueAtTime(volume / 2, at + 0.01);
        loudness.gain.exponentialRampToValueAtTime(0.001, at + fadeSec);
        tone.connect(loudness).connect(context.destination);
        tone.start(at);
        tone.stop(at + fadeSec);
        return new Promise((resolve) => (tone.onended = resolve));
    };
    await Promise.all(pitches.map((pitch, index) => strike(pitch, context.currentTime + index * noteSec)));
    await context.close();
};

export const playReminderSound = async ({ gameId, sound, fireId, ruleId }: ReminderSound) => {
    const pitches = notes[sound];
    if (!pitches) return;
    const played = () => ring(pitches).then(() => "played", () => "failed");
    const status = volume ? await played() : "muted";
    await voiceControl("reminder_sound_receipt", {
        receipt: { schemaVersion: "coach_reminder_sound_v1", gameId, sound, fireId, ruleId, status },
    });
};
