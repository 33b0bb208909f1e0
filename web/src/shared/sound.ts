import { native } from "./native";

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

const samplesPerSec = 48_000;
const lateMs = 1000;
const sleep = (ms: number) => new Promise<void>((done) => setTimeout(done, ms));

// Where the sound server has gone, time stands still in a context. The engine would wait for that server when such a
// context is closed, and the whole page with it; left open, it would keep all later sounds from the next server. So the
// program is asked for another page.
const closeWhileHeard = async (context: AudioContext) => {
    const then = context.currentTime;
    for (let waited = 0; waited < lateMs; waited += 100) {
        await sleep(100);
        if (context.currentTime > then) return context.close();
    }
    await native.invoke("runtime_report_renderer_diagnostic", { payload: { kind: "sound_lost" } });
};

/**
 * Aborting ends it at once. A graph of sounds, not an element for them: one that is stopped while it still loads can hold
 * up its page for good.
 */
export const play = async (make: (context: BaseAudioContext) => Promise<AudioBuffer>, signal?: AbortSignal): Promise<Playing> => {
    const sound = await make(new OfflineAudioContext(1, 1, samplesPerSec));
    signal?.throwIfAborted();
    const context = new AudioContext(); // one for each sound: it costs time for as long as it is open
    const line = new AudioBufferSourceNode(context, { buffer: sound });
    line.connect(new GainNode(context, { gain: volume })).connect(context.destination);
    const isOver = new Promise<boolean>((resolve) => {
        line.onended = () => resolve(true);
        signal?.addEventListener("abort", () => resolve(false));
        setTimeout(() => resolve(false), sound.duration * 1000 + lateMs); // without a server nobody hears of the end
    });
    const end = isOver.then((isHeard) => {
        if (isHeard) return context.close();
        line.disconnect();
        closeWhileHeard(context).catch(reportError);
    });
    line.start();
    return { end, sound, volume };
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
