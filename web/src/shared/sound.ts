export let volume = 0.5; // from 0 to 1
export const setVolume = (percent: number) => (volume = Math.min(Math.max(percent / 100, 0), 1));

export let chosenVoice = "viviro";
export const setVoice = (id: string) => (chosenVoice = id);

/** A sound that has begun */
export interface Playing {
    end: Promise<void>;
    sound: AudioBuffer;
    volume: number;
}

/** Aborting ends it at once. A graph of sounds, not an element for them: one that is stopped while it still loads can hold up its page for good. */
export const play = async (make: (context: BaseAudioContext) => Promise<AudioBuffer>, signal?: AbortSignal): Promise<Playing> => {
    const context = new AudioContext(); // one for each sound: it costs time for as long as it is open
    try {
        const sound = await make(context);
        signal?.throwIfAborted();
        const line = new AudioBufferSourceNode(context, { buffer: sound });
        line.connect(new GainNode(context, { gain: volume })).connect(context.destination);
        const end = new Promise<void>((resolve) => {
            line.onended = () => resolve();
            signal?.addEventListener("abort", () => resolve());
        }).finally(() => context.close());
        line.start();
        return { end, sound, volume };
    } catch (error) {
        await context.close();
        throw error;
    }
};

// The program turns text into sound, which comes as a whole.
const soundOf = async (text: string, locale: string, voice: string, signal?: AbortSignal) => {
    const query = new URLSearchParams({ voice, text });
    const answer = await fetch(`tarn-overlay://localhost/speech/${locale}?${query}`, { signal });
    if (!answer.ok) throw new Error(`no speech: ${answer.status}`);
    return answer.arrayBuffer();
};

/** Speaks with the voice that the player has chosen, or with the one named. */
export const speak = async (text: string, locale: string, signal: AbortSignal, voice = chosenVoice) => {
    const line = await soundOf(text, locale, voice, signal);
    return play((context) => context.decodeAudioData(line), signal);
};

/** Whether this machine has a voice for the language. */
export const canSpeak = (locale: string) => soundOf("1", locale, chosenVoice).then(() => true, () => false);
