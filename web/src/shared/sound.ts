export let volume = 0.5; // from 0 to 1
export const setVolume = (percent: number) => (volume = Math.min(Math.max(percent / 100, 0), 1));

export let chosenVoice = "viviro";
export const setVoice = (id: string) => (chosenVoice = id);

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

// The program turns text into sound. It comes as a whole: elements for sound can't play the program's own addresses.
const soundOf = async (text: string, locale: string, voice: string, signal?: AbortSignal) => {
    const query = new URLSearchParams({ voice, text });
    const answer = await fetch(`tarn-overlay://localhost/speech/${locale}?${query}`, { signal });
    if (!answer.ok) throw new Error(`no speech: ${answer.status}`);
    return answer.blob();
};

/** Speaks with the voice that the player has chosen, or with the one named. */
export const speak = async (text: string, locale: string, signal: AbortSignal, voice = chosenVoice) =>
    play(URL.createObjectURL(await soundOf(text, locale, voice, signal)), signal);

/** Whether this machine has a voice for the language. */
export const canSpeak = (locale: string) => soundOf("1", locale, chosenVoice).then(() => true, () => false);
