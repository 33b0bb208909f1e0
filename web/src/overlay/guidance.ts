import { useMemo, useState } from "preact/hooks";
import { useEvent } from "../shared/hooks";
import { voice } from "../shared/speaker";
import { type Guidance, endsStatusOnly, lineOf, noticeRank, textOf } from "./contract";
import { recordHearing } from "./heard";
import { type Text, Turns } from "./turns";

// Of a line that is refused for one of these, the text isn't true any more either.
const outdated = new Set(["source_invalid", "match_context_unavailable"]);

const sleep = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

/** What the coach has to say, one text after the other, each together with its voice. */
class Reader {
    private readonly turns = new Turns();
    private timer = 0;

    constructor(private readonly show: (text: string | null, rank?: number) => void) {}

    take(card: Guidance) {
        if (card.show === false && !endsStatusOnly(card)) this.turns.withdraw(card.clearReminderId);
        const text = textOf(card, Date.now());
        if (text) this.turns.add(text, Date.now());
        this.look();
        void this.speak(card, text).catch(reportError);
    }

    private async speak(card: Guidance, text: Text | null) {
        const line = lineOf(card);
        if (!line) return;
        const begin = async () => {
            if (!text) return;
            await sleep(this.turns.speak(text, Date.now()));
            this.look();
        };
        const refusal = await voice.say({ ...line, begin, heard: recordHearing(line) });
        if (!text) return;
        if (refusal && outdated.has(refusal)) text.holdsUntil = 0;
        this.turns.silence(text);
        this.look();
    }

    private look() {
        clearTimeout(this.timer);
        const now = Date.now();
        const { text, rank, changesAt } = this.turns.at(now);
        this.show(text, rank);
        if (changesAt < Infinity) this.timer = window.setTimeout(() => this.look(), changesAt - now);
    }
}

/** The text to be read now, and the panel that it belongs to. */
export const useGuidance = () => {
    const [text, setText] = useState<string | null>(null);
    const [panel, setPanel] = useState("live-guidance");
    const reader = useMemo(() => {
        const show = (next: string | null, rank?: number) => {
            setText(next);
            if (next) setPanel(rank === noticeRank ? "fact-notices" : "live-guidance");
        };
        return new Reader(show);
    }, []);
    useEvent<[Guidance]>("tarn:live-guidance-update", ([card]) => reader.take(card));
    return { text, panel };
};
