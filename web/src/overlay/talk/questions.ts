import { isReminderAfterAll, type Line, type LinePorts } from "../../shared/lines";
import { readingMs } from "../../shared/reading_time";
import { type AnswerText, type Guidance, wordsOf } from "../contract";

type Durations = Partial<Record<string, number>>;

/** What the coach says to it, and in full what can be read. */
interface Answer {
    heardText?: string;
    voiceLine: string;
    caption: string;
}

/** "tarn:live-question-answer" */
export interface QuestionAnswer {
    requestId: string;
    result: {
        answered: boolean;
        reason?: string;
        entry?: Guidance & { liveQuestionDecision: { eventKey: string } };
        answer?: Answer;
        timingsMs?: Durations;
    };
}

export interface QuestionPorts extends Pick<LinePorts, "control"> {
    /** What can be read, in the place of an earlier text. */
    show: (text: string | AnswerText, ms: number) => void;
    /** Has the answer spoken. Gives the reason when that isn't allowed. */
    speak: (card: Guidance, steps: { begins: () => void; sounds: () => void }) => Promise<string | null>;
    trouble: (reason: string) => string;
    now: () => number;
    /** What the program calls a time of `now`. */
    machineTime: (at: number) => number;
}

/** Neither "Dr." nor the number of an option, "选项: 1. 推线；2. 回城", ends a sentence. */
const sentencesOf = (text: string) => text.match(/[^]+?(?:(?<!\bDr|[:;；]\s*\d)[.!?](?=\s|$)|[。！？]|$)/g) ?? [text];

/** As many whole sentences as the panel has room for, and the first in any case. A Chinese letter takes twice the room. */
export const fitting = (text: string) => {
    const room = 330;
    const widthOf = (part: string) => [...part].reduce((width, letter) => width + (letter >= "\u2e80" ? 2 : 1), 0);
    let shown = "";
    for (const sentence of sentencesOf(text)) {
        if (shown && widthOf(shown + sentence) > room) break;
        shown += sentence;
    }
    return shown;
};

/** A single sentence needs no full stop where it stands alone. */
const headline = (text: string) => (/[.!?]\s|[。！？]./.test(text) ? text : text.replace(/[.。]$/, ""));
const bare = (text: string) => text.toLowerCase().replace(/[.。\s]+$/, "");

/** What is said aloud sums up the caption: it begins it, or has some of its sentences. Below it stands the rest. */
export const shownOf = ({ voiceLine, caption }: Answer): AnswerText => {
    const rest = caption.toLowerCase().startsWith(bare(voiceLine)) ? caption.slice(bare(voiceLine).length).replace(/^[.。\s]+/, "") : caption;
    const news = sentencesOf(rest).filter((sentence) => !bare(voiceLine).includes(bare(sentence).trim()));
    const situation = fitting(news.join("").trim()).replace(/([:;；]\s*\d\.) /g, "$1\u00a0"); // a number ends no line
    return { conclusion: headline(voiceLine), situation };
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
        if (said.by === "ptt") show(said.text, longestWaitMs); // what he has typed he can read where he typed it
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
        else if (result.reason !== "not_question" || !(await isReminderAfterAll(this.ports.control, question)))
            this.excuse(question, result.reason ?? "");
    }

    private async give(requestId: string, question: Question, { entry, answer, timingsMs }: QuestionAnswer["result"], offeredAt: number) {
        const heard = question.by === "text" ? undefined : (answer!.heardText ?? question.text);
        const shown = { question: heard, ...shownOf(answer!) };
        this.ports.show(shown, Math.max(readingMs(wordsOf(shown)), entry!.speech?.estimatedDurationMs ?? 0));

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
    private excuse({ by }: Question, reason: string) {
        const trouble = this.ports.trouble(reason);
        if (by !== "automatic") this.ports.show(trouble, readingMs(trouble));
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
