import { useMemo, useState } from "preact/hooks";
import { steadyNow } from "../shared/clock";
import { useEvent } from "../shared/hooks";
import type { Playing } from "../shared/sound";
import { voice } from "../shared/speaker";
import type { Line, Phase } from "../shared/voice";
import { captureSound } from "./capture";
import { type AnswerText, endsStatusOnly, type Guidance, lineOf, reminderOf, textOf, wordsOf } from "./contract";
import { recordHearing } from "./heard";
import { answerRank, type Text, Turns } from "./turns";

// Of a line that is refused for one of these, the text isn't true any more either.
const outdated = new Set(["source_invalid", "match_context_unavailable"]);
const unseen = "coach_surface_unavailable"; // the coach's texts are switched off, too

const sleep = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

/** The text to be read now, the panel that it belongs to, and what it tells of. */
type Shown = Pick<ReturnType<Turns["at"]>, "text" | "panel" | "decision" | "reminder" | "answer">;

/** What the coach has to say, one text after the other, each together with its voice. */
export class Reader {
    /** Hears of each card that the player has had in full, or whose voice was cut off. Says whether he is done with it. */
    told?: (card: Guidance, isCutOff: boolean) => boolean;

    private readonly turns = new Turns();
    private timer = 0;

    constructor(private readonly show: (shown: Shown) => void) {}

    take(card: Guidance) {
        if (card.show === false && !endsStatusOnly(card)) this.turns.withdraw(card.clearReminderId);
        const text = textOf(card, steadyNow());
        const line = lineOf(card);
        let isDone = false;
        const tell = (isCutOff: boolean) => (isDone ||= this.told?.(card, isCutOff) ?? true);
        if (text) text.read = () => tell(false); // also where its voice was refused or cut off
        if (line) {
            const { receiptId } = line;
            const reminder = reminderOf(card);
            const record = recordHearing(line, { source: "reminder", receiptId });
            let isCutOff = false;
            const heard = (phase: Phase, token: string) => {
                record(phase, token);
                if (phase === "interrupted") tell((isCutOff = true));
            };
            const playing = (sound: Playing) => reminder && captureSound(reminder, sound, true).catch(reportError);
            this.read({ ...line, heard, playing }, text)
                .then((refusal) => refusal === null && !isCutOff && tell(false))
                .catch(reportError);
        } else {
            if (text) this.turns.add(text, steadyNow());
            this.look();
        }
    }

    /** Has a line spoken and its text shown while that lasts. Gives the reason when it may not be spoken. */
    async read(line: Line, text: Text | null) {
        if (text) this.turns.add(text, steadyNow());
        this.look();
        const { begin } = line;
        line.begin = async () => {
            await begin?.();
            if (!text) return;
            await sleep(this.turns.speak(text, steadyNow()));
            this.look();
        };
        const refusal = await voice.say(line);
        if (!text) return refusal;
        if (refusal && outdated.has(refusal)) text.holdsUntil = 0;
        if (refusal === unseen) text.read = undefined;
        this.turns.silence(text);
        this.look();
        return refusal;
    }

    /** Has a line spoken whose text stands for itself. */
    speak(line: Line) {
        return voice.say(line);
    }

    /** Says what has come of the player's words. */
    answer(said: string | AnswerText, showMs: number) {
        const [text, answer] = typeof said === "string" ? [said] : [wordsOf(said), said];
        this.turns.replace({ text, answer, showMs, panel: "voice-caption", rank: answerRank, holdsUntil: steadyNow() + showMs });
        this.look();
    }

    dismiss() {
        this.turns.dismiss();
        this.look();
    }

    private look() {
        clearTimeout(this.timer);
        const now = steadyNow();
        const { changesAt, ...shown } = this.turns.at(now);
        this.show(shown);
        if (changesAt < Infinity) this.timer = window.setTimeout(() => this.look(), changesAt - now);
    }
}

export const useGuidance = () => {
    const [shown, show] = useState<Shown>({ text: null });
    const reader = useMemo(() => new Reader(show), []);
    useEvent<Guidance>("tarn:live-guidance-update", (card) => reader.take(card));
    return { ...shown, panel: shown.panel ?? "live-guidance", reader };
};
