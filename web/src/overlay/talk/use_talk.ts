import { useLayoutEffect, useMemo, useState } from "preact/hooks";
import type { Rule } from "../../areas/reminders/reminder_library";
import { call, type Failure } from "../../shared/call";
import { machineTime, steadyNow, steadyTime } from "../../shared/clock";
import { hearingTrouble } from "../../shared/hearing_trouble";
import { useEvent } from "../../shared/hooks";
import { deliver } from "../../shared/lines";
import { chosenMicrophone, useLookForMicrophones } from "../../shared/microphones";
import { readingMs } from "../../shared/reading_time";
import { isBeingRead } from "../../shared/reminder_replies";
import { useSource } from "../../shared/source";
import { voiceControl } from "../../shared/speaker";
import { type Hearing, type Hold, listen, type Said, Talk } from "../../shared/talk";
import { currentLocale, type Locale, useTexts } from "../../shared/texts";
import { listensByItself, visuals } from "../../shared/visuals";
import { lineOf } from "../contract";
import type { Reader } from "../guidance";
import { type QuestionAnswer, Questions } from "./questions";
import { texts } from "./texts";

const usualMs = 5000;
const notSetUp = "本地语音组件尚未安装";
const languageOf = (locale: Locale) => (locale === "en-US" ? "en" : "zh");

/** "tarn:companion-command-result" */
interface Answer {
    result: { kind?: string; message?: string; previewId?: string; templateTrial?: boolean; clarificationId?: string; appliedRule?: Rule } | null;
}

const questionsFor = (reader: Reader) =>
    new Questions({
        control: voiceControl,
        show: (text, ms) => reader.answer(text, ms),
        speak: async (card, { begins, sounds }) => {
            const line = lineOf(card);
            return line ? reader.speak({ ...line, begin: async () => begins(), playing: sounds }) : "speech_unavailable";
        },
        trouble: (reason) => {
            const t = useTexts(texts);
            return t.questions[reason] ?? t.again;
        },
        now: steadyNow,
        machineTime,
    });

const portsFor = (reader: Reader, questions: Questions, show: (hearing: Hearing) => void) => {
    let isTold = false;
    const fail = ({ code }: Pick<Failure, "code">) => {
        const trouble = useTexts(texts).troubles[hearingTrouble(code)];
        // Who doesn't want to talk uses the key for something else.
        if (trouble && !(code === notSetUp && isTold)) reader.answer(trouble, readingMs(trouble));
        isTold ||= code === notSetUp;
    };
    return {
        ask: <T,>(command: string, args: object) => call<T>(command, args as Record<string, unknown>),
        take: (said: Said) => deliver({ control: voiceControl, question: (line) => questions.ask(line) }, said),
        now: steadyNow,
        language: () => languageOf(currentLocale()) as "zh" | "en",
        microphone: chosenMicrophone,
        listens: () => visuals.known.value !== undefined && listensByItself(visuals.known.value),
        sleep: (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms)),
        show, fail,
    };
};

/** Lets the player talk to the coach, and says whether he is heard. */
export const useTalk = (reader: Reader, locale: Locale, isInMatch: boolean) => {
    const [hearing, setHearing] = useState<Hearing>(null);
    const questions = useMemo(() => questionsFor(reader), [reader]);
    const ports = useMemo(() => portsFor(reader, questions, setHearing), [questions]);
    const talk = useMemo(() => new Talk(ports), [ports]);
    const { value: byItself } = useSource(visuals, listensByItself);

    useLayoutEffect(() => void voiceControl("input_owner", { mounted: true }).catch(reportError), []);
    // Named as in each request, or the program would load two models.
    useLayoutEffect(() => void voiceControl("input_prewarm", { enabled: true, language: languageOf(locale) }).catch(reportError), [locale]);
    useLookForMicrophones();
    useEvent<Hold>("tarn:voice-ptt-hold", (hold) => void talk.hold(hold).catch(reportError));
    useLayoutEffect(() => {
        if (!byItself || !isInMatch) return;
        const stop = new AbortController();
        void listen(ports, stop.signal).catch(reportError);
        return () => stop.abort();
    }, [byItself, isInMatch]);
    useEvent<{ message: string }>("tarn:voice-room-notice", ({ message }) => reader.answer(message, usualMs));
    useEvent<Answer>("tarn:companion-command-result", ({ result }) => {
        // What waits for his answer is asked where he has written, and that he is being understood he sees elsewhere.
        // But a trial is asked for aloud, and begins by a word.
        const isAsked = result?.previewId ?? result?.clarificationId;
        if (!result?.message || (isAsked && !result.templateTrial) || isBeingRead(result)) return;
        const { message, appliedRule } = result;
        if (isAsked) return reader.answer(message, readingMs(message));
        if (!appliedRule) return reader.answer(message, usualMs);
        void import("../../areas/reminders/when").then(({ withMoment }) => reader.answer(withMoment(message, appliedRule), usualMs), reportError);
    });
    useEvent<QuestionAnswer>("tarn:live-question-answer", (answer) => void questions.answer(answer).catch(reportError));
    useEvent<{ text: string; inputEndedAtMs: number }>("tarn:live-question-text", ({ text, inputEndedAtMs }) => {
        void questions.ask({ text, endedAt: steadyTime(inputEndedAtMs), by: "text" }).catch(reportError);
    });
    return hearing;
};
