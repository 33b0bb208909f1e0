import { answerOf } from "./answer";
import type { Failure } from "./call";

/** What the player has said. */
export interface Said {
    text: string;
    by: "ptt" | "text" | "automatic";
    /** When he had finished speaking or typing. */
    endedAt: number;
}

/** "tarn:voice-ptt-hold": the player has pressed the key that he holds while he speaks, or the hold has ended. */
export interface Hold {
    down: boolean;
    reason: string;
}

/** What becomes of his voice: it is recorded, then read. */
export type Hearing = "hears" | "reads" | null;

export interface Ports {
    /** Rejects with a `Failure`, also where the program answers that it had no success. */
    ask: <T>(command: string, args: object) => Promise<T>;
    /** Takes what he has said. False when it was nothing. */
    take: (said: Said) => Promise<boolean>;
    now: () => number;
    language: () => "zh" | "en";
    /** By which he is heard. */
    microphone: () => string;
    /** Whether all that he says is heard, without a key. */
    listens: () => boolean;
    show: (hearing: Hearing) => void;
    fail: (failure: Pick<Failure, "code">) => void;
    sleep: (ms: number) => Promise<void>;
}

const spoken = new Set(["released", "hold_timeout"]); // else he has thought better of it
const betweenSentencesMs = 300;
const betweenTriesMs = 5000;
const silencesBetweenLooks = 10;

/** Hears the player while he holds a key. */
export class Talk {
    private end?: (reason: string) => void;

    constructor(private readonly ports: Ports) {}

    async hold({ down, reason }: Hold) {
        this.end?.(reason);
        this.end = undefined;
        if (!down || this.ports.listens()) return; // there is one microphone, and a turn would end the listening
        let end!: (reason: string) => void;
        const ended = new Promise<string>((resolve) => (end = resolve));
        this.end = end;
        await this.hear(ended, () => this.end === end || !this.end);
    }

    private async hear(ended: Promise<string>, isLast: () => boolean) {
        const { ask, language, microphone, fail } = this.ports;
        const turnId = crypto.randomUUID();
        const show = (hearing: Hearing) => isLast() && this.ports.show(hearing);
        let success = false;
        try {
            await ask("companion_voice_capture_start", { turnId, deviceKey: microphone() });
            show("hears");
            if (!spoken.has(await ended)) {
                await ask("companion_voice_capture_cancel", { turnId }).catch(() => {}); // it may have ended by itself
                return;
            }
            const endedAt = this.ports.now();
            const recording = await ask<object>("companion_voice_capture_stop", { turnId });
            show("reads");
            const { text } = await ask<{ text: string }>("companion_local_asr_transcribe", {
                ...recording,
                turnId,
                language: language(),
            });
            success = await this.ports.take({ text, endedAt, by: "ptt" });
        } catch (failure) {
            // A key that he uses for something else as well needs no comment.
            if (spoken.has(await ended)) fail(failure as Failure);
        } finally {
            show(null);
            await ask("companion_voice_capture_complete", { turnId, success }).catch(() => {});
        }
    }
}

interface Sentence {
    available?: boolean;
    text?: string;
}

const begin = async ({ ask, language }: Ports, generation: string, deviceKey: string) => {
    const { modelInstalled } = await ask<{ modelInstalled: boolean }>("companion_voice_activity_get_status", {});
    if (!modelInstalled) await ask("companion_voice_activity_install", {});
    await ask("companion_voice_activity_start", { generation, language: language(), deviceKey });
};

/** Hears all that the player says, until the signal comes. What isn't meant for the coach gets no answer. When he chooses
 * another microphone, it begins anew with that one. */
export const listen = async (ports: Ports, signal: AbortSignal) => {
    const { ask, language, microphone, fail, sleep } = ports;
    let told = "";
    const tell = (code: string) => {
        if (code && code !== told && !signal.aborted) fail({ code });
        told = code;
    };
    while (!signal.aborted) {
        const generation = crypto.randomUUID();
        const chosen = microphone();
        const isOver = () => signal.aborted || microphone() !== chosen;
        try {
            await begin(ports, generation, chosen);
            for (let silences = 0; !isOver(); ) {
                const { available, text } = await ask<Sentence>("companion_voice_activity_transcribe_next", {
                    generation,
                    language: language(),
                }).catch((failure) => answerOf(failure) as Sentence);
                if (text && !signal.aborted) await ports.take({ text, endedAt: ports.now(), by: "automatic" });
                if (available) continue;
                await sleep(betweenSentencesMs);
                if (++silences % silencesBetweenLooks || signal.aborted) continue;
                // Without a microphone it goes on, and waits for another one.
                tell((await ask<{ lastError: string }>("companion_voice_activity_get_status", {})).lastError);
            }
        } catch (error) {
            tell((error as Failure).code);
        }
        await ask("companion_voice_activity_stop", { generation }).catch(() => {});
        if (!isOver()) await sleep(betweenTriesMs);
    }
};
