import { useLayoutEffect } from "preact/hooks";
import { steadyTime } from "../shared/clock";
import { useEvent } from "../shared/hooks";
import { voice, voiceControl } from "../shared/speaker";
import { visuals } from "../shared/visuals";

/** What the player's team is good at, in two sentences. */
interface Brief {
    id: string;
    locale: string;
    segments: { text: string | null }[];
    expiresAtMs: number;
}
type Answer = { allowed?: boolean; brief?: Brief | null };

const speak = async (brief: Brief | null | undefined) => {
    if (!brief || !visuals.known.value?.coachVoiceEnabled) return;
    const { id, locale } = brief;
    const startBeforeMs = steadyTime(brief.expiresAtMs);
    const ask = (action: string, more = {}) => voiceControl<Answer>("draft_summary", { action, id, ...more });
    if (!(await ask("accept")).allowed) return; // another window speaks it, or the player does
    for (const [index, { text }] of brief.segments.entries()) {
        const receiptId = `${id}:${index}`;
        const begin = async () => void (await ask("caption", { index }));
        const line = { decision: brief, text: text ?? "", locale, gameId: "", receiptId, semanticKey: receiptId, startBeforeMs, begin };
        if (await voice.say(line)) break; // the draft has changed
    }
    await ask("finish");
};

/** Told at the end of champion select, where the player is then. */
export const useDraftSummary = () => {
    useEvent<Brief | null>("tarn:draft-summary-brief", (brief) => void speak(brief).catch(reportError));
    useLayoutEffect(() => {
        // One that came before this page
        void voiceControl<Answer>("draft_summary", { action: "get" }).then(({ brief }) => speak(brief)).catch(() => {});
    }, []);
};
