import { useLayoutEffect } from "preact/hooks";
import type { Playing } from "../shared/sound";
import { voiceControl } from "../shared/speaker";
import type { Reminder } from "./contract";

// After a match, its best moments become clips that show the reminder as the player saw and heard it. The program
// decides which reminders it keeps that of, and takes the pictures itself.

const fadeMs = 250; // until then the panel is still appearing
const eachMs = 350; // it takes 58 pictures of a reminder, and none too soon after another
const shortestMs = 40;
const longestMs = 12_000;
const bitrate = 32_000;

const sleep = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

/** Null where the program doesn't want it. */
const tell = <T = true>(reminder: Reminder, action: string, more = {}) =>
    voiceControl<T | null>("reminder_capture", { ...reminder, action, ...more }).catch(() => null);

const boxOf = (panel: string) => {
    const element = document.querySelector<HTMLElement>(`[data-surface="${panel}"]`);
    if (!element) return null;
    const { x, y, width, height } = element.getBoundingClientRect();
    return { text: element.innerText, box: { x, y, width, height, vw: innerWidth, vh: innerHeight } };
};

/** Has pictures taken of a panel for as long as it shows the reminder. */
export const capturePictures = async (reminder: Reminder, look: () => ReturnType<typeof boxOf>, stop: AbortSignal) => {
    await sleep(fadeMs);
    let before = ""; // how it looked in the last picture
    let sampled = 0; // and when that was taken: nobody takes another of what hasn't changed
    while (!stop.aborted && (await tell(reminder, "check"))) {
        const seen = look();
        const looks = JSON.stringify(seen);
        const taken = seen && (await tell<{ tick: number; sampled: number }>(reminder, "frame", { ...seen.box, sampled: looks === before ? sampled : 0 }));
        // What changed meanwhile may be half of this and half of that.
        if (taken && !stop.aborted && JSON.stringify(look()) === looks && (await tell(reminder, "confirm", { tick: taken.tick }))) {
            before = looks;
            sampled = taken.sampled;
        }
        await sleep(eachMs);
    }
};

export const useCapture = (reminder: Reminder | undefined, panel: string) =>
    useLayoutEffect(() => {
        if (!reminder) return;
        const stop = new AbortController();
        void capturePictures(reminder, () => boxOf(panel), stop.signal);
        return () => stop.abort();
    }, [reminder, panel]);

/** Hands over what was heard of a sound: the spoken line, or the one that the player has given the reminder. */
export const captureSound = async (reminder: Reminder, { sound, volume, end }: Playing, speech: boolean) => {
    const began = performance.now();
    if (!volume || !(await tell(reminder, "check"))) return;
    await Promise.race([end, sleep(longestMs)]);
    const heardMs = Math.min(performance.now() - began, sound.duration * 1000);
    if (heardMs < shortestMs) return;
    const { mixed, toBase64, WebmFile } = await import("../shared/webm");
    const file = new WebmFile({ channels: 1 });
    await file.add(await mixed([{ sound, at: 0, volume: 1 }], heardMs / 1000, 1), bitrate);
    const elapsed = Math.round(performance.now() - began);
    await tell(reminder, "audio", { audio: toBase64(file.finish()), elapsed, speech, volume });
};
