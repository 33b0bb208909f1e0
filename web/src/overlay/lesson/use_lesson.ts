import { useMemo } from "preact/hooks";
import { steadyTime } from "../../shared/clock";
import { useEvent } from "../../shared/hooks";
import { voice, voiceControl } from "../../shared/speaker";
import type { Line, Phase } from "../../shared/voice";
import { lessonRank } from "../contract";
import type { Reader } from "../guidance";
import { recordHearing, recordTeaching } from "../heard";
import { type Action, type Asked, Lesson, type Narration, type TeachingQueue } from "./lesson";

const msForCharacter = 250;

/** "tarn:mainline-teaching-signal": how the player stands in his lane; or that the match is loading. */
interface Signal {
    gameTime?: number;
    level?: number;
    loading?: boolean;
}

/** The moment, as the record of the match has it. */
const momentOf = ({ gameTime, level, loading }: Signal) => (loading ? { moment: "loading" } : { gameTime, level });

const makeLesson = (reader: Reader) => {
    let signal: Signal = {};
    let telling: { line: Line; token?: string } | undefined;
    const stop = () => {
        if (!telling) return;
        telling.line.startBeforeMs = 0;
        if (telling.token) voice.interrupt(telling.token);
    };
    const tell = async (part: Narration) => {
        const { text, paragraph, cardId, revision, partIndex, voiceContext: { gameId }, speech } = part;
        const { priority, locale } = speech;
        const holdsUntil = steadyTime(speech.expiresAtMs);
        const captionMs = paragraph.voiceOnly ? 0 : msForCharacter * text.length;
        const about = { source: "mainline", cardId, revision, paragraphId: paragraph.id, partIndex, ...momentOf(signal) };
        const record = recordHearing({ gameId, priority }, about);
        let isCutOff = false;
        const heard = (phase: Phase, token: string) => {
            isCutOff ||= phase === "interrupted";
            if (telling) telling.token = token;
            record(phase, token);
        };
        const line: Line = {
            decision: part, text, locale, priority, gameId, heard, captionMs,
            semanticKey: `${gameId}:lesson:${part.nativeId}`,
            startBeforeMs: holdsUntil,
        };
        const shown = { text, rank: lessonRank, panel: "mainline-reader", showMs: captionMs, holdsUntil, voiced: true };
        telling = { line };
        const refusal = await reader.read(line, paragraph.voiceOnly ? null : shown);
        telling = undefined;
        return refusal === null && !isCutOff;
    };
    const lesson = new Lesson({
        ask: (part: Asked) => voiceControl<Narration>("mainline_narration", part),
        tell,
        stop,
        told: ({ nativeId, paragraph, voiceContext: { gameId } }) =>
            recordTeaching(gameId, { event: "delivered", eventId: `${nativeId}:delivered`, paragraphId: paragraph.id, ...momentOf(signal) }),
    });
    const look = (now: Signal) => {
        signal = now;
        void lesson.look().catch(reportError);
    };
    const steer = (action: Action, requestId: number) => {
        const success = lesson.steer(action);
        void lesson.look().catch(reportError);
        voiceControl("mainline_reader_result", { requestId, success }).catch(reportError);
    };
    return { lesson, look, steer };
};

/** Has the coach tell the lesson for this match. */
export const useLesson = (reader: Reader) => {
    const { lesson, look, steer } = useMemo(() => makeLesson(reader), [reader]);
    useEvent<{ teachingOnly?: boolean; teachingQueue?: TeachingQueue | null }>("tarn:opening-brief-update", (update) => {
        if (update.teachingOnly) lesson.take(update.teachingQueue ?? null);
    });
    useEvent<Signal>("tarn:mainline-teaching-signal", (signal) => look(signal));
    useEvent("tarn:coach-voice-skip-line", () => lesson.skip());
    useEvent<{ action: Action; requestId: number }>("tarn:mainline-reader-command", ({ action, requestId }) => steer(action, requestId));
};
