import type { Failure } from "../../shared/call";
import { refuse, type Said } from "./questions";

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
    /** Takes words for a question to the coach. False where none is answered. */
    question: (said: Said) => Promise<boolean>;
    now: () => number;
    language: () => "zh" | "en";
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

/** An answer that tells of no success is one all the same. */
const answerOf = (failure: Failure) => {
    if (!failure.answer) throw failure;
    return failure.answer;
};

/**
 * Gives a line to the coach. What he says to it comes as an event. What is no line of his may be a question, and else he
 * is told that it was nothing, if he has held the key for it.
 */
const deliver = async ({ ask, question }: Ports, said: Said) => {
    const control = <T>(op: string, payload: object) => ask<T>("coach_voice_control", { payload: { op, ...payload } });
    const { inputRequestId } = await control<{ inputRequestId?: number }>("input_command", { text: said.text, source: "voice" })
        .catch((failure) => answerOf(failure) as { inputRequestId?: number });
    if (inputRequestId === undefined || (await question({ ...said, inputRequestId }))) return true;
    if (said.by === "ptt") await refuse({ control }, { ...said, inputRequestId });
    return false;
};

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
        const { ask, language, fail } = this.ports;
        const turnId = crypto.randomUUID();
        const show = (hearing: Hearing) => isLast() && this.ports.show(hearing);
        let success = false;
        try {
            await ask("companion_voice_capture_start", { turnId });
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
            success = await deliver(this.ports, { text, endedAt, by: "ptt" });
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

const begin = async ({ ask, language }: Ports, generation: string) => {
    const start = () => ask("companion_voice_activity_start", { generation, language: language() });
    const { modelInstalled } = await ask<{ modelInstalled: boolean }>("companion_voice_activity_get_status", {});
    if (!modelInstalled) await ask("companion_voice_activity_install", {});
    await start();
};

/** Hears all that the player says, until the signal comes. What isn't meant for the coach gets no answer. */
export const listen = async (ports: Ports, signal: AbortSignal) => {
    const { ask, language, fail, sleep } = ports;
    let told = "";
    const tell = (code: string) => {
        if (code && code !== told && !signal.aborted) fail({ code });
        told = code;
    };
    while (!signal.aborted) {
        const generation = crypto.randomUUID();
        try {
            await begin(ports, generation);
            for (let silences = 0; !signal.aborted; ) {
                const { available, text } = await ask<Sentence>("companion_voice_activity_transcribe_next", {
                    generation,
                    language: language(),
                }).catch((failure) => answerOf(failure) as Sentence);
                if (text && !signal.aborted) await deliver(ports, { text, endedAt: ports.now(), by: "automatic" });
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
        if (!signal.aborted) await sleep(betweenTriesMs);
    }
};
