import { type Line, type LinePorts, refuse } from "../../shared/lines";
import { readingMs } from "../../shared/reading_time";
import type { Guidance } from "../contract";

type Durations = Partial<Record<string, number>>;

/** "tarn:live-question-answer" */
export interface QuestionAnswer {
    requestId: string;
    result: {
        answered: boolean;
        reason?: string;
        entry?: Guidance & { liveQuestionDecision: { eventKey: string } };
        answer?: { heardText?: string; caption: string };
        timingsMs?: Durations;
    };
}

export interface QuestionPorts extends Pick<LinePorts, "control"> {
    /** What can be read, in the place of an earlier text. */
    show: (text: string, ms: number) => void;
    /** Has the answer spoken. Gives the reason when that isn't allowed. */
    speak: (card: Guidance, steps: { begins: () => void; sounds: () => void }) => Promise<string | null>;
    trouble: (reason: string) => string;
    now: () => number;
    /** What the program calls a time of `now`. */
    machineTime: (at: number) => number;
}

/** As many whole sentences as the panel has room for, and the first in any case. A Chinese letter takes twice the room. */
export const fitting = (text: string) => {
    const room = 330;
    const widthOf = (part: string) => [...part].reduce((width, letter) => width + (letter >= "\u2e80" ? 2 : 1), 0);
    const sentences = text.match(/[^]+?(?:(?<!\bDr)[.!?](?=\s|$)|[。！？]|$)/g) ?? [text];
    let shown = "";
    for (const sentence of sentences) {
        if (shown && widthOf(shown + sentence) > room) break;
        shown += sentence;
    }
    return shown;
};

interface Question extends Line {
    textAt: number;
    askedAt: number;
}

const longestWaitMs = 5000;

/** What the player asks the coach, until it is answered. */
export class Questions {
    private readonly open = new Map<string, Question>();
    private last = "";
    private count = 0;

    constructor(private readonly ports: QuestionPorts) {}

    /** False where no questions are answered. */
    async ask(said: Line) {
        const { control, show, now, machineTime } = this.ports;
        const textAt = now();
        const { enabled } = await control<{ enabled: boolean }>("live_question_gate", {});
        if (!enabled) return false;
        const requestId = `lq-${textAt}-${++this.count}`;
        const askedAt = now();
        // The answer may be here before the word that the question was taken.
        this.open.set(requestId, { ...said, textAt, askedAt });
        this.last = requestId;
        if (said.by !== "automatic") show(said.text, longestWaitMs);
        await control("live_question", { requestId, rawText: said.text, questionStartedAtMs: machineTime(textAt) });
        return true;
    }

    async answer({ requestId, result }: QuestionAnswer) {
        const question = this.open.get(requestId);
        if (!question) return;
        this.open.delete(requestId);
        const offeredAt = this.ports.now();
        void this.reportAttempt(requestId, question, offeredAt, result.reason);
        if (requestId !== this.last) return; // he has asked something else since
        if (result.answered) await this.give(requestId, question, result, offeredAt);
        else await this.excuse(question, result.reason ?? "");
    }

    private async give(requestId: string, question: Question, { entry, answer, timingsMs }: QuestionAnswer["result"], offeredAt: number) {
        const { heardText = question.text, caption } = answer!;
        const text = `${heardText}\n${fitting(caption)}`;
        this.ports.show(text, Math.max(readingMs(text), entry!.speech?.estimatedDurationMs ?? 0));

        const { endedAt, textAt } = question;
        const steps: Durations = {
            inputToTextMs: textAt - endedAt,
            inputToCaptionMs: offeredAt - endedAt,
            textToOfferMs: offeredAt - textAt,
            textToCaptionMs: offeredAt - textAt,
            offerToCaptionMs: 0,
        };
        const note = (step: "Start" | "Playback") => () => {
            const at = this.ports.now();
            steps[`inputTo${step}Ms`] = at - endedAt;
            steps[`textTo${step}Ms`] = at - textAt;
            if (step === "Start") steps.offerToStartMs = at - offeredAt;
        };
        const refusal = await this.ports.speak(entry!, { begins: note("Start"), sounds: note("Playback") });
        if (refusal) return;
        await this.ports.control("live_question_report", {
            report: {
                schemaVersion: "live_question_timing_v1",
                eventKey: entry!.liveQuestionDecision.eventKey,
                outcome: "played",
                inputKind: question.by,
                stagesMs: timingsMs,
                requestId,
                ...steps,
            },
        });
    }

    /** Whoever merely talks beside the microphone hears nothing of it. */
    private async excuse(question: Question, reason: string) {
        if (question.by === "automatic") return;
        if (reason !== "not_question") this.ports.show(this.ports.trouble(reason), longestWaitMs);
        else if (question.inputRequestId !== undefined) await refuse(this.ports, question);
    }

    private reportAttempt(requestId: string, { text, by, endedAt, textAt, askedAt }: Question, answeredAt: number, answerReason?: string) {
        const report = {
            inputKind: by,
            asrSource: by === "text" ? "none" : "local",
            textLength: [...text].length,
            ackAccepted: true,
            inputToTextMs: Math.max(0, textAt - endedAt),
            gateMs: askedAt - textAt,
            requestMs: answeredAt - askedAt,
            requestId, answerReason,
        };
        return this.ports.control("live_question_attempt_report", { report }).catch(() => {}); // only for the log
    }
}
