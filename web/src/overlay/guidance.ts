import { useMemo, useState } from "preact/hooks";
import { steadyNow } from "../shared/clock";
import { useEvent } from "../shared/hooks";
import type { Playing } from "../shared/sound";
import { voice } from "../shared/speaker";
import type { Line } from "../shared/voice";
import { captureSound } from "./capture";
import { type Guidance, endsStatusOnly, lineOf, type Reminder, reminderOf, textOf } from "./contract";
import { recordHearing } from "./heard";
import { answerRank, type Text, Turns } from "./turns";
import type { Decision } from "./viewed";

// Of a line that is refused for one of these, the text isn't true any more either.
const outdated = new Set(["source_invalid", "match_context_unavailable"]);

const sleep = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

/** What the coach has to say, one text after the other, each together with its voice. */
export class Reader {
    private readonly turns = new Turns();
    private timer = 0;

    constructor(private readonly show: (text: string | null, panel?: string, decision?: Decision, reminder?: Reminder) => void) {}

    take(card: Guidance) {
        if (card.show === false && !endsStatusOnly(card)) this.turns.withdraw(card.clearReminderId);
        const text = textOf(card, steadyNow());
        const line = lineOf(card);
        if (line) {
            const { receiptId } = line;
            const reminder = reminderOf(card);
            const heard = recordHearing(line, { source: "reminder", receiptId });
            const playing = (sound: Playing) => reminder && captureSound(reminder, sound, true).catch(reportError);
            void this.read({ ...line, heard, playing }, text).catch(reportError);
        } else {
            if (text) this.turns.add(text, steadyNow());
            this.look();
        }
    }

    /** Has a line spoken and its text shown while that lasts. Gives the reason when it may not be spoken. */
    async read(line: Line, text: Text | null) {
        if (text) this.turns.add(text, steadyNow());
        this.look();
        line.begin = async () => {
            if (!text) return;
            await sleep(this.turns.speak(text, steadyNow()));
            this.look();
        };
        const refusal = await voice.say(line);
        if (!text) return refusal;
        if (refusal && outdated.has(refusal)) text.holdsUntil = 0;
        this.turns.silence(text);
        this.look();
        return refusal;
    }

    /** Has a line spoken whose text stands for itself. */
    speak(line: Line) {
        return voice.say(line);
    }

    /** Says what has come of the player's words. */
    answer(text: string, showMs: number) {
        this.turns.replace({ text, showMs, panel: "voice-caption", rank: answerRank, holdsUntil: steadyNow() + showMs });
        this.look();
    }

    dismiss() {
        this.turns.dismiss();
        this.look();
    }

    private look() {
        clearTimeout(this.timer);
        const now = steadyNow();
        const { text, panel, decision, reminder, changesAt } = this.turns.at(now);
        this.show(text, panel, decision, reminder);
        if (changesAt < Infinity) this.timer = window.setTimeout(() => this.look(), changesAt - now);
    }
}

/** The text to be read now, the panel that it belongs to, and the decision that it tells of. */
export const useGuidance = () => {
    const [text, setText] = useState<string | null>(null);
    const [panel, setPanel] = useState("live-guidance");
    const [decision, setDecision] = useState<Decision>();
    const [reminder, setReminder] = useState<Reminder>();
    const reader = useMemo(() => {
        const show = (next: string | null, its = "live-guidance", about?: Decision, of?: Reminder) => {
            setText(next);
            setDecision(about);
            setReminder(of);
            if (next) setPanel(its);
        };
        return new Reader(show);
    }, []);
    useEvent<Guidance>("tarn:live-guidance-update", (card) => reader.take(card));
    return { text, panel, decision, reminder, reader };
};
