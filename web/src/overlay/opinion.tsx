import { useLayoutEffect, useState } from "preact/hooks";
import { useEvent } from "../shared/hooks";
import { useTexts } from "../shared/texts";
import { Panel } from "./panel";
import { texts } from "./texts";
import { type Decision, opinions, tellOpinion } from "./viewed";

interface Tip {
    decision: Decision;
    text: string;
}

/**
 * The last tip to a support, until he has said whether it helped. He is asked once, while he waits for his champion to come
 * back: at any other time a click belongs to the game.
 */
export const useTipToJudge = (inMatch: boolean, decision: Decision | undefined, text: string | null | undefined) => {
    const [tip, setTip] = useState<Tip>();
    const [isDead, setDead] = useState(false);
    useLayoutEffect(() => {
        if (!inMatch) setTip(undefined);
        else if (decision && text) setTip({ decision, text });
    }, [inMatch, decision]);
    useEvent<{ dead?: boolean }>("tarn:coach-voice-health-state", ({ dead = false }) => setDead(dead));
    useLayoutEffect(() => {
        if (isDead) return () => setTip(undefined);
        return;
    }, [isDead]);
    const judge = () => setTip(undefined);
    return isDead && tip ? { ...tip, judge } : undefined;
};

export const AskOpinion = ({ decision, text, judge }: Tip & { judge: () => void }) => {
    const t = useTexts(texts);
    return (
        <Panel id="live-guidance" class="guidance long">
            {t.helped(text)}
            <span class="opinions">
                {opinions.map((opinion) => (
                    <button key={opinion} type="button" id={`opinion-${opinion}`} onClick={() => (tellOpinion(decision, opinion), judge())}>
                        {t.opinions[opinion]}
                    </button>
                ))}
            </span>
        </Panel>
    );
};
