import type { Speak } from "./voice";

export let volume = 0.5; // from 0 to 1
export const setVolume = (percent: number) => (volume = Math.min(Math.max(percent / 100, 0), 1));

// One player for all lines, and empty between them: each that has played keeps its stream, its threads and its files
// open long after its end.
let player: HTMLAudioElement | undefined;

const play = async (address: string, signal: AbortSignal) => {
    const sound = (player ??= new Audio());
    const end = new Promise<void>((resolve, reject) => {
        sound.onended = () => resolve();
        sound.onerror = () => reject(new Error("playback failed"));
        signal.addEventListener("abort", () => resolve());
    }).finally(() => {
        URL.revokeObjectURL(address);
        if (sound.src !== address) return; // the next line has begun
        sound.removeAttribute("src");
        sound.load();
    });
    end.catch(() => {}); // nobody waits for the end of what never began
    sound.volume = volume;
    sound.src = address;
    await sound.play();
    return { end };
};

/**
 * The program turns text into sound. It comes as a whole: elements for sound can't play the program's own addresses.
 */
export const speak: Speak = async (text, locale, signal) => {
    const line = `tarn-overlay://localhost/speech/${locale}?text=${encodeURIComponent(text)}`;
    const answer = await fetch(line, { signal });
    if (!answer.ok) throw new Error(`no speech: ${answer.status}`);
    return play(URL.createObjectURL(await answer.blob()), signal);
};
