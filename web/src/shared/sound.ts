import type { Speak } from "./voice";

/**
 * The program turns text into sound. It comes as a whole: elements for sound can't play the program's own addresses.
 */
export const speak: Speak = async (text, locale, signal) => {
    const line = `tarn-overlay://localhost/speech/${locale}?text=${encodeURIComponent(text)}`;
    const answer = await fetch(line, { signal });
    if (!answer.ok) throw new Error(`no speech: ${answer.status}`);
    const address = URL.createObjectURL(await answer.blob());
    const sound = new Audio(address);
    sound.volume = volume;
    const end = new Promise<void>((resolve, reject) => {
        sound.onended = () => resolve();
        sound.onerror = () => reject(new Error("playback failed"));
        signal.addEventListener("abort", () => (sound.pause(), resolve()));
    }).finally(() => URL.revokeObjectURL(address));
    await sound.play();
    return { end };
};

export let volume = 0.5; // from 0 to 1
export const setVolume = (percent: number) => (volume = Math.min(Math.max(percent / 100, 0), 1));
