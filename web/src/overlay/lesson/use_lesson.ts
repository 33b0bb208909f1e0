import { useMemo } from "preact/hooks";
import { steadyNow, steadyTime } from "../../shared/clock";
import { useEvent } from "../../shared/hooks";
import { voice, voiceControl } from "../../shared/speaker";
import type { Line, Phase } from "../../shared/voice";
import { lessonRank } from "../turns";
import type { Reader } from "../guidance";
import { recordHearing } from "../heard";
import { type Action, type Asked, Lesson, type Narration, type Outcome, type TeachingQueue } from "./lesson";
import { LessonRecord, type Signal } from "./lesson_record";

const msForCharacter = 250;
const shareToRead = 0.7; // of its time: a text without a voice counts as told then

// Of a line that is refused for one of these, the moment went by while others spoke.
const tooLate = ["voice_expired", "expired"];

const makeLesson = (reader: Reader) => {
    const record = new LessonRecord();
    let telling: { line: Line; token?: string; hasBegun?: boolean; isStopped?: boolean } | undefined;
    const cutOff = new Set<string | undefined>(); // paragraphs that are to go on
    const stop = () => {
        if (!telling) return;
        telling.isStopped = true;
        telling.line.startBeforeMs = 0;
        if (telling.token) voice.interrupt(telling.token);
    };
    const tell = async (part: Narration): Promise<Outcome> => {
        const { text, paragraph, cardId, revision, partIndex, voiceContext: { gameId }, speech } = part;
        const { priority, locale } = speech;
        const holdsUntil = steadyTime(speech.expiresAtMs);
        const captionMs = paragraph.voiceOnly ? 0 : msForCharacter * text.length;
        const about = { source: "mainline", cardId, revision, paragraphId: paragraph.id, partIndex, ...record.moment() };
        const recordSound = recordHearing({ gameId, priority }, about);
        let isCutOff = false;
        let begunAt = 0;
        const heard = (phase: Phase, token: string) => {
            isCutOff ||= phase === "interrupted";
            own.token = token;
            recordSound(phase, token);
        };
        const begin = async () => {
            own.hasBegun = true;
            begunAt = steadyNow();
            if (cutOff.delete(paragraph.id)) record.add("resume", part);
            else if (partIndex === 0) record.add("start", part);
        };
        const line: Line = {
            decision: part, text, locale, priority, gameId, begin, heard, captionMs,
            semanticKey: `${gameId}:lesson:${part.nativeId}`,
            startBeforeMs: holdsUntil,
        };
        const own: NonNullable<typeof telling> = (telling = { line });
        const shown = { text, rank: lessonRank, panel: "mainline-reader", showMs: captionMs, holdsUntil, voiced: true };
        const refusal = await reader.read(line, paragraph.voiceOnly ? null : shown);
        telling = undefined;
        if (refusal !== null) return tooLate.includes(refusal) && !own.isStopped ? "expired" : "refused";
        if (!own.token) isCutOff = steadyNow() - begunAt < shareToRead * captionMs;
        if (!isCutOff) return "heard";
        cutOff.add(paragraph.id);
        return "requeued";
    };
    const lesson = new Lesson({
        ask: (part: Asked) => voiceControl<Narration>("mainline_narration", part),
        tell, stop,
        record: (fate, part) => record.add(fate, part),
        paused: (paused, cardId) => record.addPause(paused, cardId),
    });
    reader.told = (card, isCutOff) => record.addCard(card, isCutOff);
    const take = (queue: TeachingQueue | null, match?: string) => {
        record.take(queue, match);
        lesson.take(queue, match);
    };
    const look = (now: Signal) => {
        record.follow(now);
        void lesson.look().catch(reportError);
    };
    /** Whatever is being spoken: a lesson that waits for its turn isn't meant. */
    const skip = () => {
        record.skips();
        if (telling?.hasBegun) lesson.skip();
    };
    const steer = (action: Action, requestId: number) => {
        const success = lesson.steer(action);
        void lesson.look().catch(reportError);
        voiceControl("mainline_reader_result", { requestId, success }).catch(reportError);
    };
    return { take, look, skip, steer };
};

/** Has the coach tell the lesson for this match. */
export const useLesson = (reader: Reader) => {
    const { take, look, skip, steer } = useMemo(() => makeLesson(reader), [reader]);
    useEvent<{ teachingOnly?: boolean; teachingQueue?: TeachingQueue | null; nativeGameId?: string }>("tarn:opening-brief-update", (update) => {
        if (update.teachingOnly) take(update.teachingQueue ?? null, update.nativeGameId);
    });
    useEvent<Signal>("tarn:mainline-teaching-signal", look);
    useEvent("tarn:coach-voice-skip-line", skip);
    useEvent<{ action: Action; requestId: number }>("tarn:mainline-reader-command", ({ action, requestId }) => steer(action, requestId));
};
